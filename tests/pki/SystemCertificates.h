// The certificates that the system trusts, as libcrypto reads them: the judge of our own reading.
#pragma once

#include <openssl/pem.h>
#include <openssl/x509.h>

#include <filesystem>
#include <map>
#include <memory>
#include <string>

#include "foundation/Bytes.h"

namespace vornask {

template <auto Free>
struct TFree {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};
using TX509Ptr = std::unique_ptr<X509, TFree<X509_free>>;

inline TX509Ptr ReadCertificate(const std::string& file) {
  const std::unique_ptr<BIO, TFree<BIO_free>> bio(BIO_new_file(file.c_str(), "r"));
  return TX509Ptr(PEM_read_bio_X509(bio.get(), nullptr, nullptr, nullptr));
}

// By their files; none where the system keeps no such store.
inline std::map<std::string, TX509Ptr> SystemCertificates() {
  std::map<std::string, TX509Ptr> certificates;
  std::error_code missing;
  for (const auto& file : std::filesystem::directory_iterator("/etc/ssl/certs", missing)) {
    if (file.path().extension() != ".pem") continue;
    if (TX509Ptr certificate = ReadCertificate(file.path()))
      certificates[file.path().filename()] = std::move(certificate);
  }
  return certificates;
}

inline TBytes DerOf(const X509* certificate) {
  TBytes der(static_cast<std::size_t>(i2d_X509(certificate, nullptr)));
  unsigned char* end = der.data();
  i2d_X509(certificate, &end);
  return der;
}

}  // namespace vornask
