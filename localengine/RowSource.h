// Where a reader's rows come from: a statement that runs or is only described, or a table in
// memory.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "ColumnInfo.h"
#include "Database.h"
#include "Value.h"

namespace vornask::local_engine {

class RowSource {
 public:
  virtual ~RowSource() = default;

  virtual std::int32_t ColumnCount() const = 0;
  virtual std::vector<ColumnInfo> DescribeColumns() const = 0;

  // The next row, whose cells live until the next call; no cells after the last row.
  virtual std::span<const Cell> Next() = 0;

  // Rows that the statement inserted, changed or deleted; -1 for one that does nothing of the kind.
  virtual std::int32_t RecordsAffected() const { return -1; }
};

// A statement's columns without its rows.
class StatementDescription : public RowSource {
 public:
  StatementDescription(std::shared_ptr<Statement> statement, std::shared_ptr<const Limits> limits)
      : statement_(std::move(statement)), limits_(std::move(limits)) {}

  std::int32_t ColumnCount() const override { return statement_->ColumnCount(); }
  std::vector<ColumnInfo> DescribeColumns() const override {
    return local_engine::DescribeColumns(*statement_, row_, *limits_);
  }
  std::span<const Cell> Next() override { return {}; }

 protected:
  std::shared_ptr<Statement> statement_;
  std::shared_ptr<const Limits> limits_;
  std::span<const Cell> row_;
};

// A statement that runs, its parameters bound. It is reset at the end, so that its locks go.
class StatementRows : public StatementDescription {
 public:
  using StatementDescription::StatementDescription;
  ~StatementRows() override { statement_->Reset(); }

  std::span<const Cell> Next() override;
  std::int32_t RecordsAffected() const override { return recordsAffected_; }

 private:
  bool ended_ = false;
  std::int32_t recordsAffected_ = -1;
};

}  // namespace vornask::local_engine
