// Writes down the calls that reach the engine, so that a test can compare a conversation with what
// the engine expects. A line for each call shows its numbers and texts: "SetCommandTimeout 60",
// "SetParameterName 'p1'". Handles and answers aren't shown, nor how texts are read.
#pragma once

#include <cstddef>
#include <string>
#include <type_traits>
#include <utility>

#include "engine/bridge/AdoNetApi.h"
#include "foundation/Text.h"

namespace vornask {

class EngineRecorder {
 public:
  // Stands between the table and the entries until it is destroyed.
  explicit EngineRecorder(const TAdoNetApi& api) : api_(const_cast<TAdoNetApi&>(api)) {
    lines.clear();
#define ENTRY(group, name, result, parameters) Interpose<&TAdoNetApi::name>(#name);
#include "engine/bridge/engine_entries.def"
  }
  ~EngineRecorder() {
#define ENTRY(group, name, result, parameters) api_.name = original<&TAdoNetApi::name>;
#include "engine/bridge/engine_entries.def"
  }
  EngineRecorder(const EngineRecorder&) = delete;

  // The calls since the last question.
  static std::string Take() { return std::exchange(lines, {}); }

 private:
  template <auto Entry>
  static inline std::remove_reference_t<decltype(std::declval<TAdoNetApi&>().*Entry)> original{};
  template <auto Entry>
  static inline const char* entryName = nullptr;
  static inline std::string lines;

  template <auto Entry>
  void Interpose(const char* name) {
    entryName<Entry> = name;
    original<Entry> = api_.*Entry;
    Record<Entry>(api_.*Entry);
  }
  template <auto Entry, class... Parameters>
  static void Record(TAdoNetApi::Status (*&entry)(TAdoNetApi::Handle, Parameters...)) {
    entry = [](TAdoNetApi::Handle handle, Parameters... parameters) {
      lines += entryName<Entry>;
      Append(parameters...);
      lines += '\n';
      return original<Entry>(handle, parameters...);
    };
  }
  template <auto Entry, class Other>
  static void Record(Other&) {}  // reads and releases texts

  static void Append() {}
  template <class... Rest>
  static void Append(const char16_t* text, std::int32_t count, Rest... rest) {
    lines += text ? " '" + Utf16ToUtf8({text, static_cast<std::size_t>(count)}) + "'" : " null";
    Append(rest...);
  }
  template <class First, class... Rest>
  static void Append(First first, Rest... rest) {
    if constexpr (std::is_arithmetic_v<First>) lines += " " + std::to_string(first);
    Append(rest...);
  }

  TAdoNetApi& api_;
};

}  // namespace vornask
