// Where a reader's rows come from: a statement that runs or is only described, or a table in
// memory.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "ColumnInfo.h"
#include "Database.h"
#include "RowBuffer.h"
#include "Value.h"

namespace vornask::local_engine {

class RowSource {
 public:
  virtual ~RowSource() = default;

  // The next row, whose cells live until the next call; no cells after the last row.
  virtual std::span<const Cell> Next() = 0;

  // Known from the first Next() on.
  virtual const std::vector<ColumnInfo>& Columns() const = 0;

  // A value doesn't fit the type of its column: next time, that type follows the values.
  virtual void NoteMisfit() {}

  // Rows that the statement inserted, changed or deleted; -1 for one that does nothing of the kind.
  virtual std::int32_t RecordsAffected() const { return -1; }
};

// A statement that runs, its parameters bound. It is reset at the end, so that its locks go. The
// rows come one by one, unless the type of a column follows its values: then the first Next() reads
// the whole result. So it does once a value didn't fit, and for rows that a change returns, since
// that can't run again to have them in another type.
class StatementRows : public RowSource {
 public:
  StatementRows(std::shared_ptr<Statement> statement, std::shared_ptr<const Limits> limits)
      : statement_(std::move(statement)), limits_(std::move(limits)) {}
  ~StatementRows() override { statement_->Reset(); }

  std::span<const Cell> Next() override;
  const std::vector<ColumnInfo>& Columns() const override { return *columns_; }
  void NoteMisfit() override { statement_->SetMixed(true); }
  std::int32_t RecordsAffected() const override { return recordsAffected_; }

 private:
  std::span<const Cell> Step();
  bool FollowsValues(std::size_t column, const Cell& first) const;
  bool TakeOffset(std::size_t column, const Cell& first);
  void KeepResult(std::span<const Cell> row);

  std::shared_ptr<Statement> statement_;
  std::shared_ptr<const Limits> limits_;
  const std::vector<ColumnInfo>* columns_ = nullptr;
  std::vector<ColumnInfo> typedColumns_;  // where a type follows the first value or all of them
  std::optional<RowBuffer> kept_;
  bool ended_ = false;
  std::int32_t recordsAffected_ = -1;
};

// A statement's columns without its rows. A query runs for that if the type of a column follows
// its values; parameters without a value are NULL.
class StatementDescription : public RowSource {
 public:
  StatementDescription(const std::shared_ptr<Statement>& statement,
                       const std::shared_ptr<const Limits>& limits);

  std::span<const Cell> Next() override { return {}; }
  const std::vector<ColumnInfo>& Columns() const override { return columns_; }

 private:
  std::vector<ColumnInfo> columns_;
};

}  // namespace vornask::local_engine
