// Rows that wait to be read once, in their order. They lie packed, since a result may be large.
#pragma once

#include <cstddef>
#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Value.h"

namespace vornask::local_engine {

class RowBuffer {
 public:
  void Add(std::span<const Cell> row);  // all rows have the same number of cells

  // The next row, whose cells live until the next call; no cells after the last row.
  std::span<const Cell> Next();

 private:
  std::string_view Take(std::size_t size);
  Cell TakeCell();

  std::deque<std::string> blocks_;  // each holds whole rows and goes once they are read
  std::size_t position_ = 0;        // in the first block
  std::vector<Cell> row_;
};

}  // namespace vornask::local_engine
