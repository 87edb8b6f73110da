#include "python/PythonConnectionStringBuilder.h"

#include <algorithm>
#include <utility>

#include "foundation/Text.h"
#include "python/PythonSequence.h"
#include "python/PythonValue.h"

namespace vornask {
namespace {

constexpr std::string_view kTimeKinds[] = {"tkLocal", "tkUTC"};

const TConnectionStringParams& PythonParams() {
  using enum TConnectionStringParamType;
  static const TConnectionStringParams params = {
      {.Priority = ppLow,
       .Name = "DisablePooling",
       .Synonyms = {"disable_pooling"},
       .Code = prDisablePooling,
       .DataType = ptBoolean,
       .DefaultValue = false},
      {.Priority = ppLow,
       .Name = "PoolId",
       .Synonyms = {"pool_id"},
       .Code = prPoolId,
       .DataType = ptInteger,
       .DefaultValue = 0},
      {.Name = "Autocommit", .Code = prAutocommit, .DataType = ptBoolean, .DefaultValue = true},
      {.Name = "TimeKind",
       .Code = prTimeKind,
       .DataType = ptEnumeration,
       .DefaultValue = 0,
       .EnumNames = kTimeKinds,
       .EnumPrefix = "tk"},
  };
  return params;
}

}  // namespace

TPythonConnectionStringBuilder::TPythonConnectionStringBuilder(TGetPropProc getProp,
                                                               TSetPropProc setProp,
                                                               bool supportsAutocommit)
    : TConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
  AddParams(PythonParams());
  if (!supportsAutocommit) DeleteParam(prAutocommit);
}

bool TPythonConnectionStringBuilder::IgnoreUnknownParam(const TPair& pair) const {
  static constexpr std::string_view kCommonNames[] = {"DSN",  "HOST",     "PORT",
                                                      "USER", "PASSWORD", "DATABASE"};
  return pair.Value.empty() && std::ranges::any_of(kCommonNames, [&](std::string_view name) {
           return SameTextAscii(pair.Name, name);
         });
}

void AppendKeywords(std::string& text, PyObject* keywords) {
  if (!keywords) return;
  const TPythonSequence values(keywords);  // the dictionary can be the caller's, and change
  for (Py_ssize_t i = 0; i < values.Count(); ++i)
    TConnectionStringBuilder::AppendNameValue(text, TextView(values.GetKey(i)),
                                              ObjectToText(values.GetItem(i)));
}

}  // namespace vornask
