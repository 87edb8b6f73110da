// A record set whose rows come from the engine. It describes the columns from the engine's schema
// table and chooses for each of them, once, how its values are fetched.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "dataaccess/QXRecordSet.h"
#include "engine/AdoNetCommand.h"
#include "engine/AdoNetFetch.h"

namespace vornask {

class TAdoNetRecordSet : public TQXRecordSet {
 public:
  explicit TAdoNetRecordSet(
      std::unique_ptr<TAdoNetCommand> command = std::make_unique<TAdoNetCommand>());

  void SetToEnd() override;  // fetches all rows first
  bool Fetch() override;

 protected:
  void InternalPrepare() override;
  void InternalClose() override;
  void CreateFieldDescs() override;
  void InitFields() override;
  std::int32_t InternalFetch(TFetchBlock& block) override;
  void UpdateFieldDescs() override;
  bool AreFieldsKept() override;

 private:
  struct TColumn {
    TFetchValue Fetch;
    std::int32_t Index;  // in the engine's row
    const TFieldDesc* Field;
  };
  struct TSchema;  // the schema table at one of its rows

  // By what a result is told from that of the execution before.
  struct TResultColumn {
    std::u16string Name;
    std::uint16_t Type = 0;  // the engine's number
  };

  bool NoteResultColumns();
  void FetchColumn(IAdoNetDataReader& row, const TColumn& column, TRecord record);
  bool HasOtherType(std::int32_t column);
  TAdoNetCommand& Command() const { return static_cast<TAdoNetCommand&>(GetCommand()); }
  void DescribeColumns();
  void DescribeColumn(TQXFieldDesc& field, TSchema& schema);
  static TAdoNetType DescribeType(TQXFieldDesc& field, TSchema& schema);
  void SetFieldType(TQXFieldDesc& field) const;
  const TQXTableInfo* FindTableInfo(const std::string& schema, const std::string& table);

  std::vector<TColumn> columns_;
  std::vector<TResultColumn> resultColumns_;
  std::int32_t failedColumn_ = -1;  // whose value couldn't be read
};

}  // namespace vornask
