// The headers of a request that have no member of their own.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "foundation/ValueStringList.h"

namespace vornask {

class TVlWebRequestHeaderCollection final : public TStrValueStringList {
 public:
  // Decides instead of the rule that headers with a member are refused; throws for those it doesn't
  // want.
  std::function<void(std::string_view name, std::string_view value)> OnCheckNewStrValue;

 protected:
  void CheckItem(std::string_view name, const std::string& value) override;
};

}  // namespace vornask
