#include "python/PythonConnectionStringBuilder.h"

#include <algorithm>
#include <utility>

#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr std::string_view kTimeKinds[] = {"tkLocal", "tkUTC"};

}  // namespace

TPythonConnectionStringBuilder::TPythonConnectionStringBuilder(TGetPropProc getProp,
                                                               TSetPropProc setProp,
                                                               bool supportsAutocommit)
    : TConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
  using enum TConnectionStringParamType;
  AddParam({.Priority = ppLow,
            .Name = "DisablePooling",
            .Synonyms = {"disable_pooling"},
            .Code = prDisablePooling,
            .DataType = ptBoolean,
            .DefaultValue = false});
  AddParam({.Priority = ppLow,
            .Name = "PoolId",
            .Synonyms = {"pool_id"},
            .Code = prPoolId,
            .DataType = ptInteger,
            .DefaultValue = 0});
  if (supportsAutocommit)
    AddParam(
        {.Name = "Autocommit", .Code = prAutocommit, .DataType = ptBoolean, .DefaultValue = true});
  AddParam({.Name = "TimeKind",
            .Code = prTimeKind,
            .DataType = ptEnumeration,
            .DefaultValue = 0,
            .EnumNames = kTimeKinds,
            .EnumPrefix = "tk"});
}

bool TPythonConnectionStringBuilder::IgnoreUnknownParam(const TPair& pair) const {
  static constexpr std::string_view kCommonNames[] = {"DSN",  "HOST",     "PORT",
                                                      "USER", "PASSWORD", "DATABASE"};
  return pair.Value.empty() && std::ranges::any_of(kCommonNames, [&](std::string_view name) {
           return SameTextAscii(pair.Name, name);
         });
}

}  // namespace vornask
