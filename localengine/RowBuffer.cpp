/*
 * Packs rows into a queue of byte blocks and gives each one back once, first in, first out. Add()
 * appends to the last block, or to a new one if the row doesn't fit there; Next() decodes from the
 * first block at position_. The number of cells isn't stored with a row: Add() leaves it as the
 * size of row_, and Next() reads that many.
 */
#include "RowBuffer.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <type_traits>

namespace vornask::local_engine {
namespace {

// Most results are short, so the blocks begin small.
constexpr std::size_t kFirstBlock = 1024;
constexpr std::size_t kLargestBlock = 65536;

// A cell is the number of its kind, then the number or the length and the content.
constexpr std::size_t kHead = 1 + sizeof(std::int64_t);
static_assert(sizeof(std::size_t) == sizeof(std::int64_t) &&
              sizeof(double) == sizeof(std::int64_t));

std::size_t ContentSize(const Cell& cell) {
  if (const auto* text = std::get_if<std::string_view>(&cell)) return text->size();
  if (const auto* bytes = std::get_if<std::span<const std::uint8_t>>(&cell)) return bytes->size();
  return 0;
}

template <class T>
void Write(char*& out, const T* data, std::size_t count = 1) {
  std::memcpy(out, data, count * sizeof(T));
  out += count * sizeof(T);
}

void WriteCell(char*& out, const Cell& cell) {
  *out++ = static_cast<char>(cell.index());
  std::visit(
      [&](const auto& value) {
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_arithmetic_v<T>) {
          Write(out, &value);
        } else if constexpr (!std::is_same_v<T, std::monostate>) {
          const std::size_t size = value.size();
          Write(out, &size);
          // An empty view may have a null pointer, which memcpy must not get even for no bytes.
          if (size > 0) Write(out, value.data(), size);
        }
      },
      cell);
}

template <class T>
T Read(const char*& from) {
  T value;
  std::memcpy(&value, from, sizeof value);
  from += sizeof value;
  return value;
}

// Text and bytes aren't copied out: the cell points into the block.
Cell ReadCell(const char*& from) {
  const auto readContent = [&] {
    const auto size = Read<std::size_t>(from);
    from += size;
    return std::string_view(from - size, size);
  };
  // These numbers are the indexes that WriteCell() took from the variant, so they must keep to the
  // order of its alternatives.
  switch (*from++) {
    case 1:
      return Read<std::int64_t>(from);
    case 2:
      return Read<double>(from);
    case 3:
      return readContent();
    case 4: {
      const std::string_view content = readContent();
      return std::span(reinterpret_cast<const std::uint8_t*>(content.data()), content.size());
    }
    default:
      return {};
  }
}

}  // namespace

void RowBuffer::Add(std::span<const Cell> row) {
  // An upper bound, as a NULL takes one byte but counts as nine. An integer and a text of 5 bytes
  // make 2 * 9 + 5 = 23.
  std::size_t most = row.size() * kHead;
  for (const Cell& cell : row) most += ContentSize(cell);
  if (blocks_.empty() || blocks_.back().capacity - blocks_.back().size < most) {
    const std::size_t usual =
        blocks_.empty() ? kFirstBlock : std::min(2 * blocks_.back().capacity, kLargestBlock);
    // A row of 100000 bytes gets a block of just that size; the one after it has 65536 again.
    const std::size_t capacity = std::max(usual, most);
    blocks_.push_back({std::make_unique_for_overwrite<char[]>(capacity), capacity});
  }
  Block& block = blocks_.back();
  char* out = block.bytes.get() + block.size;
  for (const Cell& cell : row) WriteCell(out, cell);
  block.size = static_cast<std::size_t>(out - block.bytes.get());
  row_.resize(row.size());
}

std::span<const Cell> RowBuffer::Next() {
  // A block that is read to its end goes only now, since the cells of its last row pointed into it
  // until this call.
  if (!blocks_.empty() && position_ == blocks_.front().size) {
    blocks_.pop_front();
    position_ = 0;
  }
  if (blocks_.empty()) return {};
  const char* const begin = blocks_.front().bytes.get();
  const char* from = begin + position_;
  for (Cell& cell : row_) cell = ReadCell(from);
  position_ = static_cast<std::size_t>(from - begin);
  return row_;
}

}  // namespace vornask::local_engine
