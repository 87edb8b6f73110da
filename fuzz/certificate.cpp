// Reads the input as a certificate, with all that its names and extensions say.
#include <cstdlib>

#include "foundation/VlErrors.h"
#include "pki/certificate/VlASN1AlgorithmIdentifier.h"
#include "pki/certificate/VlDistinguishedName.h"
#include "pki/certificate/VlExtensions.h"

using namespace vornask;

// Parses a certificate, then takes its subject, signature algorithm and extensions by name. A
// subject that differs after being encoded and decoded aborts the process. Texts and clones are
// thrown away: they are made just to run that code. Malformed input may end in false or an
// EVlError, and both are normal.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    TVlASN1Compiler compiler;
    if (!compiler.ParseData(TVlASN1Description::asn1_CERTIFICATE_DESC, {data, size})) return 0;
    const auto subject = TVlDistinguishedName::Parse(compiler.GetValueByName("Subject"));
    TVlDistinguishedName again;
    if (!again.Decode(subject.Encode()) || again != subject) std::abort();
    subject.GetText();
    SignatureParamsOf(
        TVlASN1AlgorithmIdentifier::Parse(compiler.GetValueByName("SignatureAlgorithm")));
    for (const auto& extension : TVlExtensions::Parse(compiler.GetValueByName("Extensions")))
      extension->Clone(), extension->GetText();
  } catch (const EVlError&) {
  }
  return 0;
}
