// The conversions that every manager knows: one row for each source type, one letter for each
// target type. "-" is no conversion; the other letters say how the size of a field follows from
// that of its source:
//   x  it doesn't
//   L  the same length, since characters or bytes become as many characters or bytes
//   D  twice the length, a UTF-16 character becoming two bytes, and H half of it
//   G  the length of a GUID's text
//   S  the same length and scale of a decimal, and Z none, where the source has neither
#include <algorithm>
#include <array>
#include <string_view>

#include "typemap/ConverterManager.h"
#include "typemap/DataConverters.h"

namespace vornask {
namespace {

struct TRow {
  TDataType Source;
  std::string_view Letters;
};

// The targets of the letters are the sources of the rows, in the same order.
constexpr TRow kRows[] = {
    {dkString, "LLLLxxxxxxxxxxxxZZxxxxxxLL-L-xxxG"},
    {dkHeapString, "LLLLxxxxxxxxxxxxZZxxxxxxLL-L-xxxG"},
    {dkWideString, "LLLLxxxxxxxxxxxxZZxxxxxxDD-D-xxxG"},
    {dkHeapWideString, "LLLLxxxxxxxxxxxxZZxxxxxxDD-D-xxxG"},
    {dkInt8, "xxxx-xxxxxxxxxxxZZ-----xxx-x---x-"},
    {dkInt16, "xxxxx-xxxxxxxxxxZZ-----xxx-x---x-"},
    {dkInt32, "xxxxxx-xxxxxxxxxZZ-----xxx-x---x-"},
    {dkInt64, "xxxxxxx-xxxxxxxxZZ-----xxx-x---x-"},
    {dkUInt8, "xxxxxxxx-xxxxxxxZZ-----xxx-x---x-"},
    {dkUInt16, "xxxxxxxxx-xxxxxxZZ-----xxx-x---x-"},
    {dkUInt32, "xxxxxxxxxx-xxxxxZZ-----xxx-x---x-"},
    {dkUInt64, "xxxxxxxxxxx-xxxxZZ-----xxx-x---x-"},
    {dkSingle, "xxxxxxxxxxxx-xxxZZ-----xxx-x---x-"},
    {dkDouble, "xxxxxxxxxxxxx-xxZZ-----xxx-x---x-"},
    {dkExtended, "xxxxxxxxxxxxxx-xZZ-----xxx-x---x-"},
    {dkCurrency, "xxxxxxxxxxxxxxx-ZZ-----xxx-x---x-"},
    {dkBCD, "xxxxxxxxxxxxxxxxSS-----xxx-x---x-"},
    {dkFmtBCD, "xxxxxxxxxxxxxxxxSS-----xxx-x---x-"},
    {dkDate, "xxxx----------------xxx-xx-x---x-"},
    {dkTime, "xxxx----------------xxx-xx-x---x-"},
    {dkDateTime, "xxxx--------------xx-xx-xx-x---x-"},
    {dkSQLTimeStamp, "xxxx--------------xxx-x-xx-x-----"},
    {dkSQLTimeStampOffset, "xxxx--------------xxxx--xx-x-----"},
    {dkBoolean, "xxxxxxxxxxxxxxxxZZ------xx-x---x-"},
    {dkBytes, "LLHHxxxxxxxxxxxxZZxxxxxxLLLLx--xG"},
    {dkVarBytes, "LLHHxxxxxxxxxxxxZZxxxxxxLLLLx--xG"},
    {dkHeapBytes, "LLHHxxxxxxxxxxxxZZxxxxxxLLLLx--xG"},
    {dkHeapVarBytes, "LLHHxxxxxxxxxxxxZZxxxxxxLLLLx--xG"},
    {dkBlob, "xxxxxxxxxxxxxxxxxxxxxxxxxx-x-xxx-"},
    {dkMemo, "xxxxxxxxxxxxxxxxxxxxxxxxxxxx--x--"},
    {dkWideMemo, "xxxxxxxxxxxxxxxxxxxxxxxxxxxx-x---"},
    {dkVariant, "xxxxxxxxxxxxxxxxxxxxx--xxx-x-----"},
    {dkGuid, "GGGG--------------------GG-G-----"},
};
constexpr std::size_t kTypeCount = std::size(kRows);

consteval bool IsSquare() {
  return std::ranges::all_of(kRows,
                             [](const TRow& row) { return row.Letters.size() == kTypeCount; });
}
consteval auto CountPairs() {
  std::ptrdiff_t count = 0;
  for (const TRow& row : kRows)
    count += static_cast<std::ptrdiff_t>(kTypeCount) - std::ranges::count(row.Letters, '-');
  return count;
}
static_assert(IsSquare() && CountPairs() == 756);

// The converters by source and target type.
struct TConverterTable {
  struct TEntry {
    TConvertProc Proc = nullptr;
    bool IsKnown = false;  // told apart from Proc, which sanitizers don't let a constant compare
  };
  std::array<std::array<TEntry, dkGuid + 1>, dkGuid + 1> Entries{};

  constexpr TConverterTable() {
#define CONVERTER(name, source, target) Entries[source][target] = {&TDataConverters::name, true};
#include "typemap/DataConverters.def"
#undef CONVERTER
  }
  constexpr const TEntry& Find(TDataType source, TDataType target) const {
    if (Entries[source][target].IsKnown) return Entries[source][target];
    const auto form = [](TDataType type) { return type == dkCurrency ? dkDouble : type; };
    return Entries[form(source)][form(target)];
  }
};
constexpr TConverterTable kConverters;

consteval bool HasEveryConverter() {
  for (const TRow& row : kRows)
    for (std::size_t i = 0; i < kTypeCount; ++i)
      if (row.Letters[i] != '-' && !(kConverters.Find(row.Source, kRows[i].Source).IsKnown &&
                                     kConverters.Find(kRows[i].Source, row.Source).IsKnown))
        return false;
  return true;
}
static_assert(HasEveryConverter());

// Int32ToWideString belongs to dkInt32 and dkWideString.
consteval bool IsPairName(std::string_view name, std::string_view source, std::string_view target) {
  const std::size_t end = source.size() - 2;
  return name.substr(0, end) == source.substr(2) && name.substr(end, 2) == "To" &&
         name.substr(end + 2) == target.substr(2);
}
#define CONVERTER(name, source, target) static_assert(IsPairName(#name, #source, #target));
#include "typemap/DataConverters.def"
#undef CONVERTER

struct TSizeProcs {
  TCalcSizeProc Length = nullptr;
  TCalcSizeProc Scale = nullptr;
};

TSizeProcs SizeProcsOf(char letter) {
  using Size = TSizeConverters;
  switch (letter) {
    case 'L':
      return {&Size::SameSize};
    case 'D':
      return {&Size::DoubleSize};
    case 'H':
      return {&Size::HalfSize};
    case 'G':
      return {&Size::GuidTextSize};
    case 'S':
      return {&Size::SameSize, &Size::SameSize};
    case 'Z':
      return {&Size::ZeroSize, &Size::ZeroSize};
    default:
      return {};
  }
}

}  // namespace

TConverterManager::TConverterManager() {
  onDemandConverters_.reserve(1024);
  for (const TRow& row : kRows)
    for (std::size_t i = 0; i < kTypeCount; ++i) {
      if (row.Letters[i] == '-') continue;
      const TDataType target = kRows[i].Source;
      const TSizeProcs sizes = SizeProcsOf(row.Letters[i]);
      AddOnDemandConverter({row.Source, target, kConverters.Find(row.Source, target).Proc,
                            kConverters.Find(target, row.Source).Proc, sizes.Length, sizes.Scale});
    }
}

}  // namespace vornask
