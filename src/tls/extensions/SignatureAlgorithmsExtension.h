// The signature schemes that an end verifies, the preferred one first.
#pragma once

#include <vector>

#include "tls/extensions/HelloExtension.h"
#include "tls/types/SignatureSchemes.h"

namespace vornask {

// What both extensions hold.
class TSignatureSchemeList {
 public:
  const std::vector<TVlSSLSignatureScheme>& GetSchemes() const { return schemes_; }
  void AddScheme(TVlSSLSignatureScheme scheme);  // seDuplicateKExNamedGroup
  // The first scheme of such a key; seInvalidSignatureSchemeAlgorithm when there is none.
  void AddByHashAndAlgorithm(TVlHashAlgorithm hash, TVlAsymmetricAlgorithm keyAlgorithm);
  void AddAll();
  void Clear() { schemes_.clear(); }

 protected:
  void Write(TByteWriter& writer) const;
  void Read(TByteReader& reader);  // passes over unknown schemes

 private:
  std::vector<TVlSSLSignatureScheme> schemes_;
};

template <class Derived, TTLSExtensionType Type>
class TSignatureSchemesExtension : public TTLSExtensionOf<Derived, Type>,
                                   public TSignatureSchemeList {
 public:
  void WriteBody(TByteWriter& writer, TExtensionPlace) const override { Write(writer); }
  void ReadBody(TByteReader& reader, TExtensionPlace) override { Read(reader); }
};

class TTLSSignatureAlgorithmsExtension
    : public TSignatureSchemesExtension<TTLSSignatureAlgorithmsExtension,
                                        TTLSExtensionType::etSignatureAlgorithms> {};

// For the signatures in certificates, where they may differ.
class TTLSSignatureAlgorithmsCertExtension
    : public TSignatureSchemesExtension<TTLSSignatureAlgorithmsCertExtension,
                                        TTLSExtensionType::etSignatureAlgorithmsCert> {};

}  // namespace vornask
