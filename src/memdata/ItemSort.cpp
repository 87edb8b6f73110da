/*
 * Sorts column by column instead of comparing whole records. SortFrom parts the nulls from the
 * values, SortValues picks a key that suits the type of the field, and SortByKey sorts by it and
 * gives each run of equal keys back to SortFrom for the next column. Every step is stable and
 * works on a part of the same span, so the order reached by earlier columns stays.
 */
#include "memdata/ItemSort.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <memory_resource>
#include <string>
#include <type_traits>

#include "foundation/DataAccessUtils.h"
#include "foundation/Encoding.h"
#include "foundation/Text.h"
#include "foundation/TextOrder.h"
#include "memdata/VariantMath.h"

namespace vornask {
namespace {

constexpr std::uint64_t kTopBit = std::uint64_t{1} << 63;

// Values of one kind as keys in the same order: numbers as unsigned ones.
template <class T>
requires(std::is_floating_point_v<T>) std::uint64_t KeyOf(T value) {
  // NaN would break the order of the others, so it gets the ends of the range: 0 with the sign bit
  // set, else the highest key. Both lie beyond the infinities.
  if (std::isnan(value)) return std::signbit(value) ? 0 : ~std::uint64_t{0};
  const auto bits = std::bit_cast<std::uint64_t>(value == 0 ? 0.0 : static_cast<double>(value));
  // Inverting the bits of negative numbers puts larger magnitudes lower, and the top bit lifts the
  // rest above them. -2.0 becomes 0x3FFFFFFFFFFFFFFF, -1.0 becomes 0x400FFFFFFFFFFFFF and 1.0
  // becomes 0xBFF0000000000000. Negative zero was made 0.0 before, so that both zeros are equal.
  return value < 0 ? ~bits : bits | kTopBit;
}
template <class T>
requires(std::is_integral_v<T>) std::uint64_t KeyOf(T value) {
  // Flipping the sign bit moves negative numbers below the others: -1 becomes 0x7FFFFFFFFFFFFFFF
  // and 0 becomes 0x8000000000000000.
  if constexpr (std::is_signed_v<T>)
    return static_cast<std::uint64_t>(static_cast<std::int64_t>(value)) ^ kTopBit;
  else
    return value;
}
std::uint64_t KeyOf(TCurrency value) { return KeyOf(value.Units); }
std::uint64_t KeyOf(TDateTime value) { return KeyOf(std::round(value.Days * kMSecsPerDay)); }
TSQLTimeStamp KeyOf(const TSQLTimeStamp& value) { return ToTimeStamp(value); }
TSQLTimeStamp KeyOf(const TSQLTimeStampOffset& value) { return ToTimeStamp(value); }

struct TBcdKey {
  std::uint64_t Nearest;  // double, which nearly always tells
  TBcd Value;

  bool operator<(const TBcdKey& other) const {
    return Nearest != other.Nearest ? Nearest < other.Nearest : CompareBcd(Value, other.Value) < 0;
  }
};
TBcdKey KeyOf(const TBcd& value) { return {KeyOf(BcdToDouble(value)), value}; }

// Most texts differ in their first bytes, which so needn't be looked up.
struct TTextKey {
  std::uint64_t Start = 0;
  std::string_view Text;

  // The first byte goes to the top, so that comparing numbers compares bytes from the left: "ab"
  // gives 0x6162000000000000. Without the cast to uint8_t, a byte from 0x80 up could be extended
  // by its sign and overwrite those before it. The text itself is only viewed and has to outlive
  // the key.
  explicit TTextKey(std::string_view text) : Text(text) {
    for (std::size_t i = 0; i < sizeof(Start); ++i)
      Start = Start << 8 | (i < text.size() ? static_cast<std::uint8_t>(text[i]) : 0);
  }
  bool operator<(const TTextKey& other) const {
    return Start != other.Start ? Start < other.Start : Text < other.Text;
  }
};

// The codes of UTF-16 text as bytes in the same order.
std::string CodeKey(std::u16string_view text) {
  const TBytes bytes = Encoding::BigEndianUnicode().GetWideBytes(text);
  return {bytes.begin(), bytes.end()};
}

// A merge sort that keeps the order of equal elements. The library's may not be used: variants of
// several kinds have no consistent order.
template <class T, class TIsLess>
void MergeSort(std::vector<T>& items, TIsLess isLess) {
  // Runs of 1, 2, 4 and more items are merged in pairs. With 5 items, the pass of width 4 merges
  // items 0 to 3 with item 4. The bounds never depend on isLess, so contradictory answers can
  // spoil the order but not lead outside the vector.
  std::vector<T> merged(items);
  for (std::size_t width = 1; width < items.size(); width *= 2) {
    auto target = merged.begin();
    for (std::size_t start = 0; start < items.size(); start += 2 * width) {
      const std::size_t middle = std::min(start + width, items.size());
      const std::size_t end = std::min(middle + width, items.size());
      std::size_t left = start, right = middle;
      // The right item goes first only if it is truly less; on a tie the left one does, which
      // keeps the sort stable.
      while (left < middle && right < end)
        *target++ = std::move(isLess(items[right], items[left]) ? items[right++] : items[left++]);
      target = std::move(items.begin() + left, items.begin() + middle, target);
      target = std::move(items.begin() + right, items.begin() + end, target);
    }
    std::swap(items, merged);
  }
}

}  // namespace

int TItemSort::Compare(TRecord first, TRecord second) const {
  for (const TSortColumn& column : columns_) {
    const int order = data_.CompareRecordField(*column.FieldDesc, first, second, column.Options);
    if (order != 0) return column.DescendingOrder ? -order : order;
  }
  return 0;
}

void TItemSort::SortFrom(std::size_t column, TItems items) const {
  if (column == columns_.size() || items.size() < 2) return;
  const TSortColumn& by = columns_[column];
  // Nulls come first in ascending order and last in descending order; coInvertNullOrder swaps
  // this. Ascending without the option compares false with false, which gives true.
  const bool isNullFirst = by.DescendingOrder == ((by.Options & coInvertNullOrder) != 0);
  const auto second = std::stable_partition(items.begin(), items.end(), [&](TItemHeader* item) {
    return data_.GetNull(*by.FieldDesc, RecordOf(item)) == isNullFirst;
  });
  const TItems parts[] = {{items.begin(), second}, {second, items.end()}};
  // Nulls are equal in this column, so they go straight on to the next one.
  SortFrom(column + 1, parts[!isNullFirst]);
  SortValues(column, parts[isNullFirst]);
}

template <class TGetKey, class TIsLess>
void TItemSort::SortByKey(std::size_t column, TItems items, TGetKey getKey, TIsLess isLess) const {
  struct TEntry {
    std::invoke_result_t<TGetKey, TRecord> Key;
    TItemHeader* Item;
  };
  std::vector<TEntry> entries;
  entries.reserve(items.size());
  for (TItemHeader* item : items) entries.push_back({getKey(RecordOf(item)), item});

  const auto comesBefore = [&](const TEntry& a, const TEntry& b) { return isLess(a.Key, b.Key); };
  // Swapping the arguments, rather than reversing the result, leaves equal records in their order.
  if (columns_[column].DescendingOrder)
    MergeSort(entries, [&](const TEntry& a, const TEntry& b) { return comesBefore(b, a); });
  else
    MergeSort(entries, comesBefore);
  std::ranges::transform(entries, items.begin(), &TEntry::Item);

  if (column + 1 == columns_.size()) return;
  const auto differ = [&](const TEntry& a, const TEntry& b) {
    return isLess(a.Key, b.Key) || isLess(b.Key, a.Key);
  };
  // Finds the runs of equal keys. For the keys 3, 3, 5 the first pair that differs starts at index
  // 1, so the run ends at 2 and the first two items go on; then the last one follows alone.
  for (auto start = entries.begin(); start != entries.end();) {
    const auto next = std::adjacent_find(start, entries.end(), differ);
    const auto end = next == entries.end() ? next : next + 1;
    SortFrom(column + 1, items.subspan(start - entries.begin(), end - start));
    start = end;
  }
}

template <class TGetText>
void TItemSort::SortByText(std::size_t column, TItems items, TGetText getText) const {
  // Holds the texts that getText builds, since the keys only view them and the strings end with
  // each call of getKey. Texts that come as views aren't copied.
  std::pmr::monotonic_buffer_resource room;
  const auto getKey = [&](TRecord record) {
    const auto text = getText(record);
    if constexpr (std::is_same_v<decltype(text), const std::string>) {
      auto* copy = static_cast<char*>(room.allocate(text.size() + 1, 1));
      text.copy(copy, text.size());
      return TTextKey({copy, text.size()});
    } else {
      return TTextKey(text);
    }
  };
  SortByKey(column, items, getKey);
}

void TItemSort::SortValues(std::size_t column, TItems items) const {
  const TFieldDesc& field = *columns_[column].FieldDesc;
  if (field.ParentField) return SortByVariant(column, items);
  const TCompareOptions options = columns_[column].Options;
  const bool isByCode = (options & coOrdinalCompare) != 0;
  const bool ignoresCase = (options & coCaseInsensitive) != 0;
  const auto trimmed = [isTrimmed = data_.IsTrimmed(field)](auto text) {
    return isTrimmed ? RightTrimBuffer(text) : text;
  };
  WithValueType(field.DataType, [&]<class T>(std::type_identity<T>) {
    if constexpr (std::is_same_v<T, TDateTime>) {
      SortByKey(column, items,
                [&](TRecord record) { return KeyOf(TData::Counted(field, record.Get<T>(field))); });
    } else if constexpr (kIsInRecord<T>) {
      SortByKey(column, items, [&](TRecord record) { return KeyOf(record.Get<T>(field)); });
    } else if constexpr (std::is_same_v<T, std::string>) {
      // The stored bytes can serve as keys if they already sort as wanted. coOrdinalCompare wins
      // over coCaseInsensitive here, as it does for wide text.
      if (isByCode || (!ignoresCase && IsTextOrderOfBytes()))
        return SortByText(column, items,
                          [&](TRecord record) { return trimmed(record.GetText(field)); });
      SortByText(column, items, [&](TRecord record) {
        return TextOrderKey(Utf8ToUtf16(trimmed(record.GetText(field))), ignoresCase);
      });
    } else if constexpr (std::is_same_v<T, std::u16string>) {
      SortByText(column, items, [&](TRecord record) {
        const std::u16string_view text = trimmed(record.GetWideText(field));
        return isByCode ? CodeKey(text) : TextOrderKey(text, ignoresCase);
      });
    } else if constexpr (std::is_same_v<T, TBytes>) {
      SortByText(column, items, [&](TRecord record) {
        // If all bytes are zero, find_last_not_of gives npos, and adding 1 wraps to 0: the key is
        // empty.
        const std::string_view bytes = record.GetText(field);
        // The zeros that fill up fixed-length bytes don't count.
        return field.DataType == dkBytes ? bytes.substr(0, bytes.find_last_not_of('\0') + 1)
                                         : bytes;
      });
    } else {
      SortByVariant(column, items);
    }
  });
}

void TItemSort::SortByVariant(std::size_t column, TItems items) const {
  const TSortColumn& by = columns_[column];
  SortByKey(
      column, items, [&](TRecord record) { return data_.ValueOf(*by.FieldDesc, record); },
      [&](const TVariant& a, const TVariant& b) {
        return data_.CompareValues(a, *by.FieldDesc, b, by.Options) < 0;
      });
}

}  // namespace vornask
