// For clean-up that has to run to its end: every step is tried, and the first failure is reported
// afterwards.
#pragma once

#include <exception>

namespace vornask {

class TFirstError {
 public:
  template <class Step>
  bool Try(Step&& step) {
    try {
      step();
      return true;
    } catch (const std::exception&) {
      if (!first_) first_ = std::current_exception();
      return false;
    }
  }
  void Rethrow() const {
    if (first_) std::rethrow_exception(first_);
  }

 private:
  std::exception_ptr first_;
};

}  // namespace vornask
