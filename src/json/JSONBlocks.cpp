#include "json/JSONBlocks.h"

#include <algorithm>
#include <new>

namespace vornask {

void TJSONValue::operator delete(TJSONValue* value, std::destroying_delete_t) {
  const auto memory = value->memory_;
  value->~TJSONValue();
  if (memory == Own) ::operator delete(value);
  if (memory == WithDocument) TJSONBlocks::FreeWith(value);
}

void TJSONBlocks::LeaveTo(TJSONValue& first) {
  first.memory_ = TJSONValue::WithDocument;
  first_ = nullptr;
}

void* TJSONBlocks::Take(std::size_t size) {
  if (size > left_) {
    auto* const block = new (::operator new(nextSize_)) TBlock;
    (last_ ? last_->Next : first_) = block;
    last_ = block;
    next_ = reinterpret_cast<std::byte*>(block + 1);
    left_ = nextSize_ - sizeof(TBlock);
    nextSize_ = std::min(2 * nextSize_, kLargestSize);
  }
  left_ -= size;
  return std::exchange(next_, next_ + size);
}

void TJSONBlocks::Free(TBlock* first) {
  while (first) ::operator delete(std::exchange(first, first->Next));
}

}  // namespace vornask
