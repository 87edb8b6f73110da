#include "RowSource.h"

#include <algorithm>
#include <utility>

namespace vornask::local_engine {
namespace {

// The kinds of values that a column has shown, and whether its declared type holds them all.
struct Kinds {
  bool integer = false, real = false, bytes = false, text = false;
  bool fit;
  bool clock = false;  // some of them are dates with a time

  explicit Kinds(const ColumnInfo& column) : fit(column.declared) {}
  void Add(const Cell& value, DbType declaredType) {
    fit = fit && Fits(value, declaredType);
    clock = clock || (fit && declaredType == DbType::Date && !IsNull(value) &&
                      !ToMoment(value).IsMidnight());
    integer |= std::holds_alternative<std::int64_t>(value);
    real |= std::holds_alternative<double>(value);
    text |= std::holds_alternative<std::string_view>(value);
    bytes |= std::holds_alternative<std::span<const std::uint8_t>>(value);
  }
  bool Any() const { return integer || real || bytes || text; }
  DbType Type() const {
    if (fit && clock) return DbType::DateTime;
    if (text || (bytes && (integer || real))) return DbType::String;
    if (bytes) return DbType::Binary;
    if (real) return DbType::Double;
    return DbType::Int64;
  }
};

bool NeedValues(const std::vector<ColumnInfo>& columns) {
  return std::ranges::any_of(columns, &ColumnInfo::typeFollowsValues);
}

}  // namespace

std::span<const Cell> StatementRows::Next() {
  if (kept_ && limits_->cancelled) {
    kept_.reset();  // nothing comes after a failure
    CheckCancelled(*limits_);
  }
  if (kept_) return kept_->Next();
  const auto row = Step();
  if (columns_) return row;
  // Not before the first step: it is then that SQLite notices a changed table.
  columns_ = DescribeColumns(*statement_);
  // A first value of another type stands for a whole column of them, such as dates kept as numbers.
  for (std::size_t i = 0; i < row.size(); ++i) {
    ColumnInfo& column = (*columns_)[i];
    column.typeFollowsValues = column.typeFollowsValues || !Fits(row[i], column.type);
  }
  if (row.empty() || !NeedValues(*columns_)) return row;
  KeepResult(row);
  return kept_->Next();
}

std::span<const Cell> StatementRows::Step() {
  if (ended_) return {};
  ended_ = true;  // also after a failure: SQLite would start the statement again
  const auto row = statement_->Next(*limits_);
  ended_ = row.empty();
  if (ended_ && statement_->ChangesRows())
    recordsAffected_ = sqlite3_changes(statement_->GetDatabase()->Get());
  return row;
}

void StatementRows::KeepResult(std::span<const Cell> row) {
  kept_.emplace();
  std::vector<Kinds> kinds(columns_->begin(), columns_->end());
  for (; !row.empty(); row = Step()) {
    for (std::size_t i = 0; i < row.size(); ++i) kinds[i].Add(row[i], (*columns_)[i].type);
    kept_->Add(row);
  }
  for (std::size_t i = 0; i < columns_->size(); ++i)
    if (ColumnInfo& column = (*columns_)[i];
        column.typeFollowsValues && kinds[i].Any() && (!kinds[i].fit || kinds[i].clock))
      static_cast<DeclaredType&>(column) = {kinds[i].Type(), {}, {}, {}};
}

StatementDescription::StatementDescription(const std::shared_ptr<Statement>& statement,
                                           const std::shared_ptr<const Limits>& limits)
    : columns_(DescribeColumns(*statement)) {
  if (!statement->ReadOnly() || !NeedValues(columns_)) return;  // a change must not happen twice
  try {
    StatementRows trial(statement, limits);
    trial.Next();
    columns_ = trial.Columns();
  } catch (const Interrupted&) {
    throw;
  } catch (const Exception&) {  // such as a LIMIT that is NULL, which the real run won't meet
  }
}

}  // namespace vornask::local_engine
