// A small server on the loopback interface that says what a test wants.
#pragma once

#include <chrono>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "../net/LocalPeers.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "pki/VlStorage.h"
#include "pubkey/SelfSignedCertificate.h"
#include "tls/VlSSLServer.h"

namespace vornask {

inline std::chrono::sys_seconds CurrentSecond() {
  return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
}

// Empty when the connection ends before.
inline std::string ReadHead(TQXVio& vio) {
  std::string head;
  while (!head.ends_with("\r\n\r\n")) {
    const std::string next = Receive(vio, 1);
    if (next.empty()) return {};
    head += next;
  }
  return head;
}

class THttpServer {
 public:
  // The whole text that answers a request, given with its body. An empty one closes the connection.
  using TAnswer = std::function<std::string(const std::string& request)>;

  explicit THttpServer(TAnswer answer, const std::string& address = "127.0.0.1")
      : answer_(std::move(answer)) {
    server_.IsSecure = false;
    Open({}, address);
  }
  // Over TLS, with a certificate for localhost that only its maker trusts.
  THttpServer(TAnswer answer, std::chrono::sys_seconds now) : answer_(std::move(answer)) {
    const TVlKey key = TVlKey::GenerateEC(TVlECName::secp256r1);
    const TBytes certificate = MakeSelfSignedCertificate(
        key, "localhost", now - std::chrono::hours(1), now + std::chrono::hours(1));
    storage_.GetCertificates().Add("own", TVlCertificate::Import(certificate)->WithPrivateKey(key));
    Open(GetTlsOptions(), "127.0.0.1");
  }
  // One answer, after which the connection ends: as if the server had died there.
  explicit THttpServer(std::string answer)
      : THttpServer([answer = std::move(answer)](const std::string&) { return answer; }) {
    answersOnce_ = true;
  }
  static std::string Ok(const std::string& body, const std::string& headers = {}) {
    return Format("HTTP/1.1 200 OK\r\n%sContent-Length: %d\r\n\r\n%s", headers, body.size(), body);
  }

  std::atomic<bool> ReadsBodies = true;    // else it closes after the answer to a head
  std::atomic<bool> HasOneThread = false;  // connections wait until the one before has ended
  std::function<void(TQXVio&)> OnUpgrade;  // goes on after a 101; set before anybody connects

  int GetPort() const { return server_.GetPort(); }
  std::string GetUrl(const std::string& path = "/", const std::string& host = "127.0.0.1") const {
    return Format("%s://%s:%d%s", server_.IsSecure ? "https" : "http", host, GetPort(), path);
  }
  std::vector<std::string> GetRequests() const {
    const std::lock_guard guard(lock_);
    return requests_;
  }
  int GetConnectionCount() const { return connectionCount_; }

  TVlStorage& GetStorage() { return storage_; }  // with its certificate
  TVlSSLServerOptions GetTlsOptions() {          // also for other servers that show it
    TVlSSLServerOptions options;
    options.Storage = &storage_;
    options.CertNameChain = "own";
    return options;
  }

 private:
  void Open(const TVlSSLServerOptions& options, const std::string& address) {
    server_.AfterSessionConnect = [this](TVlSSLServerConnection& vio) { Serve(vio); };
    server_.Open({.BindAddress = address, .IPVersion = TIPVersion::ivIPBoth}, options);
  }

  void Serve(TQXVio& vio) {
    ++connectionCount_;
    std::unique_lock turn(turn_, std::defer_lock);
    if (HasOneThread) turn.lock();
    for (std::string request; !(request = ReadRequest(vio)).empty();) {
      std::string answer;
      {
        const std::lock_guard guard(lock_);
        requests_.push_back(request);
        answer = answer_(request);
      }
      if (answer.empty()) return;
      Send(vio, answer);
      if (OnUpgrade && answer.starts_with("HTTP/1.1 101")) return OnUpgrade(vio);
      if (answersOnce_ || !ReadsBodies) return;
    }
  }

  std::string ReadRequest(TQXVio& vio) const {
    std::string request = ReadHead(vio);
    if (!ReadsBodies) return request;
    constexpr std::string_view kLength = "\r\nContent-Length: ";
    if (const std::size_t at = request.find(kLength); at != std::string::npos)
      request += Receive(vio, std::stoul(request.substr(at + kLength.size())));
    else if (request.find("\r\nTransfer-Encoding: chunked") != std::string::npos)
      while (!request.ends_with("\r\n0\r\n\r\n")) request += Receive(vio, 1);
    return request;
  }

  std::mutex turn_;
  mutable std::mutex lock_;
  TAnswer answer_;
  std::vector<std::string> requests_;
  std::atomic<bool> answersOnce_ = false;
  std::atomic<int> connectionCount_ = 0;
  TVlMemoryStorage storage_;
  TVlSSLServer server_;
};

}  // namespace vornask
