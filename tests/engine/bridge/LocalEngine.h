// The engine beside the test program: started, told to fail, and checked for handles left behind.
#pragma once

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <string>

#include "engine/bridge/AdoNetFactoryLoader.h"

namespace vornask {

inline constexpr const char* kAssembly = "Tarnel.Python.DynamicsEngine.dll";

template <class Function>
Function* EngineFunction(const char* name) {
  static void* const library =
      dlopen((GetModuleDirectory() + "Vornask/libhostfxr.so").c_str(), RTLD_NOW);
  return reinterpret_cast<Function*>(dlsym(library, name));
}

// "Entry[@n]:fail=text;...", as the engine's Faults.h explains; an empty text ends all faults.
inline void OrderFaults(const char* rules) {
  ASSERT_TRUE(EngineFunction<bool(const char*)>("local_engine_faults")(rules)) << rules;
}

inline std::int32_t LiveHandles() {
  return EngineFunction<std::int32_t()>("local_engine_live_handles")();
}

// Every test ends without faults and with every handle given back.
class LocalEngineTest : public testing::Test {
 protected:
  void TearDown() override {
    OrderFaults("");
    loader.ReleaseEngine();
    EXPECT_EQ(LiveHandles(), 0);
  }

  TAdoNetFactoryLoader loader{kAssembly, "Vornask"};
};

// What `action` throws, as "message", or "" for nothing.
template <class Error, class Action>
std::string Failure(Action&& action) {
  try {
    action();
  } catch (const Error& error) {
    return error.what();
  }
  return "";
}

}  // namespace vornask
