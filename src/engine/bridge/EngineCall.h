// The one road into the engine. Call<&TAdoNetApi::SomeEntry>(object, arguments...) turns the
// arguments into what crosses the boundary, calls the entry, checks its status and turns what came
// back into the type that the caller asks for:
//   std::string name = Call<&TAdoNetApi::GetColumnName>(column);
// Only the .cpp files of the engine objects include this: each use costs compile time. Texts are
// UTF-8 on this side and UTF-16 on the other. Numbers must fit the entry's signature to the bit, or
// the call doesn't compile.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

#include "engine/bridge/AdoNetApi.h"
#include "engine/bridge/EngineHandle.h"
#include "foundation/Variant.h"

namespace vornask {

// The restriction texts of a schema query in one buffer: their number, then for each its length in
// UTF-16 units and the units. Numbers are signed 32-bit and nothing is aligned.
TBytes PackSchemaRestrictions(std::span<const std::string> restrictions);

namespace engine_call {

// The count as the engine takes it; EAdoNetError for one that doesn't fit.
std::int32_t Count(std::size_t size);

// Arguments: each has Values(), a tuple of what the entry takes in its place. They live until the
// entry has returned.
template <class T>
struct TValue {
  T value;
  std::tuple<T> Values() const { return {value}; }
};

// A zero follows the text, for an engine that looks for the end by itself.
class TText {
 public:
  explicit TText(std::string_view text);
  explicit TText(std::u16string_view text);
  TText(const TText&) = delete;
  std::tuple<const char16_t*, std::int32_t> Values() const {
    return {long_ ? long_.get() : short_, Count(size_)};
  }

 private:
  char16_t* Reserve(std::size_t units);      // and one for the zero
  static constexpr std::size_t kShort = 64;  // units, for which no memory is allocated

  char16_t short_[kShort + 1];  // NOLINT: not filled for nothing
  std::unique_ptr<char16_t[]> long_;
  std::size_t size_;
};

struct TByteArray {
  std::span<const std::uint8_t> bytes;
  std::tuple<const std::uint8_t*, std::int32_t> Values() const {
    return {bytes.empty() ? nullptr : bytes.data(), Count(bytes.size())};
  }
};

struct TRestrictions {
  TBytes packed;
  std::tuple<const std::uint8_t*> Values() const { return packed.data(); }
};

inline TText Argument(std::string_view text) { return TText(text); }
inline TText Argument(std::u16string_view text) { return TText(text); }
inline TByteArray Argument(std::span<const std::uint8_t> bytes) { return {bytes}; }
inline TRestrictions Argument(std::span<const std::string> restrictions) {
  return {PackSchemaRestrictions(restrictions)};
}
inline TValue<double> Argument(TDateTime value) { return {value.Days}; }
inline TValue<std::int32_t> Argument(bool value) { return {value ? -1 : 0}; }
template <class T>
requires std::is_arithmetic_v<T> TValue<T> Argument(T value) { return {value}; }
template <class T>
requires std::is_enum_v<T> TValue<std::int32_t> Argument(T value) {
  return {static_cast<std::int32_t>(value)};
}
template <class T>
requires requires(const T& object) { object.GetHandle(); }
TValue<TAdoNetApi::Handle> Argument(const T& object) { return {object.GetHandle()}; }

// The out parameters of an entry: those that point at something to write.
template <class T>
struct TOut {
  using Type = std::tuple<>;
};
template <class T>
requires(!std::is_const_v<T> && !std::is_void_v<T>) struct TOut<T*> {
  using Type = std::tuple<T>;
};

template <class Entry>
struct TSignature;
template <class... Parameters>
struct TSignature<TAdoNetApi::Status (*TAdoNetApi::*)(Parameters...)> {
  using In = std::tuple<Parameters...>;
  using Outs = decltype(std::tuple_cat(typename TOut<Parameters>::Type{}...));
};

[[noreturn]] void ThrowNoObject();

// What came back, as the caller wants it: a truth value, a text, bytes, a new object, or the plain
// values themselves. A table may be missing; nobody can go on without any other object.
template <class Result>
struct TReceive {
  template <class... Outs>
  static Result From(const TAdoNetApi&, Outs... outs) {
    return Result{outs...};
  }
};
template <>
struct TReceive<bool> {
  // The engine sets the low 16 bits and may leave the others as they were.
  static bool From(const TAdoNetApi&, std::int32_t value) { return (value & 0xFFFF) != 0; }
};
template <>
struct TReceive<std::string> {
  static std::string From(const TAdoNetApi& api, TAdoNetApi::Handle handle) {
    return EngineStringFromHandle(api, handle);
  }
};
template <>
struct TReceive<TBytes> {
  static TBytes From(const TAdoNetApi& api, TAdoNetApi::Handle handle) {
    return EngineBytesFromHandle(api, handle);
  }
};
template <class View, auto Read, auto Release>
struct TReceive<TEngineBuffer<View, Read, Release>> {
  static TEngineBuffer<View, Read, Release> From(const TAdoNetApi& api, TAdoNetApi::Handle handle) {
    return {api, handle};
  }
};
template <class T>
struct TReceive<std::shared_ptr<T>> {
  static std::shared_ptr<T> From(const TAdoNetApi& api, TAdoNetApi::Handle handle) {
    if (!handle) {
      if constexpr (requires { T::kMayBeMissing; }) return nullptr;
      ThrowNoObject();
    }
    typename T::THandle owned(api, handle);  // before anything can throw
    return std::make_shared<T>(std::move(owned));
  }
};

// The answer of a call. It becomes the type that it is assigned to or returned as, once.
template <class Outs>
class [[nodiscard]] TAnswer {
 public:
  TAnswer(const TAdoNetApi& api, const Outs& outs) : api_(api), outs_(outs) {}
  TAnswer(const TAnswer&) = delete;

  template <class Result>
  operator Result() && {  // NOLINT: the conversion is what it is for
    return std::apply([&](auto... outs) { return TReceive<Result>::From(api_, outs...); }, outs_);
  }

 private:
  const TAdoNetApi& api_;
  Outs outs_;
};
template <>
class TAnswer<std::tuple<>> {
 public:
  TAnswer(const TAdoNetApi&, std::tuple<>) {}
};

}  // namespace engine_call

template <auto Entry, auto Release, class... Arguments>
auto Call(const TEngineObject<Release>& object, const Arguments&... arguments) {
  using Signature = engine_call::TSignature<decltype(Entry)>;
  CheckEngineRuns();

  const TAdoNetApi& api = object.GetApi();
  const TAdoNetApi::Handle handle = object.GetHandle();
  typename Signature::Outs outs{};
  const auto enter = [&](const auto&... converted) {
    const auto all =
        std::tuple_cat(std::tuple(handle), converted.Values()...,
                       std::apply([](auto&... out) { return std::tuple(&out...); }, outs));
    static_assert(std::is_same_v<decltype(all), const typename Signature::In>,
                  "the arguments don't fit the entry's signature");
    return std::apply(api.*Entry, all);
  };
  CheckEngineStatus(api, enter(engine_call::Argument(arguments)...), handle);
  return engine_call::TAnswer<typename Signature::Outs>(api, outs);
}

}  // namespace vornask
