// Turns an operation of an engine object into an entry that a host can call: a plain C function
// over handles, numbers and pointers.
//
// The operation's own signature says how its arguments and its result cross. A std::string comes
// in as UTF-16 units and their count, a shared_ptr as a handle; a text, bytes or an object go out
// as a new handle, and anything else through a pointer to its own type. Every call checks its
// handle, meets the faults that tests order, and turns exceptions into statuses, whose text stays
// with the handle that was called.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

#include "Content.h"
#include "DataReader.h"
#include "Faults.h"
#include "Registry.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {

// How an argument comes in: from kCount of the entry's parameters, starting at number I.
template <class T>
struct Incoming {
  static constexpr std::size_t kCount = 1;
  template <std::size_t I, class Raw>
  static T Read(const Raw& raw) {
    return std::get<I>(raw);
  }
};

template <class T>
struct Incoming<std::shared_ptr<T>> {
  static constexpr std::size_t kCount = 1;
  template <std::size_t I, class Raw>
  static std::shared_ptr<T> Read(const Raw& raw) {
    const Registry::Use<T> object(std::get<I>(raw));
    if (!object) throw BadHandle();
    return object.Share();
  }
};

template <>
struct Incoming<std::u16string_view> {
  static constexpr std::size_t kCount = 2;
  template <std::size_t I, class Raw>
  static std::u16string_view Read(const Raw& raw) {
    const char16_t* text = std::get<I>(raw);
    const std::int32_t length = std::get<I + 1>(raw);
    if (!text || length < 0) throw Exception("A text was passed without its characters.");
    return {text, static_cast<std::size_t>(length)};
  }
};

template <>
struct Incoming<std::string> {
  static constexpr std::size_t kCount = 2;
  template <std::size_t I, class Raw>
  static std::string Read(const Raw& raw) {
    return Utf16ToUtf8(Incoming<std::u16string_view>::Read<I>(raw));
  }
};

template <>
struct Incoming<std::span<const std::uint8_t>> {
  static constexpr std::size_t kCount = 2;
  template <std::size_t I, class Raw>
  static std::span<const std::uint8_t> Read(const Raw& raw) {
    const std::uint8_t* bytes = std::get<I>(raw);
    const std::int32_t length = std::get<I + 1>(raw);
    if (length < 0 || (!bytes && length > 0))
      throw Exception("Bytes were passed without their content.");
    return {bytes, static_cast<std::size_t>(length)};
  }
};

// How a result goes out. An empty text and empty bytes are the null handle.
template <class T>
void Return(T value, T* out) {
  *out = value;
}
inline void Return(bool value, std::int32_t* out) { *out = value; }
inline void Return(std::string_view text, Handle* out) {
  *out = nullptr;
  if (text.empty()) return;
  *out = Registry::Get().AddFilled<TextContent>([text](TextContent& content) {
    content.Set(text.size(), [text](char16_t* units) { return WriteUtf16(text, units); });
  });
}
inline void Return(std::span<const std::uint8_t> bytes, Handle* out) {
  *out = nullptr;
  if (bytes.empty()) return;
  *out = Registry::Get().AddFilled<BytesContent>([bytes](BytesContent& content) {
    content.Set(bytes.size(), [bytes](std::uint8_t* units) {
      return std::copy(bytes.begin(), bytes.end(), units);
    });
  });
}
template <class T>
void Return(std::shared_ptr<T> object, Handle* out) {
  *out = Registry::Get().Add(std::move(object));
}
template <class T>
void Return(Zoned<T> time, T* out, std::int32_t* zone) {
  *out = time.value;
  *zone = time.zone;
}

// An entry's name as a template argument.
template <std::size_t N>
struct EntryName {
  constexpr EntryName(const char (&name)[N]) { std::copy_n(name, N, text); }  // NOLINT
  char text[N];
};

// The status for the exception that is being handled, whose text goes to the handle.
Status AnswerFailure(Handle handle);

template <EntryName Name, auto Operation, class Signature>
struct EntryPoint;

template <EntryName Name, auto Operation, class... Raw>
struct EntryPoint<Name, Operation, Status(Handle, Raw...)> {
  static Status Call(Handle handle, Raw... raw) noexcept {
    if (FaultsOrdered() || !IsOnlyThread()) [[unlikely]]
      return CallWithCare(handle, raw...);
    try {
      return Invoke<Registry::Peek>(Operation, handle, Arguments(raw...));
    } catch (...) {
      return AnswerFailure(handle);
    }
  }

 private:
  using Arguments = std::tuple<Raw...>;

  // Apart, so that the usual call saves no registers for it.
  [[gnu::noinline]] static Status CallWithCare(Handle handle, Raw... raw) noexcept {
    try {
      FaultPoint(Name.text);
      return Invoke<Registry::Use>(Operation, handle, Arguments(raw...));
    } catch (...) {
      return AnswerFailure(handle);
    }
  }

  // The operation is an argument for its types only. As a constant it becomes part of the entry.
  template <template <class> class Access, class Object, class Result, class... Args>
  static Status Invoke(Result (Object::*)(Args...), Handle handle, const Arguments& raw) {
    return InvokeOn<Access<Object>, std::decay_t<Args>...>(handle, raw,
                                                           std::index_sequence_for<Args...>());
  }
  template <template <class> class Access, class Object, class Result, class... Args>
  static Status Invoke(Result (Object::*)(Args...) const, Handle handle, const Arguments& raw) {
    return InvokeOn<Access<Object>, std::decay_t<Args>...>(handle, raw,
                                                           std::index_sequence_for<Args...>());
  }
  // A release works on the handle itself.
  template <template <class> class>
  static Status Invoke(Status (*release)(Handle), Handle handle, const Arguments&) {
    return release(handle);
  }

  template <class Access, class... Args, std::size_t... I>
  [[gnu::always_inline]] static Status InvokeOn(Handle handle, const Arguments& raw,
                                                std::index_sequence<I...>) {
    const Access object(handle);
    if (!object) return kBadHandle;
    const auto call = [&]() -> decltype(auto) {
      return ((*object).*
              Operation)(Incoming<Args>::template Read<FirstParameter<Args...>(I)>(raw)...);
    };
    if constexpr (std::is_void_v<decltype(call())>)
      call();
    else
      ReturnTo<FirstParameter<Args...>(sizeof...(Args))>(
          call(), raw,
          std::make_index_sequence<sizeof...(Raw) - FirstParameter<Args...>(sizeof...(Args))>());
    return kSuccess;
  }

  // The number of the entry's first parameter that belongs to the operation's argument i; after the
  // last argument come the pointers for the result.
  template <class... Args>
  static constexpr std::size_t FirstParameter(std::size_t i) {
    constexpr std::size_t counts[] = {Incoming<Args>::kCount..., 0};
    std::size_t first = 0;
    for (std::size_t argument = 0; argument < i; ++argument) first += counts[argument];
    return first;
  }

  template <std::size_t First, class Result, std::size_t... I>
  static void ReturnTo(Result&& result, const Arguments& raw, std::index_sequence<I...>) {
    Return(std::forward<Result>(result), std::get<First + I>(raw)...);
  }
};

}  // namespace vornask::local_engine
