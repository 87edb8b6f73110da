// Texts put together piece by piece, over the standard string.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/Bytes.h"
#include "foundation/Exceptions.h"

namespace vornask {

template <class Char>
class TStringBuilder {
 public:
  using TText = std::basic_string<Char>;
  using TView = std::basic_string_view<Char>;

  explicit TStringBuilder(std::size_t capacity = 0) { text_.reserve(capacity); }
  TStringBuilder(TView text, std::size_t capacity) : TStringBuilder(capacity) { Append(text); }

  void Append(TView text) { text_ += text; }
  void Append(TView source, std::size_t offset, std::size_t count) {
    text_ += CheckedRange(source, offset, count);
  }
  void Append(Char character, std::size_t count) { text_.append(count, character); }
  void Append(const TStringBuilder& other) { text_ += other.text_; }
  void AppendChar(Char character) { text_ += character; }

  // A position past the end throws ERangeError.
  TStringBuilder& Insert(std::size_t position, TView text) {
    if (position > text_.size()) throw ERangeError("String index out of range");
    text_.insert(position, text);
    return *this;
  }
  // Every occurrence from left to right, never within what was put in. An empty old text has none.
  void Replace(TView oldText, TView newText);

  std::size_t Length() const { return text_.size(); }
  void SetLength(std::size_t length) { text_.resize(length); }
  Char GetChar(std::size_t position) const {  // 0 past the end
    return position < text_.size() ? text_[position] : Char{};
  }
  const TText& ToString() const { return text_; }

 private:
  TText text_;
};

using AnsiStringBuilder = TStringBuilder<char>;
using WideStringBuilder = TStringBuilder<char16_t>;

template <class Char>
void TStringBuilder<Char>::Replace(TView oldText, TView newText) {
  if (oldText.empty()) return;
  TText result;
  std::size_t start = 0;
  for (std::size_t found; (found = text_.find(oldText, start)) != TText::npos;
       start = found + oldText.size())
    result.append(text_, start, found - start).append(newText);
  text_ = std::move(result.append(text_, start));
}

}  // namespace vornask
