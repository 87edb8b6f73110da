// Blocks of memory that are used again, so that steady traffic allocates none. For all threads.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace vornask {

struct TVlMemoryPiece {
  std::unique_ptr<std::uint8_t[]> Block;
  std::size_t Size = 0;
};

class TVlMemoryPool {
 public:
  static TVlMemoryPool& Global();

  // At least so many bytes, with whatever they held.
  TVlMemoryPiece Rent(std::size_t size);
  void Return(TVlMemoryPiece piece);

 private:
  static constexpr std::array<std::size_t, 4> kSizes = {4096, 16384, 32768, 65536};
  static constexpr std::size_t kKeptOfEachSize = 64;

  std::mutex lock_;
  std::array<std::vector<TVlMemoryPiece>, kSizes.size()> kept_;
};

}  // namespace vornask
