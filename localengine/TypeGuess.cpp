#include "TypeGuess.h"

#include <algorithm>
#include <chrono>
#include <string>
#include <string_view>

#include "dataaccess/parser/SQLClauses.h"
#include "dataaccess/parser/SQLParser.h"

namespace vornask::local_engine {
namespace {

// The first value alone would often mislead: 10.0 comes out of a numeric column as the integer 10,
// and the next value may be 2.5.
constexpr int kRowsToTry = 100;

// Without its conditions a query may join every row with every other one.
constexpr std::chrono::milliseconds kShortTrial(50);

// The kinds of values that a column has shown.
struct Kinds {
  bool integer = false, real = false, bytes = false, text = false;

  void Add(const Cell& value) {
    integer |= std::holds_alternative<std::int64_t>(value);
    real |= std::holds_alternative<double>(value);
    text |= std::holds_alternative<std::string_view>(value);
    bytes |= std::holds_alternative<std::span<const std::uint8_t>>(value);
  }
  bool Any() const { return integer || real || bytes || text; }
  DbType Type() const {
    if (text || (bytes && (integer || real))) return DbType::String;
    if (bytes) return DbType::Binary;
    if (real) return DbType::Double;
    return integer ? DbType::Int64 : DbType::String;
  }
};

// A NULL for the number of rows would be an error.
std::string WithoutLimit(std::string_view sql) {
  TSQLParser parser(sql);
  return std::string(parser.SkipTo(lxLIMIT, true) == lxLIMIT
                         ? sql.substr(0, static_cast<std::size_t>(parser.PrevPos()))
                         : sql);
}

}  // namespace

void GuessTypes(const Statement& statement, std::span<const Cell> firstRow, const Limits& limits,
                std::span<const std::size_t> untyped, std::span<ColumnInfo> columns) {
  std::vector<Kinds> kinds(untyped.size());
  const auto look = [&](std::span<const Cell> row) {
    for (std::size_t i = 0; i < untyped.size() && untyped[i] < row.size(); ++i)
      kinds[i].Add(row[untyped[i]]);
  };
  const auto allSeen = [&] { return std::ranges::all_of(kinds, &Kinds::Any); };
  const auto tryOut = [&](const std::string& sql, const Limits& trialLimits) {
    try {
      Statement trial(statement.GetDatabase(), sql);
      for (int i = 0; i < kRowsToTry; ++i) {
        const auto row = trial.Next(trialLimits);
        if (row.empty()) break;
        look(row);
      }
    } catch (const Interrupted&) {
      throw;
    } catch (
        const Exception&) {  // some functions refuse a NULL, which the real run won't give them
    }
  };

  look(firstRow);
  if (statement.ReadOnly()) {  // anything else would change the data once more
    const std::string sql = WithoutLimit(sqlite3_sql(statement.Get()));
    tryOut(sql, limits);
    if (!allSeen() && statement.ParameterCount() > 0) {
      try {
        tryOut(SetWhereCondition(sql, "1"), Limits(kShortTrial));
      } catch (const Interrupted&) {  // what it has shown by now has to do
      }
    }
  }
  for (std::size_t i = 0; i < untyped.size(); ++i) columns[untyped[i]].type = kinds[i].Type();
}

}  // namespace vornask::local_engine
