// A data set for tests: its columns are given, and there is no driver.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "memdata/MemData.h"

namespace vornask {

struct TColumn {
  std::string name;
  TDataType type;
  std::uint16_t length = 0;
  std::uint16_t scale = 0;
};

class TTable : public TMemData {
 public:
  explicit TTable(std::vector<TColumn> columns) : columns_(std::move(columns)) { InitFieldDescs(); }
  TFieldDesc& Field(int index) const { return GetFields()[index]; }
  TRecord AddRecord() {
    AppendRecord(NewRecord());
    return CurrentRecord();
  }

 protected:
  void CreateFieldDescs() override {
    for (const TColumn& column : columns_) {
      auto field = CreateFieldDesc();
      field->Name = column.name;
      field->DataType = column.type;
      field->Length = column.length;
      field->Scale = column.scale;
      GetFields().Add(std::move(field));
    }
  }

 private:
  std::vector<TColumn> columns_;
};

}  // namespace vornask
