// What a message carries: bytes in memory, or a part of somebody's stream, which must stay open and
// unchanged as long as the content is used.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <variant>

#include "foundation/Bytes.h"
#include "foundation/StreamUtils.h"
#include "pki/asn1/VlASN1.h"
#include "pki/certificate/VlOId.h"

namespace vornask {

constexpr std::string_view kDataType = "1.2.840.113549.1.7.1";
constexpr std::string_view kSignedDataType = "1.2.840.113549.1.7.2";
constexpr std::string_view kEnvelopedDataType = "1.2.840.113549.1.7.3";

class TVlCMSContentInfo {
 public:
  // A whole number of cipher blocks, and of lines of Base64.
  static constexpr std::size_t kChunkSize = 64512;

  TVlOId ContentType{std::string(kDataType)};

  TVlCMSContentInfo() = default;  // absent, as in a message that travels beside its signature
  explicit TVlCMSContentInfo(TBytes bytes, std::string_view type = kDataType);
  // From the position of the stream to its end.
  explicit TVlCMSContentInfo(TStream& stream, std::string_view type = kDataType);
  // The content of a field. One that was read from a stream stays there.
  TVlCMSContentInfo(std::shared_ptr<const TVlASN1Compiler> message, const TVlLexemInfo& field,
                    std::string_view type);

  bool GetIsPresent() const { return !std::holds_alternative<std::monostate>(content_); }
  std::int64_t GetSize() const;
  TBytes GetData() const;
  // Calls back with a copy of each chunk, to be changed at will. All but the last are full; the
  // last one may be empty.
  void ForEachChunk(const std::function<void(TBytes& chunk, bool isLast)>& use) const;

 private:
  using TField = std::shared_ptr<const TVlLexemInfo>;

  void ForEachStretch(const std::function<void(const TVlStreamInfo&)>& use) const;

  std::variant<std::monostate, TBytes, TVlStreamInfo, TField> content_;
};

}  // namespace vornask
