// What certificates and revocation lists have in common: the frame around their content, which
// carries the issuer's signature, some fields, and the forms of their files.
#pragma once

#include <chrono>
#include <initializer_list>
#include <string_view>

#include "foundation/Bytes.h"
#include "pki/asn1/DerReader.h"
#include "pki/certificate/VlASN1AlgorithmIdentifier.h"
#include "pki/certificate/VlDistinguishedName.h"
#include "pki/certificate/VlExtensions.h"
#include "pubkey/VlKey.h"

namespace vornask {

enum class TVlCertificateEncoding : std::uint8_t { cfCER, cfPEM };

// Refers to the bytes that it was read from.
struct TSignedObject {
  TByteView Encoded, Content, Algorithm, Signature;

  static TSignedObject Read(TByteView der);  // seWrongDataFormat

  // `algorithm` is the one that the content itself names. Only the content is signed, so that a
  // frame with another algorithm is a forgery. False also for what can't be checked.
  bool IsSignedBy(const TVlKey& key, TByteView algorithm) const;
};

// Fields of the content. seWrongDataFormat
int ReadVersion(const TDerElement& field);  // v1 is 1
TVlASN1AlgorithmIdentifier ReadAlgorithmIdentifier(TByteView der);
TVlDistinguishedName ReadName(const TDerElement& field);
std::chrono::sys_seconds ReadTime(const TDerElement& field);
TVlExtensions ReadExtensions(TByteView der);  // none for no bytes

// The DER in a file: the file itself, or the PEM block with the first of these labels that it has,
// wherever it stands. `used`, if given, gets the position behind it.
TBytes ReadCertificateFile(TByteView file, std::initializer_list<std::string_view> labels,
                           std::size_t* used);
TBytes WriteCertificateFile(TByteView der, std::string_view label, TVlCertificateEncoding encoding);

}  // namespace vornask
