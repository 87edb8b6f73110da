// The order of a data set's records by the values of columns.
#include <algorithm>
#include <utility>

#include "memdata/MemData.h"

namespace vornask {
namespace {

// A merge sort that keeps the order of equal records. The library's may not be used: times that
// differ by less than a millisecond are equal, but the first and the last of a row of such may not
// be.
template <class Compare>
void MergeSort(std::vector<TItemHeader*>& items, Compare compare) {
  std::vector<TItemHeader*> merged(items.size());
  for (std::size_t width = 1; width < items.size(); width *= 2) {
    auto target = merged.begin();
    for (std::size_t start = 0; start < items.size(); start += 2 * width) {
      const std::size_t middle = std::min(start + width, items.size());
      const std::size_t end = std::min(middle + width, items.size());
      std::size_t left = start, right = middle;
      while (left < middle && right < end)
        *target++ = compare(items[right], items[left]) < 0 ? items[right++] : items[left++];
      while (left < middle) *target++ = items[left++];
      while (right < end) *target++ = items[right++];
    }
    std::swap(items, merged);
  }
}

}  // namespace

TCompareOptions TMemData::GetSortOptions(const TSortColumn& column) const {
  switch (column.SortType) {
    case stCaseInsensitive:
      return coCaseInsensitive;
    case stBinary:
      return coOrdinalCompare;
    default:
      return 0;
  }
}

void TMemData::SetIndexFieldNames(std::string_view text) {
  if (text == GetIndexFieldNames()) return;
  Store().IndexFieldNames = text;
  if (GetActive() || GetPrepared()) ParseIndexFieldNames();
  if (GetActive()) SortItems();
}

void TMemData::ParseIndexFieldNames() {
  Store().SortColumns.clear();
  if (GetIndexFieldNames().empty()) return;
  CheckIndexFieldNames();
  TSortColumn defaults;
  InitSortColumn(defaults);
  Store().SortColumns = ReadSortColumns(GetIndexFieldNames(), GetFields(), defaults);
}

void TMemData::SortItems() {
  TDataStore& store = Store();
  if (store.SortColumns.empty() && store.UnsortedOrder.empty()) return;
  while (Fetch()) {
  }
  const std::vector<TItemHeader*> items =
      store.SortColumns.empty() ? UnsortedItems() : SortedItems();
  store.FirstItem = store.LastItem = nullptr;
  for (TItemHeader* item : items) store.LinkItem(item, nullptr);
  NumberItems();
}

std::vector<TItemHeader*> TMemData::SortedItems() {
  std::vector<TItemHeader*> items;
  for (TItemHeader* item = Store().FirstItem; item; item = item->Next) items.push_back(item);
  std::vector<TItemId>& unsorted = Store().UnsortedOrder;
  if (unsorted.empty())
    for (TItemHeader* item : items) unsorted.push_back(Store().Blocks.IdOf(item));
  MergeSort(items, [this](TItemHeader* a, TItemHeader* b) { return CompareRecords(a, b); });
  return items;
}

// Records that came after the first sort follow the others.
std::vector<TItemHeader*> TMemData::UnsortedItems() {
  TDataStore& store = Store();
  // The numbers, which are made anew anyway, mark what has its place.
  for (TItemHeader* item = store.FirstItem; item; item = item->Next) item->RecNo = 0;
  std::vector<TItemHeader*> items;
  for (const TItemId& id : std::exchange(store.UnsortedOrder, {}))
    if (TItemHeader* item = store.Blocks.Find(id)) {
      item->RecNo = 1;
      items.push_back(item);
    }
  for (TItemHeader* item = store.FirstItem; item; item = item->Next)
    if (item->RecNo == 0) items.push_back(item);
  return items;
}

int TMemData::CompareRecords(TItemHeader* first, TItemHeader* second) const {
  for (const TSortColumn& column : Store().SortColumns) {
    const int order = CompareRecordField(*column.FieldDesc, Store().RecordOf(first),
                                         Store().RecordOf(second), GetSortOptions(column));
    if (order != 0) return column.DescendingOrder ? -order : order;
  }
  return 0;
}

void TMemData::MoveToSortedPosition(TItemHeader* item) {
  if (Store().SortColumns.empty()) return;
  TItemHeader* next = item->Next;
  while (next && CompareRecords(item, next) > 0) next = next->Next;
  if (next == item->Next) {
    next = item;
    while (next->Prev && CompareRecords(item, next->Prev) < 0) next = next->Prev;
    if (next == item) return;
  }
  const bool isVisible = item->IsVisible;
  if (isVisible) UncountItem(item);
  Store().UnlinkItem(item);
  Store().LinkItem(item, next);
  if (isVisible) CountItem(item);
}

}  // namespace vornask
