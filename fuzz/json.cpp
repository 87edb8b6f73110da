// Reads the input as JSON text, or as a BSON document if it begins with a zero. What was understood
// must come out the same when it is written and read once more, and when it comes from a stream.
#include <cstdlib>

#include "foundation/OperationExceptions.h"
#include "json/VlJson.h"

using namespace vornask;

namespace {

std::string Rewrite(std::string_view text) { return SerializeToText(*DeserializeText(text)); }

// An object that was written too freely for extended JSON may only now be taken for it.
void ReadTextAgain(const TJSONValue& value) {
  const std::string text = Rewrite(SerializeToText(value));
  if (Rewrite(text) != text) std::abort();
}

void ReadBsonAgain(const TBytes& document) {
  if (SerializeToBson(*DeserializeBson(document)) != document) std::abort();
}

TJSONValuePtr Read(TByteView input, bool isBson) {
  if (isBson) return DeserializeBson(input.subspan(1));
  return DeserializeText({reinterpret_cast<const char*>(input.data()), input.size()});
}

// A byte at a time, so that all that is read in advance is read again.
class TTricklingStream : public TMemoryStream {
 public:
  using TMemoryStream::TMemoryStream;
  std::size_t Read(std::span<std::uint8_t> target) override {
    return TMemoryStream::Read(target.first(std::min<std::size_t>(target.size(), 1)));
  }
};

std::string ReadFromStream(TByteView input, bool isBson) try {
  TTricklingStream stream({input.begin() + isBson, input.end()});
  return SerializeToText(*(isBson ? DeserializeBson(stream) : DeserializeStream(stream)));
} catch (const JSONException&) {
  return {};
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const bool isBson = size > 0 && data[0] == 0;
  TJSONValuePtr value;
  TBytes document;
  try {
    value = Read({data, size}, isBson);
    document = SerializeToBson(*value);
  } catch (const JSONException&) {  // malformed, or no value for BSON
  }
  if (ReadFromStream({data, size}, isBson) != (value ? SerializeToText(*value) : "")) std::abort();
  if (value && !isBson) ReadTextAgain(*value);
  if (!document.empty()) ReadBsonAgain(document);
  return 0;
}
