// Sorts records by columns. Each value is read once, into a key that compares fast: fetching and
// converting two values for each comparison takes most of the time of a sort.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "memdata/Data.h"
#include "memdata/Items.h"
#include "memdata/SortColumns.h"

namespace vornask {

class TItemSort {
 public:
  TItemSort(const TData& data, TStringHeap& heap, const std::vector<TSortColumn>& columns)
      : data_(data), heap_(heap), columns_(columns) {}

  // Below 0, 0 or above 0 as the first record comes before, equals or comes after the second.
  int Compare(TRecord first, TRecord second) const;
  int Compare(TItemHeader* first, TItemHeader* second) const {
    return Compare(RecordOf(first), RecordOf(second));
  }
  // Equal records keep their order. Times count in whole milliseconds here: with a tolerance, as
  // they compare otherwise, a row of times that are next to equal would have no order.
  void Sort(std::span<TItemHeader*> items) const { SortFrom(0, items); }

 private:
  using TItems = std::span<TItemHeader*>;

  TRecord RecordOf(TItemHeader* item) const { return {item->Record(), heap_}; }

  void SortFrom(std::size_t column, TItems items) const;    // by this column and those behind it
  void SortValues(std::size_t column, TItems items) const;  // none of which is null
  template <class TGetKey, class TIsLess = std::less<>>
  void SortByKey(std::size_t column, TItems items, TGetKey getKey, TIsLess isLess = {}) const;
  template <class TGetText>
  void SortByText(std::size_t column, TItems items, TGetText getText) const;
  void SortByVariant(std::size_t column, TItems items) const;

  const TData& data_;
  TStringHeap& heap_;
  const std::vector<TSortColumn>& columns_;
};

}  // namespace vornask
