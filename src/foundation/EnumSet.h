// A set of enumeration values, kept as bits: bit n for value n.
#pragma once

#include <cstdint>
#include <initializer_list>

namespace vornask {

template <class Enum>
class TEnumSet {
 public:
  constexpr TEnumSet() = default;
  constexpr TEnumSet(std::initializer_list<Enum> values) {
    for (const Enum value : values) Add(value);
  }
  static constexpr TEnumSet FromBits(std::uint64_t bits) {
    TEnumSet set;
    set.bits_ = bits;
    return set;
  }

  constexpr std::uint64_t GetBits() const { return bits_; }
  constexpr bool IsEmpty() const { return bits_ == 0; }
  constexpr bool Contains(Enum value) const { return (bits_ & Bit(value)) != 0; }
  constexpr void Add(Enum value) { bits_ |= Bit(value); }
  constexpr void Remove(Enum value) { bits_ &= ~Bit(value); }

  friend constexpr TEnumSet operator|(TEnumSet a, TEnumSet b) {
    return FromBits(a.bits_ | b.bits_);
  }
  friend constexpr TEnumSet operator&(TEnumSet a, TEnumSet b) {
    return FromBits(a.bits_ & b.bits_);
  }
  constexpr bool operator==(const TEnumSet&) const = default;

 private:
  static constexpr std::uint64_t Bit(Enum value) {
    return std::uint64_t{1} << static_cast<unsigned>(value);
  }

  std::uint64_t bits_ = 0;
};

}  // namespace vornask
