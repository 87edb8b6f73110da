#include "RowSource.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

bool IsLetter(char letter) {
  return (letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') || letter == '_';
}

// The length of what stands at the front of the text and isn't read: a comment, a quoted text or
// name, or one other character.
std::size_t SkippedLength(std::string_view text) {
  const auto through = [&](std::string_view end, std::size_t from) {
    const auto found = text.find(end, from);
    return found == std::string_view::npos ? text.size() : found + end.size();
  };
  if (text.starts_with("--")) return through("\n", 2);
  if (text.starts_with("/*")) return through("*/", 2);
  if (text.front() == '[') return through("]", 1);
  // A doubled quote inside ends one text and begins the next: the same for the reader.
  if (text.front() == '\'' || text.front() == '"' || text.front() == '`')
    return through(text.substr(0, 1), 1);
  return 1;
}

}  // namespace

bool ChangesRows(std::string_view sql) {
  constexpr std::string_view kChanging[] = {"INSERT", "UPDATE", "DELETE", "REPLACE"};
  int depth = 0;
  bool first = true;
  while (!sql.empty()) {
    std::size_t length = 0;
    while (length < sql.size() && IsLetter(sql[length])) ++length;
    if (length > 0 && depth == 0) {
      const std::string_view word = sql.substr(0, length);
      if (std::any_of(std::begin(kChanging), std::end(kChanging),
                      [&](std::string_view keyword) { return SameTextAscii(word, keyword); }))
        return true;
      // Any first word but WITH decides; after WITH, the tables' names come before the statement's.
      if ((first && !SameTextAscii(word, "WITH")) || SameTextAscii(word, "SELECT")) return false;
      first = false;
    }
    if (length == 0) {
      if (sql.front() == '(') ++depth;
      if (sql.front() == ')') --depth;
      length = SkippedLength(sql);
    }
    sql.remove_prefix(length);
  }
  return false;
}

std::span<const Cell> StatementRows::Next() {
  if (ended_) return {};
  ended_ = true;  // also after a failure: SQLite would start the statement again
  row_ = {};
  row_ = statement_->Next(*limits_);
  ended_ = row_.empty();
  if (ended_ && !statement_->ReadOnly() && ChangesRows(sqlite3_sql(statement_->Get())))
    recordsAffected_ = sqlite3_changes(statement_->GetDatabase()->Get());
  return row_;
}

}  // namespace vornask::local_engine
