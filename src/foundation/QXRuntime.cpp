#include "foundation/QXRuntime.h"

#include <dlfcn.h>
#include <unistd.h>

#include <array>
#include <bit>
#include <cstring>
#include <filesystem>
#include <mutex>
#include <utility>

namespace vornask {
namespace {

std::filesystem::path FindModule() {
  static const char kWithinThisModule = 0;
  Dl_info info{};
  if (::dladdr(&kWithinThisModule, &info) == 0 || !info.dli_fname) return {};
  // Resolved whole: the text of a relative link alone would lead from the current directory.
  std::error_code error;
  return std::filesystem::canonical(info.dli_fname, error);
}

const std::filesystem::path& ModulePath() {
  static const std::filesystem::path path = FindModule();
  return path;
}

struct TMainThread {
  std::mutex Lock;
  TMainThreadExecutor Executor;
};
TMainThread& MainThread() {
  static auto& mainThread = *new TMainThread;  // outlives every thread
  return mainThread;
}

// The three state words of lookup3.
struct THashState {
  std::uint32_t a, b, c;

  void Add(std::span<const std::uint8_t> bytes) {
    static_assert(std::endian::native == std::endian::little);
    std::array<std::uint32_t, 3> words{};
    std::memcpy(words.data(), bytes.data(), bytes.size());
    a += words[0];
    b += words[1];
    c += words[2];
  }
};

}  // namespace

const std::string& GetModuleDirectory() {
  static const std::string directory =
      ModulePath().empty() ? "" : (ModulePath().parent_path() / "").string();
  return directory;
}

const std::string& GetModuleName() {
  static const std::string name = ModulePath().filename().string();
  return name;
}

bool IsMainThread() { return ::gettid() == ::getpid(); }

void SetMainThreadExecutor(TMainThreadExecutor executor) {
  const std::lock_guard guard(MainThread().Lock);
  MainThread().Executor = std::move(executor);
}

void SynchronizeMethod(const std::function<void()>& method) {
  TMainThreadExecutor executor;
  if (!IsMainThread()) {
    const std::lock_guard guard(MainThread().Lock);
    executor = MainThread().Executor;
  }
  if (executor)
    executor(method);
  else
    method();
}

int GreedyDivisor(int number, int limit) {
  int divisor = 1;
  for (const int prime : {7, 5, 3, 2})
    for (; number > 1 && number % prime == 0 && divisor <= limit / prime; number /= prime)
      divisor *= prime;
  return divisor;
}

void Lookup3HashMix(std::uint32_t& a, std::uint32_t& b, std::uint32_t& c) {
  a = (a - c) ^ std::rotl(c, 4), c += b;
  b = (b - a) ^ std::rotl(a, 6), a += c;
  c = (c - b) ^ std::rotl(b, 8), b += a;
  a = (a - c) ^ std::rotl(c, 16), c += b;
  b = (b - a) ^ std::rotl(a, 19), a += c;
  c = (c - b) ^ std::rotl(b, 4), b += a;
}

void Lookup3HashFinal(std::uint32_t& a, std::uint32_t& b, std::uint32_t& c) {
  c = (c ^ b) - std::rotl(b, 14);
  a = (a ^ c) - std::rotl(c, 11);
  b = (b ^ a) - std::rotl(a, 25);
  c = (c ^ b) - std::rotl(b, 16);
  a = (a ^ c) - std::rotl(c, 4);
  b = (b ^ a) - std::rotl(a, 14);
  c = (c ^ b) - std::rotl(b, 24);
}

std::uint32_t Lookup3Hash(std::span<const std::uint8_t> bytes, std::uint32_t seed) {
  const std::uint32_t start = 0xDEADBEEF + 4 * static_cast<std::uint32_t>(bytes.size()) + seed;
  THashState state{start, start, start};
  if (bytes.empty()) return state.c;
  for (; bytes.size() > 12; bytes = bytes.subspan(12)) {
    state.Add(bytes.first(12));
    Lookup3HashMix(state.a, state.b, state.c);
  }
  state.Add(bytes);
  Lookup3HashFinal(state.a, state.b, state.c);
  return state.c;
}

}  // namespace vornask
