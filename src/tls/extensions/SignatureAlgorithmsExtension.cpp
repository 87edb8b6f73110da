/*
 * Keeps schemes in order of preference and carries them as a list of two-byte codes. They are
 * added singly, by hash and key, or all at once in the order of the table.
 */
#include "tls/extensions/SignatureAlgorithmsExtension.h"

#include <algorithm>

namespace vornask {

void TSignatureSchemeList::AddScheme(TVlSSLSignatureScheme scheme) {
  if (std::find(schemes_.begin(), schemes_.end(), scheme) != schemes_.end())
    throw EVlError(TVlErrorCode::seDuplicateKExNamedGroup);
  schemes_.push_back(scheme);
}

void TSignatureSchemeList::AddByHashAndAlgorithm(TVlHashAlgorithm hash,
                                                 TVlAsymmetricAlgorithm keyAlgorithm) {
  for (const TSignatureSchemeParams& params : SignatureSchemeParams()) {
    if (params.Hash == hash && params.KeyAlgorithm == keyAlgorithm) return AddScheme(params.Scheme);
  }
  throw EVlError(TVlErrorCode::seInvalidSignatureSchemeAlgorithm);
}

// Needs a list without schemes of the table: one already there makes AddScheme throw, and those
// added before it stay.
void TSignatureSchemeList::AddAll() {
  for (const TSignatureSchemeParams& params : SignatureSchemeParams()) AddScheme(params.Scheme);
}

void TSignatureSchemeList::Write(TByteWriter& writer) const {
  writer.WriteVector(2, [&] {
    for (const TVlSSLSignatureScheme scheme : schemes_)
      writer.Write(static_cast<std::uint16_t>(scheme));
  });
}

void TSignatureSchemeList::Read(TByteReader& reader) {
  schemes_.clear();
  if (reader.AtEnd()) return;
  TByteReader codes = ReadVector16(reader);
  while (!codes.AtEnd()) {
    // Goes past AddScheme, so a code sent twice doesn't throw.
    if (const auto* params = FindSignatureScheme(codes.Read<std::uint16_t>()))
      schemes_.push_back(params->Scheme);
  }
}

}  // namespace vornask
