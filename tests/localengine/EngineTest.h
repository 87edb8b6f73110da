// Uses the local engine as a host does: loads the library, starts the "runtime", resolves every
// entry by its names and calls it through its function pointer.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

using Handle = void*;
using Status = std::int32_t;

constexpr Status kBadHandle = -100;
constexpr Status kFailure = -1;

// The engine's entries as function pointers, and what the library exports.
struct Api {
#define ENTRY(group, name, result, parameters) result(*name) parameters = nullptr;
#include "engine/bridge/engine_entries.def"

  using LoadFunction = std::int32_t(const char* assembly, const char* type, const char* method,
                                    const char* delegateType, void* reserved, void** function);
  struct InitializeParameters {
    std::size_t size;
    const char *hostPath, *runtimeRoot;
  };

  std::string directory;  // of the engine, ending in "/"
  std::int32_t (*Initialize)(const char*, const InitializeParameters*, void**) = nullptr;
  std::int32_t (*GetDelegate)(void*, std::int32_t, void**) = nullptr;
  std::int32_t (*Close)(void*) = nullptr;
  LoadFunction* Load = nullptr;
  bool (*Faults)(const char*) = nullptr;
  std::int32_t (*LiveHandles)() = nullptr;

  std::string ConfigurationFile() const;
  std::string AssemblyFile() const;
  // The result of loading one entry by the names that a host builds.
  std::int32_t LoadEntry(std::string_view group, const std::string& name, void** function) const;
};

const Api& Engine();  // loaded and started once

std::string Narrow(std::u16string_view text);
std::u16string Wide(std::string_view text);

// Text and bytes of a handle, which is given back.
std::string Text(Handle handle);
std::string Content(Handle handle);

// A connection to a fresh database in memory. Handles that a test keeps are released at its end,
// and then none may be left.
class EngineTest : public ::testing::Test {
 protected:
  void SetUp() override;
  void TearDown() override;

  template <class Release>
  Handle Keep(Handle handle, Release release) {
    EXPECT_NE(handle, nullptr);
    kept_.emplace_back(handle, release);
    return handle;
  }

  Handle Connect(std::string_view connectionString);  // open, kept
  Handle Command(std::string_view sql, Handle connection = nullptr);
  // A parameter of that name and type, added to the command; its value is set by the caller.
  Handle Parameter(Handle command, std::string_view name, std::int32_t type = 16);

  // The reader of a statement that has to work.
  Handle Query(std::string_view sql, Handle connection = nullptr);
  // Runs a statement and gives the number of changed rows.
  std::int32_t Run(std::string_view sql, Handle connection = nullptr);
  // All rows of a reader as text: cells joined by "|", rows by a line end, NULL as "NULL".
  std::string Rows(Handle reader);

  // The text that the engine keeps for a failed call on this handle.
  static std::string Error(Handle handle) { return Text(Engine().GetLastError(handle)); }

  Handle factory_ = nullptr;
  Handle connection_ = nullptr;

 private:
  std::vector<std::pair<Handle, Status (*)(Handle)>> kept_;
};

// A text as an entry takes it: its units and their count.
#define TEXT(text) (text).data(), static_cast<std::int32_t>((text).size())
