// Reads a large result by its keys: at first only the key fields of all rows, then whole rows, a
// block at a time, when somebody asks for one. So one can count the rows, move among them and look
// at the prefetched fields before the rest is there, and most of it never is. A row that was
// deleted after its keys were read disappears when its block is read.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "dataaccess/DASQLGenerator.h"
#include "foundation/Handler.h"

namespace vornask {

class TQXSmartFetch final : private TMemData {
 public:
  // Two record sets of one connection, with the same options and mapping rules. The first holds the
  // statement and its parameters and is never opened, the second reads.
  TQXSmartFetch(std::unique_ptr<TQXRecordSet> statement, std::unique_ptr<TQXRecordSet> reader);

  std::vector<std::string> PrefetchedFields;  // that are read with the keys
  std::int32_t BlockRows = 25;
  bool LiveBlock = true;  // keep only the last block that was read
  // A statement of the caller's that reads the keys, with the columns and parameters of the one
  // that is made for an empty answer.
  THandler<std::string()> KeyValuesSQLHook;
  // Around each block, whether or not it can be read.
  THandler<void()> BeforeKeyDataFetchHook, AfterKeyDataFetchHook;

  // ESmartFetchError when the result has no key fields, or is ordered by the numbers of columns,
  // which are others among the keys.
  using TMemData::Close;
  using TMemData::Open;

  using TMemData::FieldByName;
  using TMemData::GetFields;

  using TMemData::GetBOF;
  using TMemData::GetEOF;
  using TMemData::GetNextRecord;
  using TMemData::GetPriorRecord;
  using TMemData::GetRecordCount;
  using TMemData::GetRecordNo;
  using TMemData::SetRecordNo;
  using TMemData::SetToBegin;
  using TMemData::SetToEnd;

  // The current row with its key and prefetched fields. The others may be null for now.
  TRecord KeyRecord() { return CurrentRecord(); }
  // The whole current row, valid until the next one is read; nothing when it was deleted.
  std::optional<TRecord> ReadRecord();
  TVariant GetField(const TFieldDesc& field, TRecord record) const override {
    return reader_->GetField(field, record);
  }

 private:
  enum class TFetchedStatus : std::uint8_t { fsFetched, fsNotFetched, fsDeleted };

  void InternalOpen(bool isAgain) override;
  void CreateFieldDescs() override;
  void InitFields() override;

  std::byte& StatusByte(TRecord record) const { return record.Bytes()[statusOffset_]; }
  TFetchedStatus GetStatus(TRecord record) const {
    return static_cast<TFetchedStatus>(StatusByte(record));
  }
  void SetStatus(TRecord record, TFetchedStatus status) const {
    StatusByte(record) = static_cast<std::byte>(status);
  }

  struct TColumn {
    const TFieldDesc* Source;  // of the reader
    const TFieldDesc* Target;
  };
  using TColumns = std::vector<TColumn>;

  void ReadKeys();
  void ReadBlock(TItemHeader* item);
  void ReadRows(std::vector<TRecord> rows);
  void ReleaseBlock();
  TColumns OpenReader(const TGeneratedSQL& statement);
  void TakeRow(TRecord row, const TColumns& columns, TFetchedStatus status) const;
  bool HasSameKeys(TRecord row, const TColumns& columns) const;

  std::unique_ptr<TQXRecordSet> statement_, reader_;
  TQXRecordSet::TFieldList keyFields_;          // of the statement
  std::vector<const TFieldDesc*> laterFields_;  // that aren't read with the keys
  std::vector<TItemId> block_;                  // the rows that were read last
  std::uint32_t statusOffset_ = 0;              // in a record
};

}  // namespace vornask
