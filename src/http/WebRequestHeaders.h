// The headers of answers, and those of a request that have no member of their own.
#pragma once

#include <string>
#include <string_view>

#include "foundation/Handler.h"
#include "http/mime/VlHeaderList.h"

namespace vornask {

class TVlWebHeaderCollection : public TStrValueStringList {
 public:
  std::string WriteHeaders() const { return GetHeaderText(*this); }  // as they are sent
  // For storing: name=value
  std::string GetText() const { return GetTextWithSeparator(*this, "="); }
  void SetText(std::string_view text) { SetNameValueText(*this, text); }
};

class TVlWebRequestHeaderCollection final : public TVlWebHeaderCollection {
 public:
  // Decides instead of the rule that headers with a member are refused; throws for those it doesn't
  // want.
  THandler<void(std::string_view name, std::string_view value)> OnCheckNewStrValue;

 protected:
  void CheckItem(std::string_view name, const std::string& value) override;
};

}  // namespace vornask
