// The table of converters as every manager knows it.
#include <array>
#include <string_view>

#include "typemap/ConverterManager.h"
#include "typemap/DataConverters.h"

namespace vornask {
namespace {

// What an entry says of the target's length and scale. With IsOffered false the entry isn't added
// under its own pair, yet its procedure still serves as the ReverseConvertProc of the opposite
// pair. A null procedure is passed on as it is and leaves the size to the field's user.
struct TSizes {
  bool IsOffered = true;
  TCalcSizeProc Length = nullptr;
  TCalcSizeProc Scale = nullptr;
};
using Size = TSizeConverters;
constexpr TSizes NotOffered{false}, OpenSize{}, SameLength{true, &Size::SameSize},
    DoubleLength{true, &Size::DoubleSize}, HalfLength{true, &Size::HalfSize},
    GuidLength{true, &Size::GuidTextSize}, SameSize{true, &Size::SameSize, &Size::SameSize},
    ZeroSize{true, &Size::ZeroSize, &Size::ZeroSize};

struct TEntry {
  TDataType Source, Target;
  TConvertProc Proc;
  TSizes Sizes;
};
constexpr TEntry kConverters[] = {
#define CONVERTER(name, source, target, size) {source, target, &TDataConverters::name, size},
#include "typemap/DataConverters.def"
#undef CONVERTER
};

// One value for each pair of kinds. No converter knows a kind behind dkGuid.
template <class Value>
using TPairs = std::array<std::array<Value, dkGuid + 1>, dkGuid + 1>;

// Every conversion on offer has a way back.
consteval bool HasEveryWayBack() {
  // The kinds themselves are the indexes, so a kind behind dkGuid in the table stops the build
  // here instead of reaching past the arrays in the constructor.
  TPairs<bool> known{};
  for (const TEntry& entry : kConverters) known[entry.Source][entry.Target] = true;
  for (const TEntry& entry : kConverters)
    if (!known[entry.Target][entry.Source]) return false;
  return true;
}
static_assert(HasEveryWayBack());

// Int32ToWideString belongs to dkInt32 and dkWideString.
consteval bool IsPairName(std::string_view name, std::string_view source, std::string_view target) {
  // The 2 is the dk in front: dkInt32 gives 5, so the name must consist of Int32, To and the
  // target without its dk.
  const std::size_t end = source.size() - 2;
  return name.substr(0, end) == source.substr(2) && name.substr(end, 2) == "To" &&
         name.substr(end + 2) == target.substr(2);
}
#define CONVERTER(name, source, target, size) static_assert(IsPairName(#name, #source, #target));
#include "typemap/DataConverters.def"
#undef CONVERTER

}  // namespace

TConverterManager::TConverterManager() {
  // Collected before anything is added, because the way back may stand later in the table or
  // belong to an entry that isn't offered.
  TPairs<TConvertProc> procs{};
  for (const TEntry& entry : kConverters) procs[entry.Source][entry.Target] = entry.Proc;
  onDemandConverters_.reserve(std::size(kConverters));
  for (const auto& [source, target, proc, sizes] : kConverters)
    if (sizes.IsOffered)
      AddOnDemandConverter(
          {source, target, proc, procs[target][source], sizes.Length, sizes.Scale});
}

}  // namespace vornask
