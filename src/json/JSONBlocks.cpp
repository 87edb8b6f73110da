/*
 * Carves the memory of a document's values out of a chain of growing blocks. The chain is freed by
 * TJSONBlocks or, after LeaveTo, by deleting the first value made.
 */
#include "json/JSONBlocks.h"

#include <algorithm>
#include <new>

namespace vornask {

void TJSONValue::operator delete(TJSONValue* value, std::destroying_delete_t) {
  // Must be read before the destructor ends the object's life.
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
    // nextSize_ is 0 at first, so the first block holds just its value, right behind the header,
    // where FreeWith expects it.
    const std::size_t blockSize = std::max(nextSize_, sizeof(TBlock) + size);
    auto* const block = new (::operator new(blockSize)) TBlock;
    (last_ ? last_->Next : first_) = block;
    last_ = block;
    next_ = reinterpret_cast<std::byte*>(block + 1);
    left_ = blockSize - sizeof(TBlock);
    nextSize_ = std::min(2 * blockSize, kLargestSize);
  }
  left_ -= size;
  return std::exchange(next_, next_ + size);
}

void TJSONBlocks::Free(TBlock* first) {
  while (first) ::operator delete(std::exchange(first, first->Next));
}

}  // namespace vornask
