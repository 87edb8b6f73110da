#include "pki/cms/VlCMSContentInfo.h"

#include <algorithm>

namespace vornask {
namespace {

// Fills chunks from stretches of any length.
class TChunks {
 public:
  explicit TChunks(const std::function<void(TBytes&, bool)>& use) : use_(use) {}

  void Add(TByteView bytes) {
    Fill(bytes.size(), [&](std::span<std::uint8_t> target, std::size_t done) {
      std::ranges::copy(bytes.subspan(done, target.size()), target.begin());
    });
  }
  void Add(const TVlStreamInfo& stretch) {
    Fill(static_cast<std::size_t>(stretch.Count),
         [&](std::span<std::uint8_t> target, std::size_t done) {
           // Whoever got the last chunk may have moved the stream.
           stretch.Stream->Seek(stretch.Position + static_cast<std::int64_t>(done),
                                TSeekOrigin::soBeginning);
           stretch.Stream->ReadBuffer(target);
         });
  }
  void Finish() { use_(chunk_, true); }

 private:
  template <class Read>
  void Fill(std::size_t count, const Read& read) {
    for (std::size_t done = 0; done < count;) {
      if (chunk_.size() == TVlCMSContentInfo::kChunkSize) {
        use_(chunk_, false);
        chunk_.clear();
      }
      const std::size_t used = chunk_.size();
      const std::size_t size = std::min(count - done, TVlCMSContentInfo::kChunkSize - used);
      chunk_.resize(used + size);
      read(std::span(chunk_).subspan(used), done);
      done += size;
    }
  }

  const std::function<void(TBytes&, bool)>& use_;
  TBytes chunk_;
};

}  // namespace

TVlCMSContentInfo::TVlCMSContentInfo(TBytes bytes, std::string_view type)
    : ContentType(std::string(type)), content_(std::move(bytes)) {}

TVlCMSContentInfo::TVlCMSContentInfo(TStream& stream, std::string_view type)
    : ContentType(std::string(type)),
      content_(TVlStreamInfo{&stream, stream.GetPosition(),
                             std::max<std::int64_t>(stream.GetSize() - stream.GetPosition(), 0)}) {}

TVlCMSContentInfo::TVlCMSContentInfo(std::shared_ptr<const TVlASN1Compiler> message,
                                     const TVlLexemInfo& field, std::string_view type)
    : ContentType(std::string(type)) {
  if (field.GetIsNull()) return;
  if (field.GetIsInStream())
    content_ = TField(std::move(message), &field);
  else
    content_ = field.GetAsBytes();
}

void TVlCMSContentInfo::ForEachStretch(const std::function<void(const TVlStreamInfo&)>& use) const {
  if (const auto* stretch = std::get_if<TVlStreamInfo>(&content_)) use(*stretch);
  if (const auto* field = std::get_if<TField>(&content_)) (*field)->ForEachPart(use);
}

std::int64_t TVlCMSContentInfo::GetSize() const {
  if (const auto* bytes = std::get_if<TBytes>(&content_))
    return static_cast<std::int64_t>(bytes->size());
  std::int64_t size = 0;
  ForEachStretch([&](const TVlStreamInfo& stretch) { size += stretch.Count; });
  return size;
}

TBytes TVlCMSContentInfo::GetData() const {
  TBytes data;
  ForEachChunk([&](TBytes& chunk, bool) { data.insert(data.end(), chunk.begin(), chunk.end()); });
  return data;
}

void TVlCMSContentInfo::ForEachChunk(const std::function<void(TBytes&, bool)>& use) const {
  TChunks chunks(use);
  if (const auto* bytes = std::get_if<TBytes>(&content_)) chunks.Add(*bytes);
  ForEachStretch([&](const TVlStreamInfo& stretch) { chunks.Add(stretch); });
  chunks.Finish();
}

}  // namespace vornask
