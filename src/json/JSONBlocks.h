// Memory for the values of a document that is being read. They lie side by side in a few blocks,
// which saves most of the time that so many small pieces would take.
#pragma once

#include <cstddef>
#include <memory>
#include <utility>

#include "json/JSONValue.h"

namespace vornask {

class TJSONBlocks {
 public:
  TJSONBlocks() = default;
  ~TJSONBlocks() { Free(first_); }
  TJSONBlocks(const TJSONBlocks&) = delete;
  TJSONBlocks& operator=(const TJSONBlocks&) = delete;

  // The value must go before the blocks do.
  template <class T, class... Arguments>
  std::unique_ptr<T> Make(Arguments&&... arguments) {
    static_assert(alignof(T) <= alignof(TBlock));
    auto* const value = new (Take(sizeof(T))) T(std::forward<Arguments>(arguments)...);
    value->memory_ = TJSONValue::OfDocument;
    return std::unique_ptr<T>(value);
  }
  // From now on the blocks go with this value, which must be the first that was made.
  void LeaveTo(TJSONValue& first);
  static void FreeWith(void* first) { Free(static_cast<TBlock*>(first) - 1); }

 private:
  struct TBlock {  // the values lie behind it
    TBlock* Next = nullptr;
  };
  static constexpr std::size_t kLargestSize = 1 << 15;

  static void Free(TBlock* first);
  void* Take(std::size_t size);

  TBlock *first_ = nullptr, *last_ = nullptr;
  std::byte* next_ = nullptr;  // in the last one
  // The first block has room for one value only: many a small document is kept.
  std::size_t left_ = 0, nextSize_ = 0;
};

}  // namespace vornask
