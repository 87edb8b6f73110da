/*
 * Keeps two generations of ticket keys, each with a random name and password. GetTicketKeys makes
 * a new one when the current is missing, over a day old or from the future, and the old one moves
 * to previous_. GetTicketKeyByName searches both, under the same lock.
 */
#include "tls/handshake/TicketKeys.h"

#include <algorithm>
#include <utility>

namespace vornask {

namespace {

constexpr std::size_t kPasswordSize = 16;

TTicketKey MakeKey() {
  TTicketKey key{TBytes(TTicketKey::kNameSize), TSecretBytes(kPasswordSize)};
  TVlRandom::Random(key.Name);
  TVlRandom::Random(key.Password);
  return key;
}

}  // namespace

TTicketKeys& TTicketKeys::Shared() {
  // Never destroyed, so threads that outlive static destruction can still use it.
  static TTicketKeys& keys = *new TTicketKeys;
  return keys;
}

TTicketKey TTicketKeys::GetTicketKeys(std::chrono::sys_seconds now) {
  const std::lock_guard guard(lock_);
  // A clock that was set back changes the key too: its age is unknown then.
  const bool isFresh = now >= generated_ && now - generated_ <= std::chrono::days(1);
  if (current_.Name.empty() || !isFresh) {
    previous_ = std::exchange(current_, MakeKey());
    generated_ = now;
  }
  return current_;
}

std::optional<TTicketKey> TTicketKeys::GetTicketKeyByName(TByteView name) const {
  const std::lock_guard guard(lock_);
  for (const TTicketKey* key : {&current_, &previous_}) {
    if (!key->Name.empty() && std::ranges::equal(key->Name, name)) return *key;
  }
  return {};
}

}  // namespace vornask
