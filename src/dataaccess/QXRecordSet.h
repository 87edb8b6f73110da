// The rows that a command returns, held in memory. The record set owns its command, describes the
// result's columns, pulls rows from the provider a block at a time into records and walks over
// them. Life: construct, SetConnection, SetSQL, options; Prepare; ExecCommand for each set of
// parameters; Open, which runs the statement and fetches; GetNextRecord until GetEOF; Close. The
// final class closes itself in its own destructor.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "dataaccess/Options.h"
#include "dataaccess/QXCommand.h"
#include "dataaccess/QXFieldDesc.h"
#include "memdata/MemData.h"
#include "typemap/converters/MapRules.h"

namespace vornask {

class TQXRecordSet : public TMemData {
 public:
  explicit TQXRecordSet(std::unique_ptr<TQXCommand> command);
  ~TQXRecordSet() override;

  TQXCommand& GetCommand() const { return *command_; }
  TQXConnection* GetConnection() const { return command_->GetConnection(); }
  void SetConnection(TQXConnection* connection) { command_->SetConnection(connection); }
  void SetSQL(std::string_view text) { command_->SetSQL(text); }

  virtual void SetProp(TOption code, const TVariant& value);
  virtual TVariant GetProp(TOption code) const;

  // Runs the command for `iterations` sets of parameters, without fetching.
  virtual void ExecCommand(std::int32_t iterations = 1, std::int32_t offset = 0);
  bool CommandIsCursor() const { return command_->GetCommandType() == TCommandType::ctCursor; }

  void FetchAll();
  bool Fetch(bool fetchBack = false) override;
  void CancelOpening() { cancelOpening_ = true; }  // makes the next fetch fail

  TQXMapRules& GetMapRules() { return *mapRules_; }
  TQXFieldDesc& Field(int index) const { return static_cast<TQXFieldDesc&>(GetFields()[index]); }

 protected:
  // What the provider supplies: the description of the columns (TData::CreateFieldDescs) and rows.
  // Writes up to FetchRows() records through NewRecord() and sets the command's cursor state to
  // csFetched at the end of the result. Answers how many it wrote.
  virtual std::int32_t InternalFetch(TFetchBlock& block, bool fetchBack) = 0;

  std::int32_t FetchRows() const { return fetchRows_; }
  bool LongTextAsString() const { return longTextAsString_; }
  bool InlineLongValues() const { return inlineLongValues_; }

 private:
  std::unique_ptr<TQXCommand> command_;
  std::unique_ptr<TQXMapRules> mapRules_;
  std::int32_t fetchRows_ = 25;
  bool fetchAllOnExecute_ = false;
  bool longTextAsString_ = true;
  bool inlineLongValues_ = true;
  bool cancelOpening_ = false;
};

}  // namespace vornask
