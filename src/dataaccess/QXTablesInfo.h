// What the text of a statement says about its result: the tables that a SELECT reads and the
// columns of its select list. TSQLInfo fills both lists from the text.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace vornask {

struct TQXTableInfo {
  std::string TableName;  // as TSQLInfo::NormalizeName writes it, with its schema
  std::string TableAlias;
};

// The tables in the order of the text. Field descriptors point to the items, which stay where they
// are until Clear.
class TQXTablesInfo {
 public:
  void SetCaseSensitive(bool value) { caseSensitive_ = value; }  // without regard to case at first

  TQXTableInfo& Add(std::string_view name, std::string_view alias = {});
  void Clear() { items_.clear(); }
  int GetCount() const { return static_cast<int>(items_.size()); }
  TQXTableInfo& GetItem(int index);  // Exception "List index (%d) out of bounds"
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  // The first match; -1 or null when there is none.
  int IndexOf(const TQXTableInfo* item) const;
  int IndexOfName(std::string_view name) const;
  int IndexOfAlias(std::string_view alias) const;
  TQXTableInfo* FindByName(std::string_view name);
  // Unless the alias must match exactly, a table without one answers to any.
  TQXTableInfo* FindByNameAndAlias(std::string_view name, std::string_view alias, bool exactAlias);

 private:
  bool Same(std::string_view a, std::string_view b) const;

  std::deque<TQXTableInfo> items_;
  bool caseSensitive_ = false;
};

struct TQXColumnInfo {
  std::string Name;
  std::string Table;             // the prefix before the name: a table or its alias
  std::int32_t TableIndex = -1;  // of that table in the list of tables, once it was looked up
  std::string Expr;              // the text of a computed column, which has no name
  std::string Alias;
  bool Used = false;  // a field took this column
};

using TQXColumnsInfo = std::vector<TQXColumnInfo>;

}  // namespace vornask
