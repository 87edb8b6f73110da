#include "pki/certificate/VlASN1AlgorithmIdentifier.h"

#include <algorithm>
#include <array>

#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using enum TVlHashAlgorithm;
using enum TVlPaddingMode;

struct TSignatureAlgorithmInfo {
  std::string_view OId;
  TVlHashAlgorithm Hash;
  TVlPaddingMode Padding;  // pmNone for all but RSA
};

constexpr std::array kSignatureAlgorithms = std::to_array<TSignatureAlgorithmInfo>({
    {"1.3.101.112", haNone, pmNone},
    {"1.3.101.110", haNone, pmNone},
    {"1.2.840.113549.1.1.5", haSHA1, pmPKCS1},
    {"1.2.840.10040.4.3", haSHA1, pmNone},
    {"1.2.840.10045.4.1", haSHA1, pmNone},
    {"1.2.840.113549.1.1.10", haSHA1, pmPSS},
    {"1.2.840.113549.1.1.11", haSHA2_256, pmPKCS1},
    {"2.16.840.1.101.3.4.3.2", haSHA2_256, pmNone},
    {"1.2.840.10045.4.3.2", haSHA2_256, pmNone},
    {"1.2.840.113549.1.1.14", haSHA2_224, pmPKCS1},
    {"2.16.840.1.101.3.4.3.1", haSHA2_224, pmNone},
    {"1.2.840.10045.4.3.1", haSHA2_224, pmNone},
    {"1.2.840.113549.1.1.13", haSHA2_512, pmPKCS1},
    {"1.2.840.10045.4.3.4", haSHA2_512, pmNone},
    {"1.2.840.113549.1.1.12", haSHA2_384, pmPKCS1},
    {"1.2.840.10045.4.3.3", haSHA2_384, pmNone},
    {"1.2.840.113549.1.1.4", haMD5, pmPKCS1},
    {"1.2.840.113549.1.1.3", haMD4, pmPKCS1},
    {"1.2.840.113549.1.1.2", haMD2, pmPKCS1},
});

}  // namespace

TVlASN1AlgorithmIdentifier TVlASN1AlgorithmIdentifier::RSAEncryption() {
  return {TVlOId("1.2.840.113549.1.1.1"), {0x05, 0x00}};
}

TVlASN1AlgorithmIdentifier TVlASN1AlgorithmIdentifier::Parse(const TVlLexemInfo& node) {
  return {TVlOId(node.GetValueByName("Algorithm").GetAsOID()),
          node.GetValueByName("Parameters").GetEncodedData()};
}

void TVlASN1AlgorithmIdentifier::Write(TVlLexemInfo& node) const {
  node.GetValueByName("Algorithm").SetAsOID(Algorithm.GetValue());
  if (!Parameters.empty()) node.GetValueByName("Parameters").SetEncodedData(Parameters);
}

TSignatureParams SignatureParamsOf(const TVlASN1AlgorithmIdentifier& algorithm) {
  const auto* row = std::find_if(
      kSignatureAlgorithms.begin(), kSignatureAlgorithms.end(),
      [&](const TSignatureAlgorithmInfo& a) { return a.OId == algorithm.Algorithm.GetValue(); });
  if (row == kSignatureAlgorithms.end()) throw EVlError(TVlErrorCode::seUnknownHashAlgorithm);
  TSignatureParams params;
  params.Hash = row->Hash;
  params.Padding = row->Padding;
  if (row->Padding == pmPSS) {
    params.PSS = TVlPSSParams::Decode(algorithm.Parameters);
    params.Hash = params.PSS.HashAlgorithm;
  }
  return params;
}

}  // namespace vornask
