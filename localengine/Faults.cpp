/*
 * Keeps the rules that SetFaults parses and hands their faults out at named points. FaultPoint
 * reaches them through ApplyFault, which sleeps or throws; the two pointer entries call TakeFault
 * themselves. One mutex guards the rules and their countdowns, while an atomic flag lets calls
 * skip the lock when there are none.
 */
#include "Faults.h"

#include <charconv>
#include <chrono>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/Exceptions.h"

namespace vornask::local_engine {
namespace {

struct Rule {
  std::string point;
  std::int32_t countdown = 0;  // calls until the one that it is for; 0: every call
  Fault fault;
};

struct ActionName {
  std::string_view name;
  FaultAction action;
  bool takesNumber;
};

constexpr ActionName kActions[] = {
    {"fail", FaultAction::Fail, false},        {"badhandle", FaultAction::BadHandle, false},
    {"sleep", FaultAction::Sleep, true},       {"len", FaultAction::Length, true},
    {"null", FaultAction::NullPointer, false},
};

std::mutex mutex;
std::vector<Rule>& Rules() {
  // Never freed, so a call that comes while static objects are being destroyed still finds the
  // list.
  static auto& rules = *new std::vector<Rule>;  // as long-lived as the entries
  return rules;
}

// The text before the separator; the separator goes too.
std::string_view TakeUntil(std::string_view& text, char separator) {
  // Without a separator the whole text is taken and nothing remains.
  const auto end = text.find(separator);
  const std::string_view front = text.substr(0, end);
  text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  return front;
}

// The number must fill the whole text: "12x", an empty text and an overflow all fail.
bool ReadNumber(std::string_view text, std::int32_t& number) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

// "GetStringPtr@2:len=3" splits into the point GetStringPtr, countdown 2, action len and argument
// 3. Only the first ':' and the first '=' after it separate, so a fail text may contain both.
std::optional<Rule> ParseRule(std::string_view text) {
  std::string_view place = TakeUntil(text, ':');
  const std::string_view action = TakeUntil(text, '=');
  Rule rule{std::string(TakeUntil(place, '@')), 0, {}};
  if (!place.empty() && (!ReadNumber(place, rule.countdown) || rule.countdown < 1)) return {};
  for (const ActionName& known : kActions) {
    if (known.name != action) continue;
    rule.fault = {known.action, std::string(text), 0};
    if (known.takesNumber && !ReadNumber(text, rule.fault.number)) return {};
    return rule;
  }
  return {};
}

}  // namespace

std::atomic<bool> faultsOrdered = false;

bool SetFaults(std::string_view rules) {
  const std::lock_guard lock(mutex);
  Rules().clear();
  bool wellFormed = true;
  while (!rules.empty() && wellFormed) {
    const std::string_view text = TakeUntil(rules, ';');
    // Skips the empty piece that a doubled or leading ";" leaves.
    if (text.empty()) continue;
    auto rule = ParseRule(text);
    wellFormed = rule.has_value();
    if (rule) Rules().push_back(std::move(*rule));
  }
  // One malformed rule also drops those parsed before it, so no half of an order takes effect.
  if (!wellFormed) Rules().clear();
  faultsOrdered = !Rules().empty();
  return wellFormed;
}

std::optional<Fault> TakeFault(std::string_view point) {
  if (!faultsOrdered) return {};
  const std::lock_guard lock(mutex);
  for (auto rule = Rules().begin(); rule != Rules().end(); ++rule) {
    if (rule->point != point) continue;
    if (rule->countdown == 0) return rule->fault;
    // With @2 the first call lowers the countdown to 1 and the search goes on to later rules for
    // this point; the second reaches 0 and takes the fault.
    if (--rule->countdown > 0) continue;
    Fault fault = std::move(rule->fault);
    Rules().erase(rule);  // its one call has come
    return fault;
  }
  return {};
}

void ApplyFault(std::string_view point) {
  const auto fault = TakeFault(point);
  if (!fault) return;
  switch (fault->action) {
    case FaultAction::Fail:
      throw Exception(fault->text);
    case FaultAction::BadHandle:
      throw BadHandle();
    case FaultAction::Sleep:
      // TakeFault has released the mutex by now, so other threads can meet their faults during the
      // sleep.
      std::this_thread::sleep_for(std::chrono::milliseconds(fault->number));
      return;
    case FaultAction::Length:
    case FaultAction::NullPointer:
      return;  // only the two entries that give pointers know these
  }
}

}  // namespace vornask::local_engine
