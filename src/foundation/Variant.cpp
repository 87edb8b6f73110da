#include "foundation/Variant.h"

#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/Numbers.h"
#include "foundation/Text.h"
#include "foundation/TimeZone.h"

namespace vornask {
namespace {

constexpr std::array kVarTypes = {
    TVarType::varEmpty,    TVarType::varNull,         TVarType::varBoolean,
    TVarType::varShortInt, TVarType::varSmallint,     TVarType::varInteger,
    TVarType::varInt64,    TVarType::varByte,         TVarType::varWord,
    TVarType::varUInt32,   TVarType::varUInt64,       TVarType::varSingle,
    TVarType::varDouble,   TVarType::varCurrency,     TVarType::varDate,
    TVarType::varString,   TVarType::varUString,      TVarType::varByteArray,
    TVarType::varFmtBCD,   TVarType::varSQLTimeStamp, TVarType::varSQLTimeStampOffset,
    TVarType::varObject,   TVarType::varVariantArray,
};

template <class T>
constexpr bool IsInteger = std::is_integral_v<T> && !std::is_same_v<T, bool>;
template <class T>
constexpr bool IsText = std::is_same_v<T, std::string> || std::is_same_v<T, std::u16string>;
[[noreturn]] void ThrowNoCast() { throw EVariantError(); }

std::string AsUtf8(const std::string& text) { return text; }
std::string AsUtf8(const std::u16string& text) { return Utf16ToUtf8(text); }

template <class Text>
TBcd TextToBcd(const Text& text) {
  TBcd number;
  if (!TryStrToBcd(Trim(AsUtf8(text)), number)) ThrowNoCast();
  return number;
}

double TextToDouble(const std::string& text) {
  double number = 0;
  if (!TryTextToDouble(text, number) || !std::isfinite(number)) ThrowNoCast();
  return number;
}

bool BcdToInteger(const TBcd& number, std::int64_t& result) {
  return TryBcdToInt64(number, 0, TBcdRounding::HalfEven, result);
}
bool BcdToInteger(const TBcd& number, std::uint64_t& result) {
  return TryBcdToUInt64(number, 0, TBcdRounding::HalfEven, result);
}

template <class Integer>
Integer DoubleToInteger(double value) {
  const double whole = std::nearbyint(value);
  // Both bounds are powers of two and therefore exact; NaN fails as well.
  const double above = std::ldexp(1.0, std::numeric_limits<Integer>::digits);
  if (!(whole >= (std::is_signed_v<Integer> ? -above : 0.0) && whole < above)) ThrowNoCast();
  return static_cast<Integer>(whole);
}

// `Integer` is one of the two widest.
template <class Integer>
struct TIntegerCast {
  Integer operator()(std::monostate) const { return 0; }
  Integer operator()(bool value) const { return value ? 1 : 0; }
  Integer operator()(double value) const { return DoubleToInteger<Integer>(value); }
  Integer operator()(TDateTime value) const { return DoubleToInteger<Integer>(value.Days); }
  Integer operator()(TCurrency value) const { return (*this)(CurrencyToBcd(value)); }
  Integer operator()(const TBcd& value) const {
    Integer result = 0;
    if (!BcdToInteger(value, result)) ThrowNoCast();
    return result;
  }
  template <class T>
  Integer operator()(const T& value) const {
    if constexpr (IsInteger<T>) {
      if (!std::in_range<Integer>(value)) ThrowNoCast();
      return static_cast<Integer>(value);
    } else if constexpr (std::is_same_v<T, float>) {
      return DoubleToInteger<Integer>(value);
    } else if constexpr (IsText<T>) {
      return (*this)(TextToBcd(value));
    } else {
      ThrowNoCast();
    }
  }
};

template <class Float>
std::string FloatToText(Float value) {
  std::array<char, 32> text{};
  return {text.data(), std::to_chars(text.data(), text.data() + text.size(), value).ptr};
}

// The whole value, fraction included.
std::string TimeStampToText(const TSQLTimeStamp& value) {
  return SQLTimeStampToStr(value.Fractions ? "yyyy-mm-dd hh:nn:ss.zzzzzz" : "c", value);
}

std::string OffsetToText(const TSQLTimeStampOffset& value) {
  std::string offset = ZoneOffsetText(GetOffsetMinutes(value), false);
  return TimeStampToText(value) + ' ' + offset.insert(3, ":");
}

}  // namespace

TVarType TVariant::VarType() const {
  static_assert(kVarTypes.size() == std::variant_size_v<decltype(value_)>);
  return kVarTypes[value_.index()];
}

bool TVariant::ToBool() const {
  if (const bool* value = GetIf<bool>()) return *value;
  if (Is<std::string>() || Is<std::u16string>()) {
    const std::string text = ToText();
    if (SameTextAscii(text, "True")) return true;
    if (SameTextAscii(text, "False")) return false;
  }
  return ToDouble() != 0;
}

std::int32_t TVariant::ToInt32() const {
  const std::int64_t value = ToInt64();
  if (!std::in_range<std::int32_t>(value)) ThrowNoCast();
  return static_cast<std::int32_t>(value);
}

std::int64_t TVariant::ToInt64() const { return std::visit(TIntegerCast<std::int64_t>{}, value_); }

std::uint64_t TVariant::ToUInt64() const {
  return std::visit(TIntegerCast<std::uint64_t>{}, value_);
}

double TVariant::ToDouble() const {
  return std::visit(
      [](const auto& value) -> double {
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_same_v<T, std::monostate>) {
          return 0;
        } else if constexpr (std::is_arithmetic_v<T>) {
          return static_cast<double>(value);
        } else if constexpr (std::is_same_v<T, TCurrency>) {
          return CurrencyToDouble(value);
        } else if constexpr (std::is_same_v<T, TDateTime>) {
          return value.Days;
        } else if constexpr (std::is_same_v<T, TBcd>) {
          return BcdToDouble(value);
        } else if constexpr (IsText<T>) {
          return TextToDouble(AsUtf8(value));
        } else {
          ThrowNoCast();
        }
      },
      value_);
}

TBcd TVariant::ToBcd() const {
  return std::visit(
      [](const auto& value) -> TBcd {
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_same_v<T, std::monostate>) {
          return {};
        } else if constexpr (std::is_same_v<T, std::uint64_t>) {
          return UInt64ToBcd(value);
        } else if constexpr (std::is_integral_v<T>) {
          return Int64ToBcd(value);
        } else if constexpr (std::is_floating_point_v<T>) {
          TBcd number;
          if (!TryStrToBcd(FloatToText(value), number)) ThrowNoCast();
          return number;
        } else if constexpr (std::is_same_v<T, TCurrency>) {
          return CurrencyToBcd(value);
        } else if constexpr (std::is_same_v<T, TBcd>) {
          return value;
        } else if constexpr (IsText<T>) {
          return TextToBcd(value);
        } else {
          ThrowNoCast();
        }
      },
      value_);
}

TCurrency TVariant::ToCurrency() const {
  if (const TCurrency* value = GetIf<TCurrency>()) return *value;
  TCurrency result;
  if (!TryBcdToCurrency(ToBcd(), result)) ThrowNoCast();
  return result;
}

TDateTime TVariant::ToDateTime() const {
  if (const TSQLTimeStamp* value = GetIf<TSQLTimeStamp>()) return SQLTimeStampToDateTime(*value);
  if (const TSQLTimeStampOffset* value = GetIf<TSQLTimeStampOffset>())
    return SQLTimeStampToDateTime(*value);
  if (Is<std::string>() || Is<std::u16string>()) {
    TDateTime value;
    if (!TryStrToDateTime(ToText(), value)) ThrowNoCast();
    return value;
  }
  return {ToDouble()};
}

std::string TVariant::ToText() const {
  return std::visit(
      [](const auto& value) -> std::string {
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_same_v<T, std::monostate> || std::is_same_v<T, Null>) {
          return {};
        } else if constexpr (std::is_same_v<T, bool>) {
          return value ? "True" : "False";
        } else if constexpr (std::is_integral_v<T>) {
          return std::to_string(value);
        } else if constexpr (std::is_floating_point_v<T>) {
          return FloatToText(value);
        } else if constexpr (std::is_same_v<T, TCurrency>) {
          return CurrencyToStr(value);
        } else if constexpr (std::is_same_v<T, TBcd>) {
          return BcdToStr(value);
        } else if constexpr (std::is_same_v<T, TDateTime>) {
          return TimeStampToText(DateTimeToSQLTimeStamp(value));
        } else if constexpr (std::is_same_v<T, TSQLTimeStamp>) {
          return TimeStampToText(value);
        } else if constexpr (std::is_same_v<T, TSQLTimeStampOffset>) {
          return OffsetToText(value);
        } else if constexpr (IsText<T>) {
          return AsUtf8(value);
        } else {
          ThrowNoCast();
        }
      },
      value_);
}

std::u16string TVariant::ToWideText() const {
  if (const std::u16string* text = GetIf<std::u16string>()) return *text;
  return Utf8ToUtf16(ToText());
}

TBytes TVariant::ToBytes() const {
  if (const TBytes* bytes = GetIf<TBytes>()) return *bytes;
  const std::string text = ToText();
  return {text.begin(), text.end()};
}

bool TVariant::operator==(const TVariant& other) const {
  if (value_.index() != other.value_.index()) return false;
  return std::visit(
      [&other](const auto& value) {
        using T = std::decay_t<decltype(value)>;
        const T& second = std::get<T>(other.value_);
        if constexpr (std::is_same_v<T, TBcd>)
          return CompareBcd(value, second) == 0;
        else
          return value == second;
      },
      value_);
}

bool VarEquals(const TVariant& a, const TVariant& b) {
  const auto isText = [](const TVariant& value) {
    return value.Is<std::string>() || value.Is<std::u16string>();
  };
  const auto isFloating = [](const TVariant& value) {
    return value.Is<float>() || value.Is<double>();
  };
  if (isText(a) && isText(b)) return a.ToWideText() == b.ToWideText();
  const auto comparesAsIs = [&](const TVariant& value) {
    return value.IsEmptyOrNull() || value.Is<TBytes>() || value.Is<TVariant::Array>() ||
           value.Is<TVariant::Object>() || (isText(value) && value.ToText().empty());
  };
  if (a.VarType() == b.VarType() || comparesAsIs(a) || comparesAsIs(b)) return a == b;
  if (a.Is<TDateTime>() || b.Is<TDateTime>()) return a.ToDateTime() == b.ToDateTime();
  if (isFloating(a) || isFloating(b)) return a.ToDouble() == b.ToDouble();
  return CompareBcd(a.ToBcd(), b.ToBcd()) == 0;
}

}  // namespace vornask
