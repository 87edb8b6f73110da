// One value of any kind that an option, a parameter or a field can hold. Empty (never set) differs
// from null (the database's NULL).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "foundation/Bcd.h"
#include "foundation/Bytes.h"
#include "foundation/Currency.h"
#include "foundation/DateTime.h"
#include "foundation/Exceptions.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/SharedObject.h"

namespace vornask {

// Type codes of variants, for the rules that accept or order values by kind.
enum class TVarType : std::uint16_t {
  varEmpty = 0x0000,
  varNull = 0x0001,
  varSmallint = 0x0002,
  varInteger = 0x0003,
  varSingle = 0x0004,
  varDouble = 0x0005,
  varCurrency = 0x0006,
  varDate = 0x0007,
  varBoolean = 0x000B,
  varShortInt = 0x0010,
  varByte = 0x0011,
  varWord = 0x0012,
  varUInt32 = 0x0013,
  varInt64 = 0x0014,
  varUInt64 = 0x0015,
  varString = 0x0100,   // 8-bit text
  varUString = 0x0102,  // UTF-16 text
  varFmtBCD = 0x010F,
  varSQLTimeStamp = 0x0110,
  varSQLTimeStampOffset = 0x0111,
  varByteArray = 0x2011,
  varVariantArray = 0x200C,
  varObject = 0x400D,
};

class TVariant {
 public:
  struct Null {
    bool operator==(const Null&) const = default;
  };
  using Array = std::vector<TVariant>;
  using Object = Ref<TSharedObject>;

  TVariant() = default;     // empty
  TVariant(char) = delete;  // is it a number or a text?
  // Any kind that a variant holds, as that very kind: an int is a varInteger, a "..." 8-bit text.
  template <class T>
  requires(!std::is_same_v<std::decay_t<T>, TVariant> && !std::is_pointer_v<std::decay_t<T>>)
      TVariant(T&& value)
      : value_(std::forward<T>(value)) {}                         // NOLINT: values convert silently
  TVariant(const char* text) : value_(std::string(text)) {}       // NOLINT
  TVariant(std::string_view text) : value_(std::string(text)) {}  // NOLINT
  TVariant(const char16_t* text) : value_(std::u16string(text)) {}      // NOLINT
  TVariant(std::u16string_view text) : value_(std::u16string(text)) {}  // NOLINT

  TVarType VarType() const;
  bool IsEmpty() const { return Is<std::monostate>(); }
  bool IsNull() const { return Is<Null>(); }
  bool IsEmptyOrNull() const { return IsEmpty() || IsNull(); }

  template <class T>
  bool Is() const {
    return std::holds_alternative<T>(value_);
  }
  // The value as that very kind, or nothing; no conversion.
  template <class T>
  const T* GetIf() const {
    return std::get_if<T>(&value_);
  }

  // Conversions. Numbers convert with a range check, a fraction rounds half to even; texts are read
  // as "." decimals, "True" and "False", dates as "2021-05-04 10:30:00". Empty becomes 0, false or
  // "". What can't be converted throws EVariantError, null included (but null becomes "" as text).
  bool ToBool() const;
  std::int32_t ToInt32() const;
  std::int64_t ToInt64() const;
  std::uint64_t ToUInt64() const;
  double ToDouble() const;
  TCurrency ToCurrency() const;
  TBcd ToBcd() const;
  TDateTime ToDateTime() const;
  std::string ToText() const;  // UTF-8
  std::u16string ToWideText() const;
  TBytes ToBytes() const;

  void SetText(std::string_view text) {  // in the memory of the last one, if there is any
    if (auto* held = std::get_if<std::string>(&value_))
      *held = text;
    else
      value_ = std::string(text);
  }

  bool operator==(const TVariant& other) const;  // same kind and same value

 private:
  std::variant<std::monostate, Null, bool, std::int8_t, std::int16_t, std::int32_t, std::int64_t,
               std::uint8_t, std::uint16_t, std::uint32_t, std::uint64_t, float, double, TCurrency,
               TDateTime, std::string, std::u16string, TBytes, TBcd, TSQLTimeStamp,
               TSQLTimeStampOffset, Object, Array>
      value_;
};

// Whether two variants have the same value, whatever their kinds: texts of either width, numbers
// and dates. Empty and null equal only themselves. EVariantError for kinds without a common one,
// like a number and a text that is none.
bool VarEquals(const TVariant& a, const TVariant& b);

}  // namespace vornask
