#include "python/PythonOAuth.h"

#include <unistd.h>

#include <chrono>
#include <utility>

#include "engine/Messages.h"
#include "foundation/Format.h"
#include "foundation/QXRuntime.h"
#include "python/LibCryptoLoader.h"
#include "python/Messages.h"
#include "python/PythonError.h"

namespace vornask {
namespace {

[[noreturn]] void FailOperational(std::string_view message) {
  throw EDbApiError(TDbError::OperationalError, message);
}

TConnectionStringParams MakeSignInParams(const TConnectionStringBuilder& provider) {
  TConnectionStringParams params = {{.Name = "Timeout",
                                     .Synonyms = {"OAuth Timeout", "OAuth2 Timeout"},
                                     .Code = prConnectionTimeout,
                                     .DataType = TConnectionStringParamType::ptInteger,
                                     .DefaultValue = 60000}};
  for (const TOption code :
       {prProxyHostname, prProxyPort, prProxyUsername, prProxyPassword, prServer}) {
    const TConnectionStringParam* param = provider.FindParamByCode(code);
    if (!param) throw Exception(Format(pythonconsts::sSignInParameterNotFound, code));
    params.push_back(*param);
  }
  return params;
}

class TPythonOAuthSignInStringBuilder final : public TConnectionStringBuilder {
 public:
  TPythonOAuthSignInStringBuilder(const TConnectionStringParams& params,
                                  TConnectionParamValues& values)
      : TConnectionStringBuilder(
            [&](TOption code) { return *values.Find(code); },
            [&](TOption code, const TVariant& value) { values.Set(code, value); }) {
    AddParams(params);
  }
};

// Names this process while a sign-in runs, however it ends.
class TProcessScope {
 public:
  explicit TProcessScope(pid_t& process) : process_(process) { process_ = getpid(); }
  ~TProcessScope() { process_ = 0; }
  TProcessScope(const TProcessScope&) = delete;
  TProcessScope& operator=(const TProcessScope&) = delete;

 private:
  pid_t& process_;
};

}  // namespace

std::string TPythonOAuthModule::SignIn(std::string_view options) {
  if (signingIn_ == getpid()) FailOperational(pythonconsts::sSignInStarted);
  const TProcessScope scope(signingIn_);
  LoadLibCrypto();
  const TSignInOptions signIn = ReadSignInOptions(options);
  const TDeadline deadline = signIn.Timeout == 0
                                 ? TDeadline::Never()
                                 : TDeadline::After(std::chrono::milliseconds(signIn.Timeout));
  TEvent arrived;
  TAdoNetOAuthResult result;
  const auto oauth = StartSignIn(signIn, [&](TAdoNetOAuthResult answer) {
    result = std::move(answer);
    arrived.SetEvent();
  });
  if (!WaitForResult(arrived, *oauth, deadline)) FailOperational(pythonconsts::sSignInTimedOut);
  if (!result.ErrorText.empty()) throw EDbApiError(TDbError::ProgrammingError, result.ErrorText);
  if (result.RefreshToken.empty()) FailOperational(adonetconsts::sMalformedResponse);
  return result.RefreshToken;
}

TSignInOptions TPythonOAuthModule::ReadSignInOptions(std::string_view text) const {
  const TConnectionStringParams params = MakeSignInParams(*CreateConnectionStringBuilder());
  TConnectionParamValues values;
  values.Add(params);
  TPythonOAuthSignInStringBuilder(params, values).SetConnectionString(text);

  TSignInOptions options;
  options.Timeout = values.Find(prConnectionTimeout)->ToInt32();
  options.Server = values.Find(prServer)->ToText();
  if (const int port = values.Find(prProxyPort)->ToInt32(); port != 0) {  // a proxy needs one
    options.Proxy.Port = port;
    options.Proxy.Address = values.Find(prProxyHostname)->ToText();
    options.Proxy.Credentials.UserName = values.Find(prProxyUsername)->ToText();
    options.Proxy.Credentials.Password = values.Find(prProxyPassword)->ToText();
  }
  return options;
}

// The main thread keeps Python's lock, as in calls of the engine. Any other has to give way: only
// the main thread handles signals, and nobody could end the wait by Ctrl-C.
bool TPythonOAuthModule::WaitForResult(TEvent& arrived, TAdoNetOAuth& oauth,
                                       const TDeadline& deadline) {
  constexpr std::chrono::milliseconds kSignalInterval(50);
  const bool isMainThread = IsMainThread();
  while (!deadline.HasPassed()) {
    const TDeadline pause = TDeadline::Earlier(deadline, TDeadline::After(kSignalInterval));
    PyThreadState* const state = isMainThread ? nullptr : PyEval_SaveThread();
    const bool hasArrived = arrived.WaitUntil(pause);
    if (state) PyEval_RestoreThread(state);
    if (hasArrived) return true;
    oauth.CheckBrowser();
    if (PyErr_CheckSignals() < 0) throw EPythonErrorSet();
  }
  return false;
}

}  // namespace vornask
