// An object identifier with the name under which people know it.
#pragma once

#include <string>
#include <string_view>

namespace vornask {

class TVlOId {
 public:
  TVlOId() = default;
  explicit TVlOId(std::string value) : value_(std::move(value)) {}

  const std::string& GetValue() const { return value_; }  // 2.5.4.3
  void SetValue(std::string_view value);
  std::string_view GetName() const;  // CN; the value if it has no name
  // Also sets the value, if the name is known.
  void SetName(std::string_view name);
  // Whether it is meant by a value or a name, in either case.
  bool IsCalled(std::string_view valueOrName) const;

  friend bool operator==(const TVlOId& a, const TVlOId& b) { return a.value_ == b.value_; }

 private:
  std::string value_;
  std::string ownName_;  // one that no table knows
};

}  // namespace vornask
