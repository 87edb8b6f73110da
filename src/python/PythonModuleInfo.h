// The texts that identify the module.
#pragma once

#include <string>

namespace vornask {

class TPythonModuleInfo {
 public:
  virtual ~TPythonModuleInfo() = default;

  virtual std::string GetModuleName() const = 0;
  virtual std::string GetProductName() const = 0;
  virtual std::string GetVersion() const = 0;
  virtual std::string GetDescription() const = 0;
  virtual std::string GetShortName() const;    // the product name in lower case without blanks
  virtual std::string GetProductPath() const;  // of the product's page, below the maker's address

  std::string GetProductTitle() const;
  std::string GetFullProductTitle() const;  // with the maker's name
  std::string GetHomepage() const;
  std::string GetModuleDoc() const;
};

}  // namespace vornask
