#include "foundation/VlPersistent.h"

#include <cxxabi.h>

#include <cstdlib>
#include <string>
#include <typeinfo>

namespace vornask {
namespace {

// The class name as it stands in the source, without namespaces.
std::string ClassName(const TVlPersistent& object) {
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, nullptr), &std::free);
  const std::string text = name ? name.get() : typeid(object).name();
  return text.substr(text.rfind(':') + 1);
}

}  // namespace

void RaiseAssignError(const TVlPersistent& destination, const TVlPersistent& source) {
  throw EVlError::CreateFmt(TVlErrorCode::seAssignError, ClassName(source), ClassName(destination));
}

}  // namespace vornask
