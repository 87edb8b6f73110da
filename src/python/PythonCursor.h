// The working side of a Python "cursor" object. It owns the statement that it runs, executes it
// once for each set of parameters, and hands out the rows, all of which the statement's record set
// has fetched by then.
//
// Python code can run while an argument is read or a row is made, and may close the cursor in
// between. So arguments are read before anything else, and the state is looked at again after a
// row was made.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "python/PythonDbObject.h"
#include "python/PythonParams.h"
#include "python/PythonRows.h"
#include "python/PythonStatement.h"

namespace vornask {

class TPythonConnection;

enum class TPythonCursorState : std::uint8_t {
  psNew,
  psPrepared,
  psExecuted,
  psFetching,
  psFetched,
  psClosing,
  psClosed
};

class TPythonCursor final : public TPythonDbObject {
 public:
  TPythonCursor(TPythonConnection& connection, std::string name);
  ~TPythonCursor() override;

  // InterfaceError or ProgrammingError when the cursor can't do it now.
  void CheckOpen() const;
  void CheckCanExecute() const;  // a cursor with a name executes once
  void CheckCanFetch() const;

  TPythonCursorState GetState() const { return state_; }
  bool HasExecuted() const { return hasExecuted_; }  // ever, also once closed
  void Close();  // frees everything, whatever fails; the first failure is thrown

  TPythonInputSizes InputSizes;
  TPythonCursorRowType RowType = TPythonCursorRowType::rtTuple;

  void Execute(std::string_view sql, const TPythonSequence* parameters);  // null for none
  void ExecuteMany(std::string_view sql, const std::vector<TPythonSequence>& parameterSets);
  PyRef GetDescription();  // None when the statement returned no rows

  PyRef FetchOne();                     // null at the end
  PyRef FetchMany(std::int64_t limit);  // a list
  void Scroll(std::int64_t value, bool absolute);

  std::int64_t GetRowCount() const;
  std::int64_t GetRowNumber() const { return rowNumber_; }

  void AddTypeCast(TQXMapRule rule) override;
  void ClearTypeCast() override;

 private:
  TPythonStatement& Statement();  // a new one if there is none
  TQXRecordSet& RecordSet() const { return *statement_->RecordSet; }
  bool IsQuery() const;  // by its text: a change may return rows as well
  bool ReturnsRows() const;
  bool IsReusable() const;  // prepared, and the same for any cursor
  void SetSQL(std::string_view sql);
  void Prepare();
  template <class Run>
  void RunStatement(std::string_view sql, Run run);
  std::int64_t RunOnce(const TPythonSequence* parameters);
  // ProgrammingError unless these are still the rows of the current result.
  void CheckUnchanged(const std::shared_ptr<const TPythonRowBuilder>& rows) const;
  PyRef FetchRow(const std::shared_ptr<const TPythonRowBuilder>& rows);

  TPythonConnection* connection_;  // null once closed
  std::string name_;
  std::unique_ptr<TPythonStatement> statement_;    // null until there is one, and once closed
  std::shared_ptr<const TPythonRowBuilder> rows_;  // of the current result
  TPythonCursorState state_ = TPythonCursorState::psNew;
  bool hasExecuted_ = false;
  std::int64_t rowCount_ = -1;  // rows changed
  std::int64_t rowNumber_ = 0;  // of the next row to fetch
};

}  // namespace vornask
