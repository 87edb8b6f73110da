#include "RowBuffer.h"

#include <cstdint>
#include <cstring>
#include <type_traits>

namespace vornask::local_engine {
namespace {

constexpr std::size_t kBlockSize = 65536;

template <class T>
void AppendBytes(std::string& block, const T* data, std::size_t count) {
  block.append(reinterpret_cast<const char*>(data), count * sizeof(T));
}

// A cell is the number of its kind, then the number or the length and the content.
void AppendCell(std::string& block, const Cell& cell) {
  block += static_cast<char>(cell.index());
  std::visit(
      [&](const auto& value) {
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_arithmetic_v<T>) {
          AppendBytes(block, &value, 1);
        } else if constexpr (!std::is_same_v<T, std::monostate>) {
          const std::size_t size = value.size();
          AppendBytes(block, &size, 1);
          if (size > 0) AppendBytes(block, value.data(), size);
        }
      },
      cell);
}

template <class T>
T ReadAs(std::string_view bytes) {
  T value;
  std::memcpy(&value, bytes.data(), sizeof value);
  return value;
}

}  // namespace

void RowBuffer::Add(std::span<const Cell> row) {
  if (blocks_.empty()) {
    blocks_.emplace_back();  // which grows as it must: most results are short
  } else if (blocks_.back().size() >= kBlockSize) {
    blocks_.emplace_back().reserve(kBlockSize + kBlockSize / 8);
  }
  for (const Cell& cell : row) AppendCell(blocks_.back(), cell);
  row_.resize(row.size());
}

std::span<const Cell> RowBuffer::Next() {
  if (!blocks_.empty() && position_ == blocks_.front().size()) {
    blocks_.pop_front();
    position_ = 0;
  }
  if (blocks_.empty()) return {};
  for (Cell& cell : row_) cell = TakeCell();
  return row_;
}

std::string_view RowBuffer::Take(std::size_t size) {
  const auto bytes = std::string_view(blocks_.front()).substr(position_, size);
  position_ += size;
  return bytes;
}

Cell RowBuffer::TakeCell() {
  const auto takeContent = [this] { return Take(ReadAs<std::size_t>(Take(sizeof(std::size_t)))); };
  switch (Take(1).front()) {
    case 1:
      return ReadAs<std::int64_t>(Take(sizeof(std::int64_t)));
    case 2:
      return ReadAs<double>(Take(sizeof(double)));
    case 3:
      return takeContent();
    case 4: {
      const std::string_view content = takeContent();
      return std::span(reinterpret_cast<const std::uint8_t*>(content.data()), content.size());
    }
    default:
      return {};
  }
}

}  // namespace vornask::local_engine
