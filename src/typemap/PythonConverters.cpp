/*
 * Converts the two kinds of time to text and back, reading with ToMoment and writing with
 * MomentToText and Store. Registration enters every pair of types in both directions with the same
 * two procedures.
 */
#include "typemap/PythonConverters.h"

#include <string>
#include <type_traits>

#include "foundation/QXTimeStamp.h"
#include "foundation/Text.h"
#include "typemap/Moments.h"
#include "typemap/Texts.h"

namespace vornask {
namespace {

TConvertStatus TextToTime(TConvertInfo& info) {
  const auto [moment, status] = ToMoment(info.Source.ToText(), info);
  const bool success = status == TConvertStatus::csSuccess;
  // With AllowTruncation, unreadable text sets the target to the null time stamp, though the
  // status still tells of the failure. Without it, the target isn't touched.
  if (success || info.AllowTruncation) info.Target = success ? moment : NullSQLTimeStamp;
  return status;
}

// The time as a time stamp shows it behind its date.
template <class Text>
TConvertStatus TimeToText(TConvertInfo& info) {
  TSQLTimeStamp moment = *info.Source.GetIf<TSQLTimeStamp>();
  // Whatever date the value carries must not fail the check, so a valid one replaces it.
  moment.Year = kDayZero.Year, moment.Month = kDayZero.Month, moment.Day = kDayZero.Day;
  if (!IsValidSQLTimeStamp(moment)) return TConvertStatus::csInvalidDateTimeValue;
  std::string text = MomentToText(moment, dkSQLTimeStamp, info);
  // "1899-12-30 10:00:00.123" becomes "10:00:00.123". Without a blank, npos + 1 is 0 and nothing
  // is erased.
  text.erase(0, text.find(' ') + 1);

  TConvertStatus status;
  if constexpr (std::is_same_v<Text, std::u16string>)
    status = Store(info, Utf8ToUtf16(text));
  else
    status = Store(info, std::move(text));
  return status == TConvertStatus::csStringTruncated ? TConvertStatus::csValueOverflow : status;
}

}  // namespace

void RegisterPythonConverters(TConverterManager& manager) {
  const auto add = [&](TDataType time, TDataType text, TConvertProc toText) {
    manager.AddOnDemandConverter({time, text, toText, TextToTime});
    manager.AddOnDemandConverter({text, time, TextToTime, toText});
  };
  add(dkPythonTime, dkString, TimeToText<std::string>);
  add(dkPythonTimeStamp, dkString, TimeToText<std::string>);
  add(dkPythonTimeStamp, dkWideString, TimeToText<std::u16string>);
}

}  // namespace vornask
