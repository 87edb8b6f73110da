// What the module does alike for every provider to which users sign in through OAuth.
#pragma once

#include <sys/types.h>

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "engine/signin/AdoNetOAuth.h"
#include "foundation/Event.h"
#include "python/PythonAdoNet.h"

namespace vornask {

struct TSignInOptions {
  int Timeout = 0;  // milliseconds; 0: without limit
  std::string Server;
  TVlWebProxy Proxy;
};

class TPythonOAuthModule : public TPythonAdoNetModule {
 public:
  std::string SignIn(std::string_view options) override;

 protected:
  using TSyncOAuthCallback = TAdoNetOAuth::TSyncOAuthCallback;

  // Knows the parameters of the provider, some of which the sign-in has too; not for values.
  virtual std::unique_ptr<TConnectionStringBuilder> CreateConnectionStringBuilder() const = 0;
  // Opens the browser. What it returns works on until it is destroyed.
  virtual std::unique_ptr<TAdoNetOAuth> StartSignIn(const TSignInOptions& options,
                                                    TSyncOAuthCallback callback) const = 0;

 private:
  TSignInOptions ReadSignInOptions(std::string_view text) const;
  static bool WaitForResult(TEvent& arrived, TAdoNetOAuth& oauth, const TDeadline& deadline);

  // The process that signs in: a forked one can't see the end of it. Guarded by Python's lock.
  pid_t signingIn_ = 0;
};

}  // namespace vornask
