// The module's place on the disk, the main thread, and two small calculations.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <thread>

namespace vornask {

// The shared library that holds this code, links resolved: its directory with a "/" at the end, and
// its file name. Both are looked up once and stay empty when the system doesn't tell.
const std::string& GetModuleDirectory();
const std::string& GetModuleName();

bool IsMainThread();
inline bool IsCurrentThread(std::thread::id id) { return id == std::this_thread::get_id(); }

// Runs `method` in the main thread and returns when it has run. That takes a host with an event
// loop, which says how; without one the method runs in the calling thread.
using TMainThreadExecutor = std::function<void(const std::function<void()>& method)>;
void SetMainThreadExecutor(TMainThreadExecutor executor);
void SynchronizeMethod(const std::function<void()>& method);

// A large divisor of `number` up to `limit`, made of the factors 7, 5, 3 and 2 in this order: 15
// for 60 and 16.
int GreedyDivisor(int number, int limit);

// The published 32-bit hash lookup3 (hashlittle), started from four times the length.
std::uint32_t Lookup3Hash(std::span<const std::uint8_t> bytes, std::uint32_t seed);
// Its two steps over the three words of the state.
void Lookup3HashMix(std::uint32_t& a, std::uint32_t& b, std::uint32_t& c);
void Lookup3HashFinal(std::uint32_t& a, std::uint32_t& b, std::uint32_t& c);

}  // namespace vornask
