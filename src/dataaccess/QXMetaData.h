// Answers questions about the schema of a database with small results in memory: which tables it
// has, which columns and keys these have. Every kind of question has its own columns and takes
// restrictions, such as TABLE_NAME=orders. The kinds "MetaDataKinds" and "Restrictions" tell what
// can be asked; a provider answers the others.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "foundation/ValueStringList.h"
#include "memdata/MemData.h"

namespace vornask {

struct TMetaDataColumn {
  std::string_view Name;
  TDataType DataType = dkString;
  std::uint16_t Length = 0;
};

struct TMetaDataKind {
  std::string_view Name;
  std::span<const std::string_view> Restrictions;
  std::span<const TMetaDataColumn> Columns = {};
};

// One of the kinds that databases have in common, with the columns and restrictions that users
// expect of it; null for another name. A provider answers those that it can, and may give a column
// another length or type.
const TMetaDataKind* FindStandardMetaDataKind(std::string_view name);

class TQXMetaData {
 public:
  virtual ~TQXMetaData() = default;

  // An open result, before its first row. Case doesn't count in the name of a kind; an empty one
  // means "MetaDataKinds". Exception "Unsupported metadata kind".
  virtual std::unique_ptr<TMemData> GetMetaData(std::string_view kind,
                                                const TStrValueStringList& restrictions = {}) const;

 protected:
  virtual std::vector<TMetaDataKind> GetKinds() const;  // in the order in which users see them

  static std::unique_ptr<TMemData> CreateResult(std::span<const TMetaDataColumn> columns);
  static void AppendRow(TMemData& result, std::span<const TVariant> values);
  // For a restriction such as "TABLE, View": which of the names it lists. An empty one means all.
  static std::vector<bool> ParseTypes(std::string_view text,
                                      std::span<const std::string_view> names);

 private:
  std::unique_ptr<TMemData> GetMetaDataKinds() const;
  std::unique_ptr<TMemData> GetRestrictions(std::string_view kind) const;
};

}  // namespace vornask
