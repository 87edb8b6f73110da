// Certificates with their private keys, of those who write to one another in the tests.
#pragma once

#include <optional>

#include "../../pubkey/Workbench.h"
#include "../ErrorOf.h"
#include "foundation/VlErrors.h"
#include "pki/VlCertificate.h"

namespace vornask::test {

inline TCertificatePtr ReadPerson(const std::string& name) {
  const TBytes file = ReadData(name + ".pem");
  return TVlCertificate::Import(file)->WithPrivateKey(TVlKey::ImportFrom(file));
}

inline std::string PathOf(const std::string& name) {
  return std::string(TEST_DATA) + "/" + name + ".pem";
}

inline TBytes Bytes(std::string_view text) { return TBytes(text.begin(), text.end()); }

}  // namespace vornask::test
