/*
 * Runs a SQL text on an engine command and keeps the reader while a query's rows are left to
 * fetch. SetSQL drops what belonged to the old text; ParseSQL gives a first guess of the command
 * type and fills the parameter list. Execute makes the engine command if there is none yet, then
 * Run binds the parameters, executes, collects output values and lets NoteRows correct the guess
 * by the fields of the result. cursorState_ steers repeated calls: above csPrepared, Execute does
 * nothing until Close lowers it.
 */
#include "engine/AdoNetCommand.h"

#include <utility>

#include "engine/AdoNetColumnTypes.h"
#include "engine/AdoNetConnection.h"
#include "engine/AdoNetParamDesc.h"
#include "engine/AdoNetSQLInfo.h"
#include "engine/AdoNetStatement.h"
#include "engine/Messages.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

TCommandType CommandTypeOf(TParsedSQLType type) {
  if (type == TParsedSQLType::qtSelect) return TCommandType::ctCursor;
  return type == TParsedSQLType::qtUnknown ? TCommandType::ctUnknown : TCommandType::ctStatement;
}

// CreateParamDesc made all parameters.
template <auto Write>
void Bind(const TParamDesc& param, IAdoNetParameter& engineParam) {
  try {
    (static_cast<const TAdoNetParamDesc&>(param).*Write)(engineParam);
  } catch (Exception& error) {
    error.AddPlace("Parameter: " + param.GetName());
    throw;
  }
}

}  // namespace

// ---- The statement

void TAdoNetCommand::SetSQL(std::string_view text) {
  Unprepare();
  commandType_ = TCommandType::ctUnknown;
  TQXCommand::SetSQL(text);
}

std::string TAdoNetCommand::ParseSQL(std::string_view text) {
  TAdoNetStatement statement = ParseStatement(text, GetSQLInfo(), paramCheck_);
  parsedSQLType_ = statement.Kind;
  commandType_ = CommandTypeOf(statement.Kind);
  if (paramCheck_) {
    // Descriptions made for the previous text go, along with their values; without paramCheck_ the
    // list stays as it is.
    GetParams().Clear();
    for (const std::string& name : statement.ParamNames) AddParam().SetName(name);
  }
  return std::move(statement.SQL);
}

std::unique_ptr<TParamDesc> TAdoNetCommand::CreateParamDesc() const {
  return std::make_unique<TAdoNetParamDesc>();
}

std::unique_ptr<TSQLInfo> TAdoNetCommand::CreateSQLInfo() const {
  return std::make_unique<TAdoNetSQLInfo>();
}

// ---- The engine command

void TAdoNetCommand::InitEngineCommand() {
  // Only connections of this provider make commands of this class.
  const auto* connection = static_cast<const TAdoNetConnection*>(GetConnection());
  if (!connection) throw Exception(adonetconsts::sConnectionNotDefined);
  if (Trim(GetSQL()).empty()) throw Exception(adonetconsts::sNoSQLStatement);
  auto command = connection->GetEngineConnection().CreateConnectionCommand();
  command->SetCommandTimeout(commandTimeout_);
  command->SetCommandType(TAdoNetCommandType::anctText);
  command->SetCommandText(GetSQL());
  engineCommand_ = std::move(command);
}

void TAdoNetCommand::Prepare() {
  if (GetPrepared()) return;
  InitEngineCommand();
  try {
    engineCommand_->PrepareCommand();
  } catch (...) {
    Unprepare();
    throw;
  }
  TQXCommand::Prepare();
}

void TAdoNetCommand::Unprepare() {
  // Dropped in the reverse of the order in which they are made: both the reader and the parameters
  // come from the engine command.
  dataReader_.reset();
  boundParams_.clear();
  engineCommand_.reset();
  TQXCommand::Unprepare();
}

void TAdoNetCommand::FreeDataReader() {
  if (!dataReader_) return;
  // Closed explicitly so that its error reaches the caller; either way dataReader_ ends up empty.
  try {
    dataReader_->Close();
  } catch (...) {
    dataReader_.reset();
    throw;
  }
  dataReader_.reset();
}

void TAdoNetCommand::Close() {
  // Lowered before the reader is closed, so that Execute runs again even if closing throws. A
  // command that was never prepared keeps its lower state.
  if (cursorState_ > TCursorState::csPrepared) cursorState_ = TCursorState::csPrepared;
  FreeDataReader();
}

// The engine knows best whether a statement returns rows.
void TAdoNetCommand::NoteRows() {
  const bool hasRows = dataReader_->GetEngineReader().GetDataReaderFieldCount() > 0;
  commandType_ = hasRows ? TCommandType::ctCursor : TCommandType::ctStatement;
  // A text parsed as qtSelect whose result has 0 fields returns no rows, so it must not pass for a
  // query any longer.
  if (!hasRows && parsedSQLType_ == TParsedSQLType::qtSelect)
    parsedSQLType_ = TParsedSQLType::qtUnknown;
}

void TAdoNetCommand::OpenSchemaReader() {
  // Any reader already there will do. Otherwise engineCommand_ must exist, so Prepare comes first.
  // cursorState_ stays as it is, so a later Execute still runs, and Run drops this reader.
  if (dataReader_) return;
  dataReader_.emplace(engineCommand_->ExecuteCommandReader2(TAdoNetCommandBehavior::ancbSchemaOnly |
                                                            TAdoNetCommandBehavior::ancbKeyInfo));
  NoteRows();
}

// ---- Execution

void TAdoNetCommand::Execute() {
  if (cursorState_ > TCursorState::csPrepared) return;
  // Remembers whether the engine command was there before, since that decides whether it outlives
  // a failure or a statement without rows.
  const bool isPrepared = engineCommand_ != nullptr;
  if (!isPrepared) InitEngineCommand();
  try {
    Run();
  } catch (...) {
    // Reset without Close, whose own error would replace the one being reported.
    dataReader_.reset();
    isPrepared ? SetCursorState(TCursorState::csPrepared) : Unprepare();
    ReportExecution(false);
    throw;
  }
  // An open reader still needs the engine command, so after a query it stays even if nobody
  // prepared it.
  if (!dataReader_ && !isPrepared) Unprepare();
  ReportExecution(true);
}

// A query's result reports for itself.
void TAdoNetCommand::ReportExecution(bool success) const {
  if (AfterBatchExecute && commandType_ == TCommandType::ctStatement) AfterBatchExecute(success);
}

void TAdoNetCommand::Run() {
  FreeDataReader();
  BindParams();
  cursorState_ = TCursorState::csExecuting;
  dataReader_.emplace(engineCommand_->ExecuteCommandReader2(TAdoNetCommandBehavior::ancbKeyInfo));
  ReadOutParams();
  NoteRows();
  if (commandType_ == TCommandType::ctCursor) {
    cursorState_ = TCursorState::csExecuted;
    return;
  }
  rowsAffected_ = dataReader_->GetEngineReader().GetDataReaderRecordsAffected();
  FreeDataReader();
  cursorState_ = TCursorState::csPrepared;
}

void TAdoNetCommand::ExecuteBatch(std::int32_t, std::int32_t) {
  throw Exception(adonetconsts::sBatchNotSupported);
}

bool TAdoNetCommand::TBoundParam::Fits(const TParamDesc& param) const {
  return DataType == param.GetDataType() && SubDataType == param.GetSubDataType() &&
         Direction == param.GetParamType() && Name == param.GetName();
}

// Writes only the values while the engine's parameters still match in number, name, direction and
// types, and otherwise has them all made again. If the third of 3 parameters has changed its type,
// the first two are written here and then bound anew with it.
void TAdoNetCommand::BindParams() {
  const TParamDescs& params = GetParams();
  if (std::cmp_not_equal(boundParams_.size(), params.Count())) return MakeEngineParams();
  int i = 0;
  for (const TBoundParam& bound : boundParams_) {
    const TParamDesc& param = params[i++];
    if (!bound.Fits(param)) return MakeEngineParams();
    Bind<&TAdoNetParamDesc::WriteValue>(param, *bound.EngineParam);
  }
}

void TAdoNetCommand::MakeEngineParams() {
  // boundParams_ stays empty until every parameter is bound. After a failure the counts differ, so
  // the next BindParams comes back here and clears the half-filled collection.
  boundParams_.clear();
  const auto collection = engineCommand_->GetCommandParameters();
  collection->ClearParameters();
  std::vector<TBoundParam> made;
  for (const auto& param : GetParams()) {
    made.push_back({engineCommand_->CreateCommandParameter(), param->GetName(),
                    param->GetParamType(), param->GetDataType(), param->GetSubDataType()});
    Bind<&TAdoNetParamDesc::BindTo>(*param, *made.back().EngineParam);
    collection->AddParameter(*made.back().EngineParam);
  }
  boundParams_ = std::move(made);
}

void TAdoNetCommand::ReadOutParams() {
  // Position i means the same parameter in both lists, because BindParams has just matched or
  // rebuilt them in that order.
  for (std::size_t i = 0; i < boundParams_.size(); ++i) {
    auto& param = static_cast<TAdoNetParamDesc&>(GetParams()[static_cast<int>(i)]);
    if (param.IsOutput()) param.ReadEngineValue(*boundParams_[i].EngineParam);
  }
}

// ---- Options and types

void TAdoNetCommand::SetProp(TOption code, const TVariant& value) {
  if (code != prCommandTimeout) return TQXCommand::SetProp(code, value);
  commandTimeout_ = value.ToInt32();
  if (engineCommand_) engineCommand_->SetCommandTimeout(commandTimeout_);
}

TVariant TAdoNetCommand::GetProp(TOption code) const {
  if (code == prRowsAffected) return rowsAffected_;
  if (code == prCommandTimeout) return commandTimeout_;
  return TQXCommand::GetProp(code);
}

TDataType TAdoNetCommand::GetFieldDataType(std::uint16_t dbType, std::int32_t length,
                                           bool longTextAsString) const {
  constexpr std::int32_t kLongestText = 4000, kLongestShortText = 255;
  // Either switch is enough: the command can't turn off what its connection turns on.
  const auto isEnabled = [&](bool own, TOption option) {
    return own || (GetConnection() && GetConnection()->GetProp(option).ToBool());
  };
  // 1000 characters are long by the limit of 255 but not by that of 4000, which longTextAsString
  // selects. A negative length counts as long, and so does the 2147483647 of DBLengthOf.
  const bool isLong = length < 0 || length > (longTextAsString ? kLongestText : kLongestShortText);
  switch (const TDataType type = DBTypeToDataType(dbType)) {
    case dkXml:
    case dkString:
    case dkFixedString:
      return isLong ? dkMemo : dkString;
    case dkWideString:
    case dkFixedWideString:
      return isLong ? dkWideMemo : dkWideString;
    case dkFmtBCD:
      if (isEnabled(enableFmtBCD_, prEnableFmtBCD)) return dkFmtBCD;
      return isEnabled(enableBCD_, prEnableBCD) ? dkBCD : dkDouble;
    case dkVarBytes:
      return length < 0 || length > kLongestText ? dkBlob : dkVarBytes;
    default:
      return type;
  }
}

}  // namespace vornask
