#include "foundation/OperationExceptions.h"

#include <utility>

namespace vornask {
namespace {

std::string MessageOf(const std::exception_ptr& exception) {
  try {
    std::rethrow_exception(exception);
  } catch (const std::exception& error) {
    return error.what();
  } catch (...) {
    return "Unknown error";
  }
}

std::string JoinMessages(const std::vector<std::exception_ptr>& exceptions) {
  std::string text;
  for (const std::exception_ptr& exception : exceptions) {
    if (!text.empty()) text += "\r\n";
    text += MessageOf(exception);
  }
  return text;
}

}  // namespace

AggregateException::AggregateException(std::vector<std::exception_ptr> exceptions)
    : Exception(JoinMessages(exceptions)), InnerExceptions(std::move(exceptions)) {}

}  // namespace vornask
