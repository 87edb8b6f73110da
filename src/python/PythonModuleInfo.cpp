#include "python/PythonModuleInfo.h"

#include <algorithm>

#include "foundation/Text.h"

namespace vornask {

std::string TPythonModuleInfo::GetShortName() const {
  std::string name = LowerAscii(GetProductName());
  std::erase(name, ' ');
  return name;
}

std::string TPythonModuleInfo::GetProductPath() const { return "python/" + GetShortName(); }

std::string TPythonModuleInfo::GetProductTitle() const {
  return "Python Connector for " + GetProductName();
}

std::string TPythonModuleInfo::GetFullProductTitle() const { return "Tarnel " + GetProductTitle(); }

std::string TPythonModuleInfo::GetHomepage() const {
  return "https://www.tarnel.example/" + GetProductPath();
}

std::string TPythonModuleInfo::GetModuleDoc() const {
  return GetFullProductTitle() + "\r\n\r\n" + GetDescription() +
         "\r\n\r\nVersion: " + GetVersion() + "\r\n\r\nHomepage:\r\n    " + GetHomepage();
}

}  // namespace vornask
