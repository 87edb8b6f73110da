#include "memdata/UpdateCache.h"

namespace vornask {

TCacheItem* TUpdateCache::Find(const TItemHeader* item) {
  const auto number = numbers_.find(item);
  return number == numbers_.end() ? nullptr : &items_.at(number->second);
}

TCacheItem* TUpdateCache::FindFrom(std::uint64_t number) {
  const auto found = items_.lower_bound(number);
  return found == items_.end() ? nullptr : &found->second;
}

TCacheItem& TUpdateCache::Add(TItemHeader* item, TItemStatus status) {
  const std::uint64_t number = ++lastNumber_;
  numbers_[item] = number;
  return items_.emplace(number, TCacheItem{number, item, status}).first->second;
}

void TUpdateCache::Delete(const TCacheItem& change) {
  numbers_.erase(change.Item);
  items_.erase(change.Number);
}

void TUpdateCache::Clear() {
  numbers_.clear();
  items_.clear();
}

TItemStatus TUpdateCache::StatusOf(const TItemHeader* item) {
  const TCacheItem* change = Find(item);
  return change ? change->Status : isUnmodified;
}

}  // namespace vornask
