// Makes Python rows of a result's records. How a column's values are read is chosen once, when the
// result is described.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "memdata/Record.h"
#include "python/PyRef.h"
#include "python/PythonTextCache.h"

namespace vornask {

class TQXFieldDesc;
class TQXRecordSet;

enum class TPythonCursorRowType : std::uint8_t { rtTuple, rtList, rtDict };

class TPythonRowBuilder {
 public:
  // Reads the columns of an open record set, the hidden ones left out.
  explicit TPythonRowBuilder(const TQXRecordSet& recordSet);

  std::size_t FieldCount() const { return columns_.size(); }
  const TQXFieldDesc& Field(std::size_t index) const { return *columns_[index].Field; }

  // An empty row. Making one may run the garbage collector, and that any Python code: what the
  // caller knows of the record set may be outdated afterwards.
  PyRef NewRow(TPythonCursorRowType rowType) const;
  // Fills it; runs no Python code.
  void FillRow(TPythonCursorRowType rowType, const PyRef& row, TRecord record) const;

 private:
  using TReadValue = PyObject* (*)(TRecord, const TFieldDesc&);

  struct TColumn {
    const TQXFieldDesc* Field = nullptr;
    // One of these two, unless a mapping rule changes the value.
    TReadValue Read = nullptr;
    std::unique_ptr<TPythonTextCache> Texts;  // for texts of a large result
    mutable PyRef Name;                       // a key, once there are dictionaries
  };

  PyObject* ReadValue(const TColumn& column, TRecord record) const;

  const TQXRecordSet& recordSet_;
  std::vector<TColumn> columns_;
};

}  // namespace vornask
