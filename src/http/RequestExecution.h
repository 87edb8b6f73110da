// Gets a request its answer, in as many attempts as redirects, challenges and busy gateways take.
#pragma once

#include <chrono>
#include <memory>

#include "http/RequestHead.h"

namespace vornask {

class TRequestExecution {
 public:
  TRequestExecution(const TVlHttpWebRequest& request, TVlCancellationToken* token);

  std::unique_ptr<TVlHttpWebResponse> Run();

 private:
  using TResponsePtr = std::unique_ptr<TVlHttpWebResponse>;

  TResponsePtr RunAttempts();
  TResponsePtr Attempt();
  TVlUrl GetUrl() const;
  THeadReader GetReader(const TVlUrl& url) const;
  void SetAddress(std::string_view address);  // with the user it may name

  // Each prepares another attempt, or answers false when the status is final.
  bool PrepareNext(const TVlHttpWebResponse& response);
  bool CountRetry();
  bool MayRetry();
  bool WaitForGateway(int status, int retryAfter);
  bool Pause(std::chrono::seconds pause);
  bool FollowRedirect(const TVlHttpWebResponse& response);
  bool SignIn(const TVlHttpWebResponse& response);
  bool SignInToProxy(const TVlHttpWebResponse& response);
  bool RewindBody();

  void SetCookie(const std::string& cookie);
  void ForgetSecrets();
  void ForgetDigest();
  void MakeBodiless();
  bool IsAllowed(const TVlHttpWebResponse& response) const;

  TVlHttpWebRequest request_;  // its RequestUri is where redirects have led
  TVlCancellationToken* const token_;
  std::int64_t streamStart_ = -1;
  int retries_ = 0, redirects_ = 0, signIns_ = 0;
  bool triedDigest_ = false;
  std::string proxyProof_;  // what the proxy has asked for
  // The connection of this attempt:
  bool isReplaceable_ = false;  // another one is tried if the server closes it
  bool isReused_ = false;       // it has carried others
};

}  // namespace vornask
