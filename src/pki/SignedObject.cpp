/*
 * Splits a signed DER frame into views, checks its signature, and decodes the fields that
 * certificates and lists share. Read only takes the frame apart; nothing is verified until
 * IsSignedBy is called with a key. The field readers turn what they can't decode into
 * seWrongDataFormat, and the file functions convert between DER and PEM.
 */
#include "pki/SignedObject.h"

#include <algorithm>

#include "foundation/Base64.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Values.h"
#include "pubkey/Pem.h"

namespace vornask {

TSignedObject TSignedObject::Read(TByteView der) {
  // SEQUENCE {content, signatureAlgorithm AlgorithmIdentifier, signatureValue BIT STRING}
  const TDerElement frame = TDerReader(der).Read();
  TDerReader fields(frame.Content);
  // Braces evaluate from left to right, so the first Read takes the content and the second the
  // algorithm. Both keep their tag and length: the signature covers the content's whole encoding.
  TSignedObject object{frame.Encoded, fields.Read().Encoded, fields.Read().Encoded, {}};
  object.Signature = TVlASN1Reader::ReadBytes(TVlASN1DataType::dtBit, fields.Read().Content);
  return object;
}

bool TSignedObject::IsSignedBy(const TVlKey& key, TByteView algorithm) const {
  // Compares the encodings, parameters included, before the key is used.
  if (!std::ranges::equal(Algorithm, algorithm)) return false;
  try {
    return key.VerifySign(Content, Signature,
                          SignatureParamsOf(ReadAlgorithmIdentifier(algorithm)));
  } catch (const EVlError&) {
    // Only EVlError becomes false; other exceptions reach the caller.
    return false;
  }
}

TVlASN1AlgorithmIdentifier ReadAlgorithmIdentifier(TByteView der) {
  // SEQUENCE {algorithm OBJECT IDENTIFIER, parameters ANY OPTIONAL}
  TDerReader fields(TDerReader(der).Read().Content);
  const TDerElement oid = fields.Read();
  TVlASN1AlgorithmIdentifier algorithm{
      TVlOId(TVlASN1Reader::ReadOID(TVlASN1DataType::dtObjectIdentifier, oid.Content)), {}};
  if (!fields.AtEnd()) {
    // Kept with tag and length, since their type depends on the algorithm. An explicit NULL stays
    // as the bytes 05 00, while absent parameters leave this empty.
    const TByteView parameters = fields.Read().Encoded;
    algorithm.Parameters.assign(parameters.begin(), parameters.end());
  }
  return algorithm;
}

int ReadVersion(const TDerElement& field) {
  // The encoding counts from zero: a content byte of 2 means v3 and gives 3. Empty or longer
  // contents are refused.
  if (field.Content.size() != 1) throw EVlError(TVlErrorCode::seWrongDataFormat);
  return field.Content[0] + 1;
}

TVlDistinguishedName ReadName(const TDerElement& field) {
  TVlDistinguishedName name;
  if (!name.Decode(field.Encoded)) throw EVlError(TVlErrorCode::seWrongDataFormat);
  return name;
}

std::chrono::sys_seconds ReadTime(const TDerElement& field) {
  // The tag says which form of time follows. A tag without a known type fails just like a content
  // that can't be read.
  const auto type = TypeOfTag(field.Tag);
  const auto time = type ? TVlASN1Reader::ReadDateTime(*type, field.Content) : std::nullopt;
  if (!time) throw EVlError(TVlErrorCode::seWrongDataFormat);
  return *time;
}

TVlExtensions ReadExtensions(TByteView der) {
  // An absent optional field arrives here as an empty view, as from an entry without extensions.
  if (der.empty()) return {};
  TVlASN1Compiler list;
  if (!list.ParseData(TVlASN1Description::asn1_EXTENSIONS_DESC, der))
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  return TVlExtensions::Parse(list.GetRoot());
}

TBytes ReadCertificateFile(TByteView file, std::initializer_list<std::string_view> labels,
                           std::size_t* used) {
  // Their DER starts with bytes that no text has. Only text is searched: who signs a certificate
  // could have another one written into it.
  const bool isDer = file.size() > 1 && file[0] == 0x30 && file[1] >= 0x80;
  // Labels are tried in their given order, whatever the order of the blocks in the file. A
  // SEQUENCE shorter than 128 bytes has a length byte below 0x80 and is searched too; without a
  // matching block it is returned unchanged below.
  if (!isDer) {
    const std::string_view text = AsText(file);
    for (const std::string_view label : labels) {
      const auto block = ExtractPEMBlock(text, label);
      if (!block) continue;
      if (used) *used = block->End;
      return TBase64::Decode(block->Body);
    }
  }
  if (used) *used = file.size();
  return {file.begin(), file.end()};
}

TBytes WriteCertificateFile(TByteView der, std::string_view label,
                            TVlCertificateEncoding encoding) {
  if (encoding == TVlCertificateEncoding::cfCER) return {der.begin(), der.end()};
  const std::string text = WritePEMBlock(label, der);
  return {text.begin(), text.end()};
}

}  // namespace vornask
