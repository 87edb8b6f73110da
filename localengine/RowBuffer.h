// Rows that wait to be read once, in their order. They lie packed, since a result may be large.
#pragma once

#include <cstddef>
#include <deque>
#include <memory>
#include <span>
#include <vector>

#include "Value.h"

namespace vornask::local_engine {

class RowBuffer {
 public:
  void Add(std::span<const Cell> row);  // all rows have the same number of cells

  // The next row, whose cells live until the next call; no cells after the last row.
  std::span<const Cell> Next();

 private:
  struct Block {  // of whole rows; it goes once they are read
    std::unique_ptr<char[]> bytes;
    std::size_t capacity;
    std::size_t size = 0;
  };

  std::deque<Block> blocks_;
  std::size_t position_ = 0;  // in the first block
  std::vector<Cell> row_;
};

}  // namespace vornask::local_engine
