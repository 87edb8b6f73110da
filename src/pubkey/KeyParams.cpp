#include "pubkey/KeyParams.h"

#include <limits>

#include "crypto/CipherFactory.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/VlASN1.h"

namespace vornask {
namespace {

constexpr std::string_view kMGF1 = "1.2.840.113549.1.1.8";

TVlASN1Compiler ParseParams(TVlASN1Description description, TByteView der) {
  if (der.empty()) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  TVlASN1Compiler compiler;
  if (!compiler.ParseData(description, der)) throw EVlError(TVlErrorCode::seWrongDataFormat);
  return compiler;
}

// An absent identifier is the default of both formats.
TVlHashAlgorithm ReadHash(const TVlLexemInfo& algorithm) {
  const TVlLexemInfo& oid = algorithm.GetValueByName("Algorithm");
  return oid.GetIsNull() ? TVlHashAlgorithm::haSHA1
                         : CipherFactory::OidToHashAlgorithm(oid.GetAsOID());
}

template <class TParams>
void ReadHashes(const TVlASN1Compiler& compiler, TParams& params) {
  params.HashAlgorithm = ReadHash(compiler.GetValueByName("HashAlgorithm"));
  const TVlLexemInfo& maskGeneration = compiler.GetValueByName("MaskGenAlgorithm");
  const TVlLexemInfo& oid = maskGeneration.GetValueByName("Algorithm");
  if (!oid.GetIsNull() && oid.GetAsOID() != kMGF1) throw EVlError(TVlErrorCode::seUnknownMGFId);
  params.MaskGenHashAlgorithm = ReadHash(maskGeneration.GetValueByName("Parameters"));
}

// DER leaves out whatever is as the format presumes.
template <class TParams>
void WriteHashes(TVlASN1Compiler& compiler, const TParams& params) {
  const TParams defaults;
  if (params.HashAlgorithm != defaults.HashAlgorithm)
    compiler.GetValueByName("HashAlgorithm")
        .GetValueByName("Algorithm")
        .SetAsOID(CipherFactory::HashAlgorithmToOid(params.HashAlgorithm));
  if (params.MaskGenHashAlgorithm != defaults.MaskGenHashAlgorithm) {
    TVlLexemInfo& maskGeneration = compiler.GetValueByName("MaskGenAlgorithm");
    maskGeneration.GetValueByName("Algorithm").SetAsOID(kMGF1);
    maskGeneration.GetValueByName("Parameters")
        .GetValueByName("Algorithm")
        .SetAsOID(CipherFactory::HashAlgorithmToOid(params.MaskGenHashAlgorithm));
  }
}

int ReadInteger(const TVlASN1Compiler& compiler, std::string_view name, int absent) {
  const TVlLexemInfo& field = compiler.GetValueByName(name);
  if (field.GetIsNull()) return absent;
  const std::int64_t value = field.GetAsInteger();
  if (value < 0 || value > std::numeric_limits<int>::max())
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  return static_cast<int>(value);
}

}  // namespace

TVlPSSParams TVlPSSParams::Decode(TByteView der) {
  const TVlASN1Compiler compiler =
      ParseParams(TVlASN1Description::asn1_RSASSA_PSS_PARAMS_DESC, der);
  TVlPSSParams params;
  ReadHashes(compiler, params);
  params.SaltLength = ReadInteger(compiler, "SaltLength", params.SaltLength);
  params.TrailerField = ReadInteger(compiler, "TrailerField", params.TrailerField);
  return params;
}

TBytes TVlPSSParams::Encode() const {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_RSASSA_PSS_PARAMS_DESC);
  WriteHashes(compiler, *this);
  const TVlPSSParams defaults;
  if (SaltLength != defaults.SaltLength)
    compiler.GetValueByName("SaltLength").SetAsInteger(SaltLength);
  if (TrailerField != defaults.TrailerField)
    compiler.GetValueByName("TrailerField").SetAsInteger(TrailerField);
  return compiler.Build();
}

TVlOAEPParams TVlOAEPParams::Decode(TByteView der) {
  const TVlASN1Compiler compiler =
      ParseParams(TVlASN1Description::asn1_RSAES_OAEP_PARAMS_DESC, der);
  TVlOAEPParams params;
  ReadHashes(compiler, params);
  return params;
}

TBytes TVlOAEPParams::Encode() const {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_RSAES_OAEP_PARAMS_DESC);
  WriteHashes(compiler, *this);
  return compiler.Build();
}

}  // namespace vornask
