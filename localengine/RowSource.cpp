#include "RowSource.h"

#include <algorithm>
#include <utility>

namespace vornask::local_engine {
namespace {

// The kinds of values that a column has shown, and whether its declared type holds them all.
struct Kinds {
  bool integer = false, real = false, bytes = false, text = false;
  DbType type;  // the declared one, or a wider one for dates and times
  bool fit;
  bool inUnion;  // whose other queries may have more than the declared type
  bool hasZone = false;

  explicit Kinds(const ColumnInfo& column)
      : type(column.type),
        fit(column.declared),
        inUnion(column.declared && column.typeFollowsValues) {}
  void Add(const Cell& value) {
    if (fit && inUnion && type == DbType::Date && !IsNull(value) && Fits(value, type)) {
      const Moment moment = ToMoment(value);
      hasZone |= moment.hasZone;
      if (!moment.IsDate()) type = hasZone ? DbType::DateTimeOffset : DbType::DateTime;
    }
    if (fit && !Fits(value, type)) {
      type = WithOffset(type);
      fit = Fits(value, type);
    }
    integer |= std::holds_alternative<std::int64_t>(value);
    real |= std::holds_alternative<double>(value);
    text |= std::holds_alternative<std::string_view>(value);
    bytes |= std::holds_alternative<std::span<const std::uint8_t>>(value);
  }
  bool Any() const { return integer || real || bytes || text; }
  DbType Type() const {
    if (fit) return type;
    if (bytes) return DbType::Binary;  // which any other value can be written as
    if (text) return DbType::String;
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
  columns_ = &statement_->Columns(*limits_);
  for (std::size_t i = 0; i < row.size(); ++i) {
    if (!FollowsValues(i, row[i]) || TakeOffset(i, row[i])) continue;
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

// A first value of another type stands for a whole column of them, such as dates kept as numbers.
bool StatementRows::FollowsValues(std::size_t column, const Cell& first) const {
  const ColumnInfo& info = (*columns_)[column];
  return info.typeFollowsValues || !Fits(first, info.type) || statement_->IsMixed() ||
         !statement_->ReadOnly();
}

// A first time with an offset stands for a column of them, which needn't be kept: times without one
// fit in too.
bool StatementRows::TakeOffset(std::size_t column, const Cell& first) {
  const ColumnInfo& info = (*columns_)[column];
  const DbType type = WithOffset(info.type);
  const bool decidesAlone =
      !info.typeFollowsValues && !statement_->IsMixed() && statement_->ReadOnly();
  if (!decidesAlone || type == info.type || !Fits(first, type)) return false;
  if (columns_ != &typedColumns_) typedColumns_ = *columns_;
  columns_ = &typedColumns_;
  typedColumns_[column].type = type;
  return true;
}

void StatementRows::KeepResult(std::span<const Cell> row) {
  typedColumns_ = *columns_;
  std::vector<Kinds> kinds(columns_->begin(), columns_->end());
  for (std::size_t i = 0; i < row.size(); ++i)
    typedColumns_[i].typeFollowsValues = FollowsValues(i, row[i]);
  columns_ = &typedColumns_;
  kept_.emplace();
  for (; !row.empty(); row = Step()) {
    for (std::size_t i = 0; i < row.size(); ++i)
      if (typedColumns_[i].typeFollowsValues) kinds[i].Add(row[i]);
    kept_->Add(row);
  }
  bool isMixed = false;
  for (std::size_t i = 0; i < typedColumns_.size(); ++i) {
    if (!kinds[i].Any() || (kinds[i].fit && kinds[i].type == typedColumns_[i].type)) continue;
    static_cast<DeclaredType&>(typedColumns_[i]) = {kinds[i].Type(), {}, {}, {}};
    isMixed |= typedColumns_[i].declared && !kinds[i].inUnion;
  }
  statement_->SetMixed(isMixed);
}

StatementDescription::StatementDescription(const std::shared_ptr<Statement>& statement,
                                           const std::shared_ptr<const Limits>& limits)
    : columns_(statement->Columns(*limits)) {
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
