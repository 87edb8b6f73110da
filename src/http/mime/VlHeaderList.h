// Blocks of headers, and properties that read and write them.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ValueStringList.h"

namespace vornask {

// Header lines: "Host: a". ArgumentException for a line break, unless a blank behind it continues
// the line: what follows would pass for another header.
std::string GetHeaderText(const TStrValueStringList& headers);
std::string GetTextWithSeparator(const TStrValueStringList& headers, std::string_view separator);
// Lines of "Host=a" in place of what is there; one without "=" is a name.
void SetNameValueText(TStrValueStringList& headers, std::string_view text);

class TVlHeaderList : public TStrValueStringList {
 public:
  TVlHeaderList() = default;

  // An empty value removes the header.
  void SetValue(std::string_view name, std::string value);

  std::string GetHeaderText() const { return vornask::GetHeaderText(*this); }
  std::string GetNameValueText() const { return GetTextWithSeparator(*this, "="); }
  void SetNameValueText(std::string_view text) { vornask::SetNameValueText(*this, text); }
  std::string GetLine(int index) const { return GetName(index) + ": " + GetValueFromIndex(index); }
};

// A header as a member of its list: reads the value, empty when absent, and writes it.
class THeaderText {
 public:
  THeaderText(TVlHeaderList& list, const char* name) : list_(list), name_(name) {}
  THeaderText(const THeaderText&) = delete;

  operator std::string() const { return list_.GetValue(name_); }
  THeaderText& operator=(std::string value) {
    list_.SetValue(name_, std::move(value));
    return *this;
  }
  THeaderText& operator=(const THeaderText& other) { return *this = std::string(other); }

 private:
  TVlHeaderList& list_;
  const char* const name_;
};

}  // namespace vornask
