// A SQL command of the engine. It owns an engine command from the first preparation or execution
// on, binds the parameters before each execution, and keeps the reader of a result until its rows
// are fetched or the command is closed. Whatever fails, the command can be executed again.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/QXCommand.h"
#include "engine/bridge/AdoNetDataReader.h"
#include "engine/bridge/IAdoNetConnection.h"

namespace vornask {

class TAdoNetConnection;

class TAdoNetCommand : public TQXCommand {
 public:
  void SetSQL(std::string_view text) override;

  void Prepare() override;
  void Unprepare() override;
  bool GetPrepared() const override { return cursorState_ > TCursorState::csParsed; }
  // Does nothing while the rows of the last execution are still to be read: whoever opens a result
  // executes once more.
  void Execute() override;
  void ExecuteBatch(std::int32_t iterations, std::int32_t offset) override;  // isn't supported
  bool IsDMLStatement() override { return false; }                           // so nobody asks
  void Close() override;  // drops unread rows; the command stays prepared

  TCursorState GetCursorState() const override { return cursorState_; }
  void SetCursorState(TCursorState state) override { cursorState_ = state; }

  void SetProp(TOption code, const TVariant& value) override;
  TVariant GetProp(TOption code) const override;

  // Makes the engine describe the result of the prepared statement without running it.
  void OpenSchemaReader();
  // Null without a result.
  TAdoNetDataReader* GetDataReader() { return dataReader_ ? &*dataReader_ : nullptr; }
  void FreeDataReader();

  // In which data type a column of this type is fetched, unless a mapping rule decides.
  TDataType GetFieldDataType(std::uint16_t dbType, std::int32_t length,
                             bool longTextAsString) const;

 protected:
  std::string ParseSQL(std::string_view text) override;
  std::unique_ptr<TParamDesc> CreateParamDesc() const override;  // a TAdoNetParamDesc
  std::unique_ptr<TSQLInfo> CreateSQLInfo() const override;

 private:
  // A parameter that the engine command has, and as what it was bound.
  struct TBoundParam {
    std::shared_ptr<IAdoNetParameter> EngineParam;
    std::string Name;
    TParamDirection Direction;
    TDataType DataType, SubDataType;

    bool Fits(const TParamDesc& param) const;
  };

  void InitEngineCommand();
  void BindParams();
  void MakeEngineParams();
  void ReadOutParams();
  void Run();
  void ReportExecution(bool success) const;
  void NoteRows();

  std::shared_ptr<IAdoNetCommand> engineCommand_;
  std::vector<TBoundParam> boundParams_;  // stay for the next execution with the same types
  std::optional<TAdoNetDataReader> dataReader_;
  std::int32_t commandTimeout_ = 60;
  std::int32_t rowsAffected_ = 0;
  TCursorState cursorState_ = TCursorState::csInactive;
};

}  // namespace vornask
