/*
 * Lends blocks in four fixed sizes and keeps returned ones for the next Rent, under one lock.
 */
#include "tls/buffers/VlMemoryPool.h"

#include <algorithm>

namespace vornask {

TVlMemoryPool& TVlMemoryPool::Global() {
  static auto& pool =
      *new TVlMemoryPool;  // threads that outlive the statics may still return blocks
  return pool;
}

TVlMemoryPiece TVlMemoryPool::Rent(std::size_t size) {
  // Rounds up to the next kept size: 5000 becomes 16384. A request for 70000 fits none, so it is
  // allocated exactly and freed by Return.
  const auto fitting = std::lower_bound(kSizes.begin(), kSizes.end(), size);
  if (fitting != kSizes.end()) {
    size = *fitting;
    const std::lock_guard guard(lock_);
    auto& kept = kept_[static_cast<std::size_t>(fitting - kSizes.begin())];
    if (!kept.empty()) {
      TVlMemoryPiece piece = std::move(kept.back());
      kept.pop_back();
      return piece;
    }
  }
  return {std::make_unique_for_overwrite<std::uint8_t[]>(size), size};
}

void TVlMemoryPool::Return(TVlMemoryPiece piece) {
  const auto same = std::find(kSizes.begin(), kSizes.end(), piece.Size);
  if (same == kSizes.end()) return;
  const std::lock_guard guard(lock_);
  auto& kept = kept_[static_cast<std::size_t>(same - kSizes.begin())];
  // Beyond 64 blocks of a size, the piece is freed on leaving.
  if (kept.size() < kKeptOfEachSize) kept.push_back(std::move(piece));
}

}  // namespace vornask
