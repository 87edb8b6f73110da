// A server by another hand, in memory: what the client sends goes in, its answers come out.
#pragma once

#include <openssl/ssl.h>
#include <openssl/x509.h>

#include <memory>
#include <string>

#include "foundation/Bytes.h"

namespace vornask {

template <auto Free>
struct TFreeWith {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};
using TEvpKey = std::unique_ptr<EVP_PKEY, TFreeWith<EVP_PKEY_free>>;
using TX509 = std::unique_ptr<X509, TFreeWith<X509_free>>;

struct TTestCertificate {
  TEvpKey Key;
  TX509 Certificate;

  static const TTestCertificate& RSA();
  static const TTestCertificate& RSAForPSS();  // its key may do nothing else
  static const TTestCertificate& EC();         // P-256
  static const TTestCertificate& Ed25519();

  TBytes GetDer() const;
  TBytes GetKeyDer() const;
};

class TOpenSSLServer {
 public:
  explicit TOpenSSLServer(const TTestCertificate& certificate);

  SSL_CTX* GetContext() { return context_.get(); }  // to be configured before Accept
  void SetVersion(int version);                     // this one only
  bool Knows(std::uint16_t suite);                  // distributions leave some out
  SSL* Accept();                                    // a new connection; the last one ends

  SSL* GetConnection() { return connection_.get(); }
  // Hands over what the client sent and answers what the server says to it.
  TBytes Exchange(TByteView received);
  std::string GetReceivedText() const { return text_; }
  std::string GetError() const;  // of libssl's queue

 private:
  std::unique_ptr<SSL_CTX, TFreeWith<SSL_CTX_free>> context_;
  std::unique_ptr<SSL, TFreeWith<SSL_free>> connection_;
  std::string text_;
};

}  // namespace vornask
