// The root of all exceptions of the system and its first branches. An area derives its own classes
// from these; a class is told apart by its type, never by its text.
#pragma once

#include <cstdint>
#include <source_location>
#include <stdexcept>
#include <string>
#include <string_view>

namespace vornask {

class Exception : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
  explicit Exception(std::string_view message) : std::runtime_error(std::string(message)) {}
  std::string Message() const { return what(); }
  const char* what() const noexcept override {
    return placed_.empty() ? std::runtime_error::what() : placed_.c_str();
  }

  // Puts in front where it happened. For a catch block that throws it on.
  void AddPlace(std::string_view place) { placed_ = std::string(place) + " " + what(); }

 private:
  std::string placed_;  // the message with its places
};

// A value that can't be converted: text that is no number, a day that doesn't exist.
class EConvertError : public Exception {
 public:
  using Exception::Exception;
};

// A variant asked for a type that it can't become.
class EVariantError : public Exception {
 public:
  EVariantError() : Exception("Invalid variant type cast") {}
};

// An index or position outside its list, array or stream.
class ERangeError : public Exception {
 public:
  using Exception::Exception;
};

// A file or stream that can't be opened, read or written.
class EStreamError : public Exception {
 public:
  using Exception::Exception;
};

// A broken precondition. It is thrown and never ends the host's process.
class EAssertionFailed : public Exception {
 public:
  using Exception::Exception;
};

// Base of the data-access errors, which reach Python with their code.
class EQXError : public Exception {
 public:
  EQXError(std::int32_t code, std::string_view message) : Exception(message), ErrorCode(code) {}
  std::int32_t ErrorCode;
};

// Throws EAssertionFailed with "message (file, line n)".
[[noreturn]] void AssertionFailed(std::string_view message,
                                  std::source_location where = std::source_location::current());

// Checks a precondition in every build.
inline void Assert(bool condition, std::string_view message = "Assertion failure",
                   std::source_location where = std::source_location::current()) {
  if (!condition) [[unlikely]]
    AssertionFailed(message, where);
}

}  // namespace vornask
