// Faults that tests order, so that a host's error paths run without a broken network.
//
// Rules are "Point[@n]:action[=argument]", separated by ";". A point is an entry's name, or one of
// the start-up's "initialize", "delegate" and "resolve NAME"; with @n only its n-th call from now
// counts. Actions:
//   fail, fail=TEXT   the call fails, without or with an engine message
//   badhandle         the call answers that its handle is bad
//   sleep=MS          the call takes that much longer
//   len=N, null       GetStringPtr and GetBufferPtr answer this length, a null pointer
#pragma once

#include <atomic>
#include <cstdint>
#include <exception>
#include <optional>
#include <string>
#include <string_view>

namespace vornask::local_engine {

enum class FaultAction { Fail, BadHandle, Sleep, Length, NullPointer };

struct Fault {
  FaultAction action;
  std::string text;
  std::int32_t number = 0;
};

// Thrown, and answered as that status.
struct BadHandle : std::exception {};

// Replaces all rules; an empty text removes them. False, and no rule at all, for a malformed text.
bool SetFaults(std::string_view rules);

extern std::atomic<bool> faultsOrdered;
inline bool FaultsOrdered() { return faultsOrdered.load(std::memory_order_relaxed); }

// The fault that the next rule for this point orders for this call.
std::optional<Fault> TakeFault(std::string_view point);

// Sleeps or throws, where a rule says so.
void ApplyFault(std::string_view point);

inline void FaultPoint(std::string_view point) {
  if (FaultsOrdered()) [[unlikely]]
    ApplyFault(point);
}

}  // namespace vornask::local_engine
