// The rows that a command returns, held in memory. The record set owns its command, describes the
// result's columns, pulls rows from the provider a block at a time into records and walks over
// them. Mapping rules can give a column another data type; its values are then converted when they
// are read or written.
//
// Life: construct, SetConnection, SetSQL, options; Prepare; ExecCommand for each set of parameters;
// Open, which runs the statement and fetches; GetNextRecord until GetEOF; Close. The final class
// closes itself in its own destructor. The connection must live longer than a record set that is
// sorted or opened again. Take the fields of a prepared record set anew after each Open: the type
// of a computed column may change with its values.
#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/FieldMapping.h"
#include "dataaccess/OptionFields.h"
#include "dataaccess/QXCommand.h"
#include "dataaccess/QXEncryptor.h"
#include "dataaccess/QXFieldDesc.h"
#include "dataaccess/QXTablesInfo.h"
#include "foundation/Handler.h"
#include "memdata/MemData.h"
#include "typemap/MapRules.h"

namespace vornask {

struct TFetchConverter;

class TQXRecordSet : public TMemData {
 public:
  using TFieldList = std::vector<TQXFieldDesc*>;

  // Command and rules are of the provider's classes.
  TQXRecordSet(std::unique_ptr<TQXCommand> command, std::unique_ptr<TQXMapRules> mapRules);
  ~TQXRecordSet() override;

  TQXCommand& GetCommand() const { return *command_; }
  TQXConnection* GetConnection() const { return command_->GetConnection(); }
  void SetConnection(TQXConnection* connection) { command_->SetConnection(connection); }
  void SetSQL(std::string_view text);  // ends the old statement, whose columns and rows go

  virtual void SetProp(TOption code, const TVariant& value);
  virtual TVariant GetProp(TOption code) const;

  void Prepare() override;
  void Unprepare() override;
  // Runs the command for `iterations` sets of parameters, without fetching.
  virtual void ExecCommand(std::int32_t iterations = 1, std::int32_t offset = 0);
  // Runs the command again. Clones stay, and so do the descriptions of the columns, unless the
  // result has others now, or rules or encryption changed. A failure closes all.
  void Reopen() override;
  void Close() override;  // by a hook while it is opened: that fails
  bool CommandIsCursor() const { return command_->GetCommandType() == TCommandType::ctCursor; }

  // The next block of rows; false when there are none left.
  bool Fetch() override;
  void FetchAll();
  bool IsFetched() const;                          // there is nothing more to fetch
  void CancelOpening() { cancelOpening_ = true; }  // makes the next fetch fail
  void GetPriorRecord() override;

  // Values as the mapping rules have them. What a rule can't convert throws EDataMappingError.
  TVariant GetField(const TFieldDesc& field, TRecord record) const override;
  void PutField(const TFieldDesc& field, TRecord record, const TVariant& value) override;

  // The record set's own rules; those of the connection come after them.
  TQXMapRules& GetMapRules() { return *mapRules_; }
  TQXFieldDesc& Field(int index) const { return static_cast<TQXFieldDesc&>(GetFields()[index]); }
  static std::string GetDataTypeName(const TQXFieldDesc& field);  // of the database type

  // For statements that change the rows: the table that they change (the one of option
  // prUpdatingTable, or the first), its key fields and the fields that can be written, or with
  // `forRefresh` read again.
  const TQXTableInfo* GetUpdatingTableInfo();
  TFieldList GetKeyFieldDescs();
  TFieldList GetDataFieldDescs(bool forRefresh = false);
  // Asked for the key fields of a table, separated by ";", when no field is marked as one.
  THandler<std::string(const TQXTableInfo& table)> KeyFieldNamesHook;
  // Protects the fields of other tables against writing, or no longer, as option
  // prReadOnlyOtherTables says.
  void ApplyReadOnlyOtherTables();
  // Which fields of a record were written, while option prTrackChangedFields is on.
  bool GetFieldChanged(const TFieldDesc& field, TRecord record) const {
    return GetMark(changedOffset_, field, record);
  }
  void SetFieldChanged(const TFieldDesc& field, TRecord record, bool value) const override;

  THandler<void(bool success)> AfterExecuteHook;
  THandler<bool()> FetchCancelHook;  // asked before each block; true ends the fetching
  THandler<void()> AfterFetchHook;

  // Decrypts the fields of option prEncryptedFields as they are fetched. Set it before Open.
  std::shared_ptr<TQXEncryptor> Encryptor;
  // Whether the value came encrypted, or was written since and will go so.
  bool GetEncryptedFlag(const TFieldDesc& field, TRecord record) const {
    return GetMark(encryptedOffset_, field, record);
  }
  // The value as the database has it: encrypted, where its field is.
  TVariant GetStoredValue(const TQXFieldDesc& field, TRecord record) const;

 protected:
  // What the provider supplies: the description of the columns (TData::CreateFieldDescs) and rows.
  // Fills the block from its first record on, answers how many records it filled, and sets the
  // command's cursor state to csFetched at the end of the result.
  virtual std::int32_t InternalFetch(TFetchBlock& block) = 0;
  // For a statement whose columns were described before it ran: describes them anew if the result
  // has others now, or if nobody can tell.
  virtual void UpdateFieldDescs() { InitFieldDescs(); }
  // Whether they would be described as they are, but for their names and types, which
  // UpdateFieldDescs compares.
  virtual bool AreFieldsKept();

  // For the provider's description of a column: how it must be fetched for the mapping rule that
  // applies to it; null without one.
  const TFetchConverter* GetMapFetchConverter(std::string_view fieldName, std::uint16_t dbType,
                                              std::int32_t dbLength, std::int32_t dbScale) const;
  TQXTablesInfo& GetTablesInfo() { return tablesInfo_; }
  bool LongTextAsString() const { return longTextAsString_; }
  bool InlineLongValues() const { return inlineLongValues_; }

  std::unique_ptr<TFieldDesc> CreateFieldDesc() const override;
  void InternalPrepare() override { command_->Prepare(); }
  void InternalUnprepare() override { command_->Unprepare(); }
  void InternalOpen(bool isAgain) override;
  void InternalInitFieldDescs() override;
  void InitFields() override;
  bool NeedConvertEOL() const override { return convertEOL_; }
  bool KeepsOneBlock() const override { return uniDirectional_; }
  void CheckIndexFieldNames() const override;
  void InitSortColumn(TSortColumn& column) const override;

 private:
  static const TOptionField<TQXRecordSet> kOptions[];

  void Execute(bool isAgain);
  bool FetchBlock();
  bool IsFetchCanceled();

  TFieldMapping Mapping() const;

  std::vector<std::string> SplitNames(std::string_view names) const;

  bool IsEncryptedFieldName(std::string_view name) const;
  TFieldList FindEncryptedFields() const;

  // Marks of a record's fields: a byte for each behind the values, from `offset` on; 0 without
  // them.
  static bool GetMark(std::uint32_t offset, const TFieldDesc& field, TRecord record) {
    return offset != 0 && record.Bytes()[offset + MarkIndex(field)] != std::byte{0};
  }
  static void SetMark(std::uint32_t offset, const TFieldDesc& field, TRecord record, bool value) {
    if (offset != 0) record.Bytes()[offset + MarkIndex(field)] = std::byte{value};
  }
  static std::uint32_t MarkIndex(const TFieldDesc& field) {
    return static_cast<std::uint32_t>(field.FieldNo) - 1;
  }

  std::unique_ptr<TQXCommand> command_;
  std::unique_ptr<TQXMapRules> mapRules_;
  TQXTablesInfo tablesInfo_;
  TFieldList encryptedFields_;
  std::uint32_t changedOffset_ = 0, encryptedOffset_ = 0;

  // Options
  std::int32_t fetchRows_ = 25;
  std::int32_t fieldOrigins_ = 0;
  std::string keyFieldNames_;
  std::string updatingTable_;
  std::string encryptedFieldNames_;
  bool uniDirectional_ = false;
  bool fetchAllOnExecute_ = false;
  bool lockFetchAll_ = false;
  bool longTextAsString_ = true;
  bool inlineLongValues_ = true;
  bool resolveFieldTables_ = false;
  bool alwaysReportColumnsInfo_ = false;
  bool refreshAllTables_ = false;
  bool refreshAllKeys_ = false;
  bool readOnlyOtherTables_ = false;
  bool trackChangedFields_ = false;

  bool convertEOL_ = false;  // as the connection has it
  bool cancelOpening_ = false;
  // Rows that were read when a fetch failed are lost, so that reading on would skip them: it fails
  // again, until the command is executed anew.
  std::exception_ptr fetchFailure_;
};

}  // namespace vornask
