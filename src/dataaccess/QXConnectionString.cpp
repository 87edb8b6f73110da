/*
 * Translates between a text such as "Name=value;Name=value" and the options of an owner, reached
 * through getProp_ and setProp_. Reading sets the defaults, splits the text into pairs and lets
 * each builder in the nested chain apply and remove the pairs it knows; a pair left over at the
 * end is an error, and SetConnectionString then applies the previous text again. Writing walks the
 * same chain and leaves out values equal to their defaults. Both directions go through the
 * parameters by priority.
 */
#include "dataaccess/QXConnectionString.h"

#include <algorithm>
#include <utility>

#include "dataaccess/Messages.h"
#include "dataaccess/parser/QXParser.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace vornask {

namespace {

constexpr TConnectionStringParamPriotity kPriorities[] = {ppHighest, ppHigh, ppNormal, ppLow,
                                                          ppLowest};

// Gives every character back as it was written.
class TConnectionStringParser : public TParser {
 public:
  explicit TConnectionStringParser(std::string_view text) : TParser(text) {
    // Blanks inside a name or value must survive; ReadText trims only the outer ones. The quotes
    // are kept because UnquoteValue needs them to tell a quoted value from a plain one.
    SkipBlanks = false;
    NoLineComments = true;
    KeepQuotes = true;
    KeywordTable = nullptr;
  }

 protected:
  // An apostrophe is therefore an ordinary character in a value.
  bool IsStringQuote(char c) const override { return c == '"'; }
};

// The text up to one of the two codes, which a quoted string and a comment hide, or to the end.
std::string ReadText(TParser& parser, int firstEnd, int secondEnd, int& end) {
  // A name ends at "=" or ";". For a value both codes are the semicolon, so "Password=a=b" yields
  // the value a=b. The caller learns from `end` what stopped the reading.
  std::string text;
  while ((end = parser.GetNext()) != lxEnd && end != firstEnd && end != secondEnd)
    text += parser.GetText();
  return std::string(Trim(text));
}

bool IsQuoted(std::string_view text) {
  // The size test keeps a lone quote from counting as both the opening and the closing one.
  return text.size() >= 2 && text.front() == '"' && text.back() == '"';
}

std::string UnquoteValue(std::string_view text) {
  if (!IsQuoted(text)) return std::string(text);
  // Blanks just inside the quotes are dropped as well.
  text = Trim(text.substr(1, text.size() - 2));
  std::string value;
  for (std::size_t i = 0; i < text.size(); ++i) {
    value += text[i];
    // Of two quotes in a row one is kept: in a""b the first is appended and the second skipped,
    // which gives a"b.
    if (text.substr(i, 2) == "\"\"") ++i;
  }
  return value;
}

// Whether a parser reads the text as one quoted value, each quote inside it being doubled.
bool IsWellQuoted(std::string_view text) {
  if (!IsQuoted(text)) return false;
  text = text.substr(1, text.size() - 2);
  // In "a"b" the inner quote is followed by b, so the text isn't one quoted value; in "a""b" it
  // has its partner.
  for (std::size_t i = 0; i < text.size(); ++i)
    if (text[i] == '"' && (++i == text.size() || text[i] != '"')) return false;
  return true;
}

// A comment would hide the next ";", and the parser refuses control characters outside quotes.
bool NeedsQuoting(std::string_view value, std::string_view quotingChars) {
  return value.find_first_of(quotingChars) != std::string_view::npos ||
         value.find("/*") != std::string_view::npos || std::ranges::any_of(value, [](char c) {
           // Where char is signed, bytes from 0x80 up are negative and would pass for control
           // characters without the cast.
           return static_cast<unsigned char>(c) < ' ' && c != '\t' && c != '\n' && c != '\r';
         });
}

}  // namespace

TConnectionStringBuilder::TConnectionStringBuilder(TGetPropProc getProp, TSetPropProc setProp)
    : getProp_(std::move(getProp)), setProp_(std::move(setProp)) {
  Assert(getProp_ && setProp_, "A connection string needs its owner's options");
}

void TConnectionStringBuilder::AddParams(const TConnectionStringParams& params) {
  for (const TConnectionStringParam& param : params) {
    // A parameter with a known code replaces the earlier one in its position. Only pointers are
    // stored, so the table passed in must outlive its use here.
    const auto same = std::ranges::find(params_, param.Code, &TConnectionStringParam::Code);
    if (same == params_.end())
      params_.push_back(&param);
    else
      *same = &param;
  }
}

void TConnectionStringBuilder::DeleteParam(TOption code) {
  // Affects this builder alone; FindParamByCode may still find the code in the nested one.
  std::erase_if(params_, [&](const TConnectionStringParam* param) { return param->Code == code; });
}

const TConnectionStringParam* TConnectionStringBuilder::FindParamByCode(TOption code) const {
  // The builder's own parameters hide those of the nested one with the same code.
  const auto found = std::ranges::find(params_, code, &TConnectionStringParam::Code);
  if (found != params_.end()) return *found;
  return nestedBuilder_ ? nestedBuilder_->FindParamByCode(code) : nullptr;
}

const TConnectionStringParam* TConnectionStringBuilder::FindParamByName(
    std::string_view name) const {
  for (const TConnectionStringParam* param : params_)
    if (param->IsNameMatch(name)) return param;
  return nestedBuilder_ ? nestedBuilder_->FindParamByName(name) : nullptr;
}

std::vector<const TConnectionStringParam*> TConnectionStringBuilder::GetAllParams() const {
  std::vector<const TConnectionStringParam*> params = params_;
  if (nestedBuilder_)
    for (const TConnectionStringParam* param : nestedBuilder_->GetAllParams())
      params.push_back(param);
  return params;
}

const TVariant& TConnectionStringBuilder::GetParamDefault(const TConnectionStringParam& param,
                                                          TVariant& changed) const {
  if (!hooks_->OnGetParamDefault) return param.DefaultValue;
  // The hook works on the caller's variable, so the table's default stays as it is. The result may
  // refer to that variable, which must live as long as the result is used.
  changed = param.DefaultValue;
  hooks_->OnGetParamDefault(param.Code, changed);
  return changed;
}

std::string TConnectionStringBuilder::ValueToString(const TConnectionStringParam& param,
                                                    const TVariant& value) const {
  std::string text = param.ValueToString(value);
  if (hooks_->OnAfterValueToString) text = hooks_->OnAfterValueToString(param.Code, text);
  return text;
}

// Reading

TConnectionStringBuilder::TPairs TConnectionStringBuilder::ParseConnectionString(
    std::string_view text) {
  TConnectionStringParser parser(Trim(text));
  TPairs pairs;
  int end;
  do {
    const std::string name = ReadText(parser, lxEqualSign, lxSemicolon, end);
    // An empty piece, as in "a=1;;b=2" or after a last ";", is skipped, while "=5" is an error.
    // The continue goes to the loop condition, so the end of the text is still noticed.
    if (name.empty()) {
      if (end == lxEqualSign) throw EConnectionStringError(daconsts::sconnectparamnamemissing);
      continue;
    }
    // The comparison ignores case, so "Server=a;server=b" is refused.
    if (std::ranges::any_of(pairs, [&](const TPair& p) { return SameTextAscii(p.Name, name); }))
      throw EConnectionStringError(Format(daconsts::sconnectparamaddedtwice, name));
    pairs.push_back({name, UnquoteValue(ReadText(parser, lxSemicolon, lxSemicolon, end))});
  } while (end != lxEnd);
  return pairs;
}

void TConnectionStringBuilder::SetConnectionString(std::string_view text) {
  // Taken before anything changes, because Apply resets options to their defaults before it parses
  // and may fail halfway.
  const std::string previous = GetConnectionString();
  if (text == previous) return;
  try {
    Apply(text);
  } catch (const std::exception& failure) {
    try {
      Apply(previous);
    } catch (const std::exception& second) {
      // If going back fails too, the caller gets both messages; otherwise the first exception is
      // thrown on unchanged.
      throw EConnectionStringError(std::string(failure.what()) + "\r\n" + second.what());
    }
    throw;
  }
}

void TConnectionStringBuilder::Apply(std::string_view text) {
  // Options that the text doesn't name would otherwise keep their values from the previous text.
  ApplyDefaults();
  TPairs pairs = ParseConnectionString(text);
  for (auto* builder = this; builder; builder = builder->nestedBuilder_.get())
    builder->ApplyParamsByPriority(pairs);
  // A second round, after every builder has taken what it knows. In a single round the outer
  // builder could discard a pair that the nested one understands.
  for (auto* builder = this; builder; builder = builder->nestedBuilder_.get())
    builder->ApplyExtraParams(pairs);
  if (!pairs.empty())
    throw EConnectionStringError(Format(daconsts::sconnectparamnameunknown, pairs.front().Name));
}

void TConnectionStringBuilder::ApplyDefaults() {
  // The nested builder goes first, so for a code that both have the outer default wins. A null
  // default leaves the option as it is.
  if (nestedBuilder_) nestedBuilder_->ApplyDefaults();
  for (const TConnectionStringParam* param : params_) {
    TVariant changed;
    const TVariant& value = GetParamDefault(*param, changed);
    if (!value.IsNull()) setProp_(param->Code, value);
  }
}

void TConnectionStringBuilder::ApplyParamsByPriority(TPairs& pairs) {
  // Priority decides before position: in "A=1;B=2", with A normal and B highest, B is set first.
  // Within one priority the order of the text holds.
  for (const auto priority : kPriorities) {
    for (auto pair = pairs.begin(); pair != pairs.end();) {
      const auto param = std::ranges::find_if(params_, [&](const TConnectionStringParam* param) {
        return param->Priority == priority && param->IsNameMatch(pair->Name);
      });
      if (param == params_.end()) {
        ++pair;
      } else {
        ApplyParam(**param, pair->Value);
        pair = pairs.erase(pair);
      }
    }
  }
}

void TConnectionStringBuilder::ApplyParam(const TConnectionStringParam& param,
                                          std::string_view text) {
  try {
    const auto& rewrite = hooks_->OnBeforeStringToValue;
    // The hook sees the text before it is converted, so it can replace a spelling that
    // StringToValue wouldn't take.
    setProp_(param.Code, param.StringToValue(rewrite ? rewrite(param.Code, text) : text));
  } catch (const EConnectionStringError&) {
    throw;
  } catch (const std::exception& failure) {
    // This message may end up in a log or on a screen, so a secret value appears as asterisks.
    const std::string_view shown = param.IsSecret ? "***" : text;
    throw EConnectionStringError(Format(daconsts::sinvalidconnectparamvalue, param.Name, shown) +
                                 "\r\n" + failure.what());
  }
}

void TConnectionStringBuilder::ApplyExtraParams(TPairs& pairs) {
  // A pair for which IgnoreUnknownParam answers true is dropped; what remains makes Apply fail.
  std::erase_if(pairs, [this](const TPair& pair) { return IgnoreUnknownParam(pair); });
}

// Writing

std::string TConnectionStringBuilder::GetConnectionString() const {
  std::string text;
  for (auto* builder = this; builder; builder = builder->nestedBuilder_.get())
    builder->AppendParams(text);
  for (auto* builder = this; builder; builder = builder->nestedBuilder_.get())
    builder->AppendExtraParams(text);
  return text;
}

void TConnectionStringBuilder::AppendParams(std::string& text) const {
  // The order comes from priority and table, not from the text once set, so SetConnectionString
  // applies a reordered text anew.
  for (const auto priority : kPriorities)
    for (const TConnectionStringParam* param : params_)
      if (param->Priority == priority) BuildConnectionString(text, *param);
}

void TConnectionStringBuilder::BuildConnectionString(std::string& text,
                                                     const TConnectionStringParam& param) const {
  try {
    const TVariant value = getProp_(param.Code);
    if (value.IsNull()) return;
    const std::string valueText = ValueToString(param, value);
    // An empty string is still written, as "Name=", when it differs from the default; left out, it
    // would be read back as that default.
    if (valueText.empty() && param.DataType != TConnectionStringParamType::ptString) return;
    const auto isDefault = [&](const TVariant& other) {
      // Compared as text, after the hook, so values of different variant types that are written
      // alike count as equal.
      return valueText == ValueToString(param, other);
    };
    TVariant changed;
    const TVariant& defaultValue = GetParamDefault(param, changed);
    // Without a default the value is always written, since reading would have nothing to restore
    // it from, and the alternatives aren't consulted.
    if (!defaultValue.IsNull() &&
        (isDefault(defaultValue) || std::ranges::any_of(param.AlternativeDefaults, isDefault)))
      return;
    AppendNameValue(text, param.Name, valueText);
  } catch (const EConnectionStringError&) {
    throw;
  } catch (const std::exception& failure) {
    throw EConnectionStringError(Format(daconsts::sconnectparaminternalerror, param.Name) + "\r\n" +
                                 failure.what());
  }
}

std::string TConnectionStringBuilder::QuoteValue(std::string_view value,
                                                 std::string_view quotingChars) {
  // A value that is already well quoted passes unchanged, so it isn't wrapped twice.
  if (!NeedsQuoting(value, quotingChars) || IsWellQuoted(value)) return std::string(value);
  std::string text = "\"";
  // Inner quotes are doubled for UnquoteValue to halve again: a;b"c becomes "a;b""c".
  for (const char c : value) text.append(c == '"' ? 2 : 1, c);
  return text += '"';
}

void TConnectionStringBuilder::AppendNameValue(std::string& text, std::string_view name,
                                               std::string_view value) {
  AppendText(text, std::string(name) + "=" + QuoteValue(value));
}

void TConnectionStringBuilder::AppendText(std::string& text, std::string_view part) {
  // An empty part must not leave a stray separator behind.
  if (part.empty()) return;
  if (!text.empty()) text += ';';
  text += part;
}

}  // namespace vornask
