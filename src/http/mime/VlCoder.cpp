#include "http/mime/VlCoder.h"

#include <algorithm>

#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

std::int64_t GetTotal(TStream& input, TStream& output, std::int64_t count) {
  if (&input == &output) throw ArgumentException("Invalid input arguments InStream, OutStream");
  const std::int64_t rest = std::max<std::int64_t>(input.GetSize() - input.GetPosition(), 0);
  return count < 0 ? rest : std::min(rest, count);
}

std::size_t GetNextBlock(std::int64_t left, std::size_t blockSize) {
  const auto rest = static_cast<std::size_t>(left);
  return blockSize == 0 ? rest : std::min(rest, blockSize);
}

}  // namespace

void TVlCoder::Append(TBytes& output, std::string_view text) {
  output.insert(output.end(), text.begin(), text.end());
}

TBytes TVlCoder::Encode(TByteView bytes) {
  Start();
  TBytes output;
  Append(output, GetEncodeHeader());
  EncodeBlock(bytes, output);
  Append(output, GetEncodeFooter());
  return output;
}

TBytes TVlCoder::Decode(TByteView bytes) {
  Start();
  TBytes output;
  bool isLast = true;
  DecodeBlock(bytes, isLast, output);
  return output;
}

std::string TVlCoder::EncodeString(std::string_view text) {
  const TBytes encoded = Encode(AsBytes(text));
  return {encoded.begin(), encoded.end()};
}

std::string TVlCoder::DecodeString(std::string_view text) {
  const TBytes decoded = Decode(AsBytes(text));
  return {decoded.begin(), decoded.end()};
}

void TVlCoder::EncodeStream(TStream& input, TStream& output, std::int64_t count) {
  const std::int64_t total = GetTotal(input, output, count);
  Start();
  output.WriteBuffer(AsBytes(GetEncodeHeader()));
  TBytes block, encoded;
  for (std::int64_t done = 0; done < total;) {
    block.resize(GetNextBlock(total - done, GetBlockSize()));
    input.ReadBuffer(block);
    encoded.clear();
    EncodeBlock(block, encoded);
    output.WriteBuffer(encoded);
    done += static_cast<std::int64_t>(block.size());
    OnProgress(total, done);
  }
  output.WriteBuffer(AsBytes(GetEncodeFooter()));
}

void TVlCoder::DecodeStream(TStream& input, TStream& output, std::int64_t count) {
  constexpr std::size_t kMaxUnused = 1 << 20;
  const std::int64_t total = GetTotal(input, output, count);
  Start();
  TBytes pending, decoded;
  std::int64_t done = 0;  // read, and perhaps still pending
  for (bool isLast = total == 0; !isLast;) {
    const std::size_t used = pending.size();
    pending.resize(used + GetNextBlock(total - done, GetBlockSize()));
    input.ReadBuffer(std::span(pending).subspan(used));
    done += static_cast<std::int64_t>(pending.size() - used);
    isLast = done == total;
    decoded.clear();
    const std::size_t taken = DecodeBlock(pending, isLast, decoded);
    output.WriteBuffer(decoded);
    pending.erase(pending.begin(), pending.begin() + static_cast<std::ptrdiff_t>(taken));
    if (!isLast && pending.size() > kMaxUnused)
      throw InvalidDataException("Data contain illegal characters");
    OnProgress(total, done - static_cast<std::int64_t>(pending.size()));
  }
  input.Seek(-static_cast<std::int64_t>(pending.size()), TSeekOrigin::soCurrent);
  output.SetSize(output.GetPosition());
}

}  // namespace vornask
