// A SQL command: the text with its parameter markers, the parameters, the kind of statement and the
// state of its execution. A provider prepares and executes it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/OptionFields.h"
#include "dataaccess/ParamDesc.h"
#include "foundation/Handler.h"
#include "foundation/Variant.h"

namespace vornask {

class TQXConnection;
class TSQLInfo;
class TSQLParser;

enum class TCommandType : std::uint8_t { ctUnknown, ctStatement, ctCursor };

enum class TParsedSQLType : std::uint8_t {
  qtUnparsed,
  qtUnknown,
  qtSelect,
  qtCursor,
  qtInsert,
  qtUpdate,
  qtDelete,
  qtInsertReturning,
  qtUpdateReturning,
  qtExecuteBlock,
  qtCreate,
  qtDrop,
  qtCallProc,
  qtSelectProc,
  qtSelectInto,
  qtDeleteReturning,
  qtInsertOnConflict,
  qtUpdateOrInsert,
  qtInsertOnConflictReturning
};

// In the order in which a command passes through them: states are compared with < and >.
enum class TCursorState : std::uint8_t {
  csInactive,
  csOpen,
  csParsed,
  csPrepared,
  csBound,
  csExecuteFetchAll,
  csExecuting,
  csExecuted,
  csFetching,
  csFetchingAll,
  csFetched
};

// Where a parameter stands in the text of a statement: from its first byte, counted from 0, to the
// one behind it.
struct TDAParamInfo {
  std::string ParamName;
  std::size_t StartPosition, EndPosition;
};

// The name of a parameter whose first lexeme, of this code, the parser has just read; empty when no
// name begins so.
std::string ReadParamName(TSQLParser& parser, const TSQLInfo& dialect, int code);

class TQXCommand {
 public:
  TQXCommand();
  virtual ~TQXCommand();
  TQXCommand(const TQXCommand&) = delete;
  TQXCommand& operator=(const TQXCommand&) = delete;

  virtual void SetConnection(TQXConnection* connection) { connection_ = connection; }
  TQXConnection* GetConnection() const { return connection_; }
  TSQLInfo& GetSQLInfo();  // the connection's, or the command's own without one

  // Starts a new statement: reads its markers into the parameters and forgets its kind.
  virtual void SetSQL(std::string_view text);
  const std::string& GetSQL() const { return sql_; }          // as it goes to the provider
  const std::string& GetUserSQL() const { return userSQL_; }  // as it was given

  virtual void Prepare() { SetCursorState(TCursorState::csPrepared); }
  virtual void Unprepare();
  virtual bool GetPrepared() const = 0;
  // Does nothing while the result of the last execution is open, that of INSERT ... RETURNING too:
  // Close ends it.
  virtual void Execute() = 0;
  // Executes once for each of `iterations` values of the array parameters, from `offset` on. What
  // it changed before a failure is taken back where the provider asks for that.
  virtual void ExecuteBatch(std::int32_t iterations, std::int32_t offset);
  void ExecuteOnce();  // for single parameters, whatever ran before
  THandler<void(bool success)> AfterBatchExecute;
  virtual void Close() {}

  virtual TCursorState GetCursorState() const = 0;
  virtual void SetCursorState(TCursorState state) = 0;
  TCommandType GetCommandType() const { return commandType_; }
  void SetCommandType(TCommandType type) { commandType_ = type; }
  TParsedSQLType GetParsedSQLType() const { return parsedSQLType_; }
  // The kind of any statement, told from its first word and from FROM, INTO or RETURNING behind it.
  TParsedSQLType ParseSQLType(std::string_view text);
  virtual bool IsDMLStatement();  // can run as a batch

  TParamDescs& GetParams() { return params_; }
  TParamDesc& AddParam() { return params_.Add(CreateParamDesc()); }
  std::vector<TDAParamInfo> GetParamsInfo();  // in GetSQL()

  virtual void SetProp(TOption code, const TVariant& value);
  virtual TVariant GetProp(TOption code) const;

 protected:
  // The text with its markers (?, :name) rewritten as "?"; fills the parameters.
  virtual std::string ParseSQL(std::string_view text);
  // The same with their names behind a prefix, as other databases write them: @name.
  std::string ParseSQL(std::string_view text, std::string_view prefix);
  virtual std::unique_ptr<TParamDesc> CreateParamDesc() const;
  virtual std::unique_ptr<TSQLInfo> CreateSQLInfo() const = 0;

  // Whether a batch that fails leaves nothing behind: by a transaction of its own, or by a
  // savepoint in the transaction that is active already.
  virtual bool UseBatchTransaction() const { return false; }
  virtual bool UseBatchSavepoint() const { return false; }

  TCommandType commandType_ = TCommandType::ctUnknown;
  TParsedSQLType parsedSQLType_ = TParsedSQLType::qtUnparsed;
  bool paramCheck_ = true;
  bool sqlParsed_ = false;  // the text goes to the provider as it is
  bool enableBCD_ = false;
  bool enableFmtBCD_ = false;
  std::int32_t batchIters_ = 1;
  std::int32_t batchOffset_ = 0;

 private:
  static const TOptionField<TQXCommand> kOptions[];

  TQXConnection* connection_ = nullptr;
  std::string sql_, userSQL_;
  TParamDescs params_;
  std::unique_ptr<TSQLInfo> sqlInfo_;
};

}  // namespace vornask
