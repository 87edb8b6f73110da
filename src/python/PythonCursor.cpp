#include "python/PythonCursor.h"

#include <algorithm>
#include <utility>

#include "dataaccess/parser/SQLParser.h"
#include "foundation/Text.h"
#include "python/FirstError.h"
#include "python/Messages.h"
#include "python/PythonConnection.h"
#include "python/PythonDescription.h"
#include "python/PythonError.h"

namespace vornask {
namespace {

[[noreturn]] void FailScroll() {
  PyErr_SetString(PyExc_IndexError, pythonconsts::sInvalidScrollValue);
  throw EPythonErrorSet();
}

// Rows changed by several executions; the engine reports -1 for statements that change none.
std::int64_t AddRowCount(std::int64_t total, std::int64_t count) {
  return count < 0 ? total : std::max<std::int64_t>(total, 0) + count;
}

// Any other statement without rows may alter tables or end a transaction.
bool LeavesTables(const TQXCommand& command) {
  const TParsedSQLType type = command.GetParsedSQLType();
  if (type == TParsedSQLType::qtInsert || type == TParsedSQLType::qtUpdate ||
      type == TParsedSQLType::qtDelete)
    return true;
  TSQLParser parser(command.GetSQL());
  parser.SkipComments = true;
  const int first = parser.GetNext();
  return first == lxSAVEPOINT || first == lxRELEASE || SameTextAscii(parser.GetText(), "REPLACE");
}

// Which would take memory for as long as the statement is kept.
bool HasLargeValues(const TParamDescs& params) {
  constexpr std::size_t kLarge = 65536;  // from there on, a text is a large object
  std::size_t size = 0;
  return std::ranges::any_of(params, [&](const auto& param) {
    const auto* text = param->GetValue().template GetIf<std::string>();
    const auto* bytes = param->GetValue().template GetIf<TBytes>();
    size += text ? text->size() : bytes ? bytes->size() : 0;
    return IsBlobDataType(param->GetDataType()) || size >= kLarge;
  });
}

}  // namespace

TPythonCursor::TPythonCursor(TPythonConnection& connection, std::string name)
    : connection_(&connection), name_(std::move(name)) {
  connection.AddCursor(*this);
}

TPythonCursor::~TPythonCursor() {
  TFirstError unreported;
  unreported.Try([&] { Close(); });
}

void TPythonCursor::Close() {
  if (state_ >= TPythonCursorState::psClosing) return;
  state_ = TPythonCursorState::psClosing;
  TFirstError errors;
  if (statement_) {
    const bool isClosed = errors.Try([&] { RecordSet().Close(); });
    if (isClosed && IsReusable())
      connection_->KeepStatement(std::move(statement_));
    else
      errors.Try([&] { RecordSet().Unprepare(); });
  }
  rows_.reset();
  statement_.reset();
  state_ = TPythonCursorState::psClosed;
  std::exchange(connection_, nullptr)->RemoveCursor(*this);
  errors.Rethrow();
}

void TPythonCursor::CheckOpen() const {
  if (state_ >= TPythonCursorState::psClosing)
    throw EDbApiError(TDbError::InterfaceError, pythonconsts::sCursorClosed);
}

void TPythonCursor::CheckCanExecute() const {
  CheckOpen();
  if (!name_.empty() && state_ >= TPythonCursorState::psExecuted)
    FailProgramming(pythonconsts::sNamedCursorExecuted);
}

void TPythonCursor::CheckCanFetch() const {
  CheckOpen();
  if (state_ < TPythonCursorState::psExecuted) FailProgramming(pythonconsts::sCursorNotExecuted);
  if (!rows_) FailProgramming(pythonconsts::sNoRows);
}

TPythonStatement& TPythonCursor::Statement() {
  if (!statement_) statement_ = std::make_unique<TPythonStatement>(connection_->Connection());
  return *statement_;
}

bool TPythonCursor::IsQuery() const {
  const TParsedSQLType type = RecordSet().GetCommand().GetParsedSQLType();
  return type == TParsedSQLType::qtSelect || type == TParsedSQLType::qtCursor ||
         type == TParsedSQLType::qtSelectProc;
}

bool TPythonCursor::ReturnsRows() const { return RecordSet().CommandIsCursor() || IsQuery(); }

bool TPythonCursor::IsReusable() const {
  constexpr std::size_t kLongest = 16384;  // rows written into an INSERT, say, which rarely return
  return !statement_->SQL.empty() && statement_->SQL.size() <= kLongest &&
         RecordSet().GetPrepared() && (ReturnsRows() || LeavesTables(RecordSet().GetCommand())) &&
         RecordSet().GetMapRules().Count() == 0 &&
         statement_->Age == connection_->GetStatementAge() &&
         !HasLargeValues(RecordSet().GetCommand().GetParams());
}

// A statement stays prepared while its text and the type casts are the same.
void TPythonCursor::SetSQL(std::string_view sql) {
  if (statement_) {
    RecordSet().Close();
    if (statement_->SQL == sql) return;
    if (IsReusable()) connection_->KeepStatement(std::move(statement_));
  }
  if (!statement_ || RecordSet().GetMapRules().Count() == 0)
    if (auto kept = connection_->TakeStatement(sql)) {
      statement_ = std::move(kept);
      return;
    }
  Statement().SQL.clear();
  RecordSet().SetSQL(sql);
  statement_->SQL = sql;
}

// Prepares what isn't prepared, or no longer fits.
void TPythonCursor::Prepare() {
  TQXCommand& command = RecordSet().GetCommand();
  const auto isOutdated = [](std::uint64_t& age, std::uint64_t now) {
    return std::exchange(age, now) != now;
  };
  if (isOutdated(statement_->Age, connection_->GetStatementAge())) RecordSet().Unprepare();
  if (isOutdated(statement_->CommandAge, connection_->GetCommandAge())) command.Unprepare();
  // A query's columns are known best from its result: an expression has the type that it takes
  // with its parameters bound. So the preparation doesn't describe them.
  if (ReturnsRows()) command.SetCommandType(TCommandType::ctUnknown);
  RecordSet().Prepare();
  command.Prepare();  // if only the command was outdated
}

std::int64_t TPythonCursor::RunOnce(const TPythonSequence* parameters) {
  TQXCommand& command = RecordSet().GetCommand();
  if (parameters)
    BindParams(command.GetParams(), *parameters, InputSizes,
               RecordSet().GetMapRules().GetConverterManager());
  RecordSet().ExecCommand();
  return command.GetProp(prRowsAffected).ToInt32();
}

// `run` executes the prepared statement and answers how many rows it changed.
template <class Run>
void TPythonCursor::RunStatement(std::string_view sql, Run run) {
  CheckCanExecute();  // reading the arguments may have closed the cursor
  state_ = TPythonCursorState::psPrepared;
  rows_.reset();
  rowCount_ = -1;
  rowNumber_ = 0;
  bool ownTransaction = false;
  try {
    SetSQL(sql);
    if (!IsQuery()) ownTransaction = connection_->BeginOwnTransaction();
    Prepare();
    const std::int64_t changed = run();
    if (ReturnsRows()) {
      RecordSet().Open();
      rows_ = std::make_shared<TPythonRowBuilder>(RecordSet());
    } else {
      rowCount_ = changed;
      if (!LeavesTables(RecordSet().GetCommand())) connection_->OutdateStatements();
    }
    state_ = TPythonCursorState::psExecuted;
    hasExecuted_ = true;
  } catch (const std::exception&) {
    if (statement_) statement_->SQL.clear();  // the next execution starts afresh
    TFirstError unreported;
    if (ownTransaction) unreported.Try([&] { connection_->Rollback(); });
    throw;
  }
}

void TPythonCursor::Execute(std::string_view sql, const TPythonSequence* parameters) {
  RunStatement(sql, [&] {
    const int count = RecordSet().GetCommand().GetParams().Count();
    if (!parameters && count > 0) throw Exception(pythonconsts::sIncorrectValueCount);
    // None by itself is the only parameter, or says that there are none.
    const bool isNone = parameters && parameters->Count() == 1 && parameters->GetItem(0) == Py_None;
    return RunOnce(isNone && count == 0 ? nullptr : parameters);
  });
}

void TPythonCursor::ExecuteMany(std::string_view sql,
                                const std::vector<TPythonSequence>& parameterSets) {
  RunStatement(sql, [&] {
    TQXCommand& command = RecordSet().GetCommand();
    if (parameterSets.empty() && command.GetParams().Count() == 0) return RunOnce(nullptr);
    if (parameterSets.empty() && IsQuery()) {  // it has a result in any case
      BindNulls(command.GetParams(), InputSizes, RecordSet().GetMapRules().GetConverterManager());
      return RunOnce(nullptr);
    }
    std::int64_t changed = parameterSets.empty() ? 0 : -1;
    std::size_t set = 0;
    try {
      for (const TPythonSequence& parameters : parameterSets) {
        if (set++ > 0) command.Close();  // rows that nobody can fetch
        changed = AddRowCount(changed, RunOnce(&parameters));
      }
    } catch (Exception& error) {
      error.AddPlace("Parameter set: " + std::to_string(set));
      throw;
    }
    return changed;
  });
}

PyRef TPythonCursor::GetDescription() {
  if (!rows_) return PyRef::Share(Py_None);
  if (statement_->Description) return statement_->Description;
  const std::shared_ptr<const TPythonRowBuilder> rows = rows_;
  PyRef description = PyRef::Call(PyTuple_New, static_cast<Py_ssize_t>(rows->FieldCount()));
  CheckUnchanged(rows);
  for (std::size_t i = 0; i < rows->FieldCount(); ++i)
    PyTuple_SET_ITEM(description.Get(), static_cast<Py_ssize_t>(i),
                     DescriptionType().Create(rows->Field(i)).Release());
  return statement_->Description = std::move(description);
}

void TPythonCursor::CheckUnchanged(const std::shared_ptr<const TPythonRowBuilder>& rows) const {
  CheckCanFetch();
  if (rows_ != rows) FailProgramming(pythonconsts::sCursorInUse);
}

PyRef TPythonCursor::FetchRow(const std::shared_ptr<const TPythonRowBuilder>& rows) {
  const TPythonCursorRowType rowType = RowType;
  PyRef row = rows->NewRow(rowType);
  CheckUnchanged(rows);
  if (rowNumber_ >= GetRowCount()) {
    state_ = TPythonCursorState::psFetched;
    return {};
  }
  RecordSet().GetNextRecord();
  ++rowNumber_;
  state_ = TPythonCursorState::psFetching;
  rows->FillRow(rowType, row, RecordSet().CurrentRecord());
  return row;
}

PyRef TPythonCursor::FetchOne() { return FetchRow(std::shared_ptr(rows_)); }

PyRef TPythonCursor::FetchMany(std::int64_t limit) {
  const std::shared_ptr<const TPythonRowBuilder> rows = rows_;
  CheckUnchanged(rows);
  const auto size = static_cast<Py_ssize_t>(std::min(limit, GetRowCount() - rowNumber_));
  PyRef list = PyRef::Call(PyList_New, size);
  PyObject_GC_UnTrack(list.Get());  // nobody may find it before it is full
  CheckUnchanged(rows);
  Py_ssize_t count = 0;
  for (; count < size; ++count) {
    PyRef row = FetchRow(rows);
    if (!row) break;
    PyList_SET_ITEM(list.Get(), count, row.Release());
  }
  PyObject_GC_Track(list.Get());
  if (limit > size) state_ = TPythonCursorState::psFetched;
  // Code that ran meanwhile may have fetched some of the rows itself.
  if (count < size && PyList_SetSlice(list.Get(), count, size, nullptr) < 0)
    throw EPythonErrorSet();
  return list;
}

std::int64_t TPythonCursor::GetRowCount() const {
  return rows_ ? RecordSet().GetRecordCount() : rowCount_;
}

void TPythonCursor::Scroll(std::int64_t value, bool absolute) {
  CheckCanFetch();  // reading the arguments may have closed the cursor
  std::int64_t target = value;
  if (!absolute && __builtin_add_overflow(rowNumber_, value, &target)) FailScroll();
  if (target < 0 || (target > 0 && target >= GetRowCount())) FailScroll();
  // The row before the target becomes the current one, since fetching moves on first.
  if (target == 0)
    RecordSet().SetToBegin();
  else
    RecordSet().SetRecordNo(static_cast<std::int32_t>(target));
  rowNumber_ = target;
}

void TPythonCursor::AddTypeCast(TQXMapRule rule) {
  Statement().SQL.clear();
  RecordSet().GetMapRules().AddRule(std::move(rule));
}

void TPythonCursor::ClearTypeCast() {
  if (!statement_) return;
  statement_->SQL.clear();
  RecordSet().GetMapRules().Clear();
}

}  // namespace vornask
