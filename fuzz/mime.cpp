// Decodes the input with each coder and reads it as a header. What our own encoders make of it must
// come back unchanged.
#include <algorithm>
#include <cstdlib>

#include "foundation/Encoding.h"
#include "foundation/OperationExceptions.h"
#include "http/mime/Base64Coders.h"
#include "http/mime/BinHexCoder.h"
#include "http/mime/HeaderParams.h"
#include "http/mime/HeaderWords.h"
#include "http/mime/QuotedPrintable.h"
#include "http/mime/UUCoders.h"
#include "http/mime/VlHeaderCollections.h"

using namespace vornask;

namespace {

// Aborts when a round trip doesn't hold, which is how the functions below report a failure. The
// same bytes go through six coders, then as text through the encoded words and the header
// collections.
void Check(bool isRight) {
  if (!isRight) std::abort();
}

// Encoding and decoding must give back any input, so this stands outside the try. The input itself
// may be malformed; if it decodes, the stream must yield the same bytes.
template <class Coder>
void TryCoder(TByteView input) {
  Coder coder;
  // Formats such as UU and BinHex carry a file name in their text.
  coder.FileName = "file";
  Check(std::ranges::equal(coder.Decode(coder.Encode(input)), input));
  try {
    const TBytes whole = coder.Decode(input);
    TMemoryStream source(TBytes(input.begin(), input.end())), target;
    coder.DecodeStream(source, target);
    Check(std::ranges::equal(target.Bytes(), whole));
  } catch (const InvalidDataException&) {
  }
}

void TryWords(std::string_view text) {
  try {
    DecodeHeaderWords(text);
  } catch (const EEncodingError&) {  // a charset that this machine lacks
    // Without the charset there is nothing to compare, so the encoders are left out.
    return;
  }
  for (const char encoding : {'B', 'Q'})
    Check(DecodeHeaderWords(EncodeHeaderWords(text, "", encoding, "UTF-8")) == text);
}

// Whatever a header held, it stays the same once it was rewritten.
void TryHeaders(const std::string& text) {
  TVlRequestHeaderCollection headers;
  for (int i = 0; i < 4; ++i) {
    const auto quoting = static_cast<TVlHeaderQuotingType>(i);
    std::string old;
    // The input serves as header and as value at once. Setting an empty "none" afterwards must
    // change nothing.
    const std::string once = SetHeaderParam(text, "charset", text, old, quoting);
    Check(SetHeaderParam(once, "none", {}, old, quoting) == once);
  }
  headers.SetRange(text);
  // The first pass may tidy the text, so only the second is compared.
  const std::string range = headers.GetRange();
  headers.SetRange(range);
  Check(headers.GetRange() == range);
  headers.SetValue("Expires", text);
  // The result is dropped: odd dates just have to be survived.
  headers.GetExpires();
  TVlResponseHeaderCollection answer;
  answer.SetValue("WWW-Authenticate", text);
  answer.SetWWWAuthenticate(answer.GetWWWAuthenticate());
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const TByteView input(data, size);
  TryCoder<TVlBase64Coder>(input);
  TryCoder<TVlCoderMIME>(input);
  TryCoder<TVlCoderUUE>(input);
  TryCoder<TVlCoderXXE>(input);
  TryCoder<TVlBinHex4Coder>(input);
  TryCoder<TVlCoderQuotedPrintable>(input);
  const std::string text(input.begin(), input.end());
  TryWords(text);
  TryHeaders(text);
  return 0;
}
