// Reads the input as a signed message, an enveloped one and a PKCS #12 file. Memory and streams
// must yield the same content.
#include <cstdlib>

#include "foundation/VlErrors.h"
#include "pki/cms/VlCMSEnvelopedData.h"
#include "pki/cms/VlCMSSignedData.h"
#include "pki/cms/VlPKCS12Processor.h"

using namespace vornask;

namespace {

// Makes three independent attempts on the same bytes. Try keeps an EVlError inside its own
// attempt, so input that is no signed message still reaches the other two; any other exception
// gets out and ends the run.
template <class Action>
void Try(const Action& action) {
  try {
    action();
  } catch (const EVlError&) {
  }
}

template <class Message>
Message ReadBothWays(const TBytes& der) {
  // If either way of decoding throws, the comparison is skipped and the caller's Try ends the
  // attempt.
  Message message, streamed;
  message.Decode(der);
  TMemoryStream stream(der);
  streamed.DecodeStream(stream);
  if (message.GetContentInfo().GetData() != streamed.GetContentInfo().GetData()) std::abort();
  return message;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const TByteView input(data, size);
  Try([&] {
    const auto message = ReadBothWays<TVlCMSSignedData>(TVlCMSData::DecodeBytes(input));
    // The inner Try lets the loop go on to the next signature, and to Encode, after one that
    // doesn't verify.
    for (const TVlCMSSignature& signature : message.GetSignatures())
      if (signature.Certificate) Try([&] { message.Verify(*signature.Certificate); });
    message.Encode(true);
  });
  Try([&] {
    const auto message = ReadBothWays<TVlCMSEnvelopedData>(TVlCMSData::DecodeBytes(input));
    for (const auto& recipient : message.GetRecipientInfos()) recipient->Encode();
  });
  Try([&] { TVlPKCS12Processor().ImportFrom(input, "secret"); });
  return 0;
}
