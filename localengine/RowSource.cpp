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

// A first value of another type stands for a whole column of them, such as dates kept as numbers.
bool FollowsValues(const ColumnInfo& column, const Cell& first) {
  return column.typeFollowsValues || !Fits(first, column.type);
}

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
  columns_ = &statement_->Columns();
  for (std::size_t i = 0; i < row.size(); ++i) {
    if (!FollowsValues((*columns_)[i], row[i])) continue;
    KeepResult(row);
    return kept_->Next();
  }
  return row;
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
  typedColumns_ = *columns_;
  columns_ = &typedColumns_;
  for (std::size_t i = 0; i < row.size(); ++i)
    typedColumns_[i].typeFollowsValues = FollowsValues(typedColumns_[i], row[i]);
  kept_.emplace();
  std::vector<Kinds> kinds(typedColumns_.begin(), typedColumns_.end());
  for (; !row.empty(); row = Step()) {
    for (std::size_t i = 0; i < row.size(); ++i)
      if (typedColumns_[i].typeFollowsValues) kinds[i].Add(row[i], typedColumns_[i].type);
    kept_->Add(row);
  }
  for (std::size_t i = 0; i < typedColumns_.size(); ++i)
    if (kinds[i].Any() && (!kinds[i].fit || kinds[i].clock))
      static_cast<DeclaredType&>(typedColumns_[i]) = {kinds[i].Type(), {}, {}, {}};
}

StatementDescription::StatementDescription(const std::shared_ptr<Statement>& statement,
                                           const std::shared_ptr<const Limits>& limits)
    : columns_(statement->Columns()) {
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
