#include "dataaccess/QXTablesInfo.h"

#include <algorithm>

#include "dataaccess/Messages.h"
#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace vornask {

namespace {

template <class Items, class Matches>
int FirstIndex(const Items& items, Matches matches) {
  const auto found = std::find_if(items.begin(), items.end(), matches);
  return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

}  // namespace

TQXTableInfo& TQXTablesInfo::Add(std::string_view name, std::string_view alias) {
  return items_.emplace_back(TQXTableInfo{std::string(name), std::string(alias)});
}

TQXTableInfo& TQXTablesInfo::GetItem(int index) {
  if (index < 0 || index >= GetCount()) throw Exception(Format(daconsts::slistindexerror, index));
  return items_[static_cast<std::size_t>(index)];
}

int TQXTablesInfo::IndexOf(const TQXTableInfo* item) const {
  return FirstIndex(items_, [&](const TQXTableInfo& other) { return &other == item; });
}

int TQXTablesInfo::IndexOfName(std::string_view name) const {
  return FirstIndex(items_, [&](const TQXTableInfo& item) { return Same(item.TableName, name); });
}

int TQXTablesInfo::IndexOfAlias(std::string_view alias) const {
  return FirstIndex(items_, [&](const TQXTableInfo& item) { return Same(item.TableAlias, alias); });
}

TQXTableInfo* TQXTablesInfo::FindByName(std::string_view name) {
  const int index = IndexOfName(name);
  return index < 0 ? nullptr : &GetItem(index);
}

TQXTableInfo* TQXTablesInfo::FindByNameAndAlias(std::string_view name, std::string_view alias,
                                                bool exactAlias) {
  const int index = FirstIndex(items_, [&](const TQXTableInfo& item) {
    return Same(item.TableName, name) &&
           (Same(item.TableAlias, alias) || (!exactAlias && item.TableAlias.empty()));
  });
  return index < 0 ? nullptr : &GetItem(index);
}

bool TQXTablesInfo::Same(std::string_view a, std::string_view b) const {
  return caseSensitive_ ? a == b : SameTextAscii(a, b);
}

}  // namespace vornask
