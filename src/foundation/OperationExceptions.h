// Failures of arguments, data and operations, as the transport and its neighbours raise them.
#pragma once

#include <exception>
#include <string>
#include <vector>

#include "foundation/Exceptions.h"

namespace vornask {

class ArgumentException : public Exception {
 public:
  using Exception::Exception;
  ArgumentException() : Exception("") {}
};

class EArgumentException : public Exception {
 public:
  using Exception::Exception;
};

class EArgumentOutOfRangeException : public EArgumentException {
 public:
  using EArgumentException::EArgumentException;
};

// Input that is malformed.
class InvalidDataException : public Exception {
 public:
  using Exception::Exception;
};

// An operation that isn't allowed in the current state.
class InvalidOperationException : public Exception {
 public:
  using Exception::Exception;
};

class NotSupportedException : public Exception {
 public:
  using Exception::Exception;
};

class JSONException : public Exception {
 public:
  using Exception::Exception;
};

class OperationCanceledException : public Exception {
 public:
  using Exception::Exception;
};

// Several failures at once; its message has a line for each that has one.
class AggregateException : public Exception {
 public:
  explicit AggregateException(std::vector<std::exception_ptr> exceptions);

  const std::vector<std::exception_ptr> InnerExceptions;
};

}  // namespace vornask
