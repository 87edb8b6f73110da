/*
 * Parses the text of a sort order into columns, each a field name followed by options in any
 * order. TReader stays one token ahead: ReadField and ReadOptions begin at the current token and
 * leave the first one they don't use. Options that aren't given keep the caller's defaults.
 */
#include "memdata/SortColumns.h"

#include <algorithm>
#include <string>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "memdata/BoolParser.h"
#include "memdata/Messages.h"

namespace vornask {
namespace {

// Value is read according to IsDirection: whether the order is descending, or else a TSortType.
struct TOption {
  std::string_view Word;
  bool IsDirection;
  int Value;
};
constexpr TOption kOptions[] = {{"ASC", true, false},
                                {"DESC", true, true},
                                {"CS", false, stCaseSensitive},
                                {"CIS", false, stCaseInsensitive},
                                {"BIN", false, stBinary}};

class TReader {
 public:
  TReader(std::string_view text, const TFieldDescs& fields) : parser_(text), fields_(fields) {
    // ReadField needs the quotes, because it first looks for a field whose name contains them.
    parser_.KeepQuotes = true;
    Next();
  }

  // Passes separators, of which there may be any number; false at the end of the text.
  bool FindColumn() {
    while (IsSeparator()) Next();
    return code_ != lxEnd;
  }
  const TFieldDesc& ReadField();
  void ReadOptions(TSortColumn& column);

 private:
  void Next() { code_ = parser_.GetNext(); }
  bool IsSeparator() const { return parser_.GetText() == ";" || parser_.GetText() == ","; }
  [[noreturn]] static void RaiseError() { throw Exception(daconsts::sInvalidIndexFieldNames); }

  TBoolParser parser_;
  const TFieldDescs& fields_;
  int code_ = 0;
};

const TFieldDesc& TReader::ReadField() {
  // A copy, since the parser moves on before the name is looked up.
  std::string name(parser_.GetText());
  if (code_ == blLeftBracket) {
    name = parser_.TakeBracketedName();
    Next();
  } else if (code_ != lxIdent && code_ != lxNumber && code_ != lxString) {
    RaiseError();
  }
  Next();
  if (const TFieldDesc* field = fields_.FindField(name)) return *field;
  // More than two characters, so that a pair of quotes with nothing between isn't cut down to an
  // empty name.
  const bool isQuoted = name.size() > 2 && (name.front() == '\'' || name.front() == '"') &&
                        name.front() == name.back();
  // The last attempt, which reports an unknown field instead of answering null.
  return fields_.FieldByName(isQuoted ? name.substr(1, name.size() - 2) : name);
}

void TReader::ReadOptions(TSortColumn& column) {
  bool isGiven[2] = {false, false};  // a comparison, a direction
  for (; code_ != lxEnd && !IsSeparator(); Next()) {
    const auto* option = std::ranges::find(kOptions, UpperAscii(parser_.GetText()), &TOption::Word);
    // One option of each sort at most: "City DESC CIS" is accepted, "City DESC ASC" is an error.
    // Case doesn't matter.
    if (option == std::end(kOptions) || isGiven[option->IsDirection]) RaiseError();
    isGiven[option->IsDirection] = true;
    if (option->IsDirection)
      column.DescendingOrder = option->Value != 0;
    else
      column.SortType = static_cast<TSortType>(option->Value);
  }
}

}  // namespace

// With default-constructed defaults, "Name; [Due Date] DESC, City CIS" gives three columns: Name
// unchanged, Due Date descending, City with stCaseInsensitive. A text without columns gives an
// empty list. The columns point to descriptors in `fields`, which must outlive them.
std::vector<TSortColumn> ReadSortColumns(std::string_view text, const TFieldDescs& fields,
                                         const TSortColumn& defaults) {
  std::vector<TSortColumn> columns;
  TReader reader(text, fields);
  while (reader.FindColumn()) {
    TSortColumn& column = columns.emplace_back(defaults);
    column.FieldDesc = &reader.ReadField();
    reader.ReadOptions(column);
  }
  return columns;
}

}  // namespace vornask
