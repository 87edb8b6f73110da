// Owns one reference to a Python object.
#pragma once

#include <unistd.h>

#include <exception>
#include <utility>

#include "python/PythonApi.h"

namespace vornask {

// A Python call failed and has set the interpreter's error indicator, which says it all.
class EPythonErrorSet : public std::exception {};

// Makes a call during which Python code may run: a user's iterator, a finalizer that the garbage
// collector calls. There the interpreter, when it ends, stops daemon threads by unwinding their
// stacks, and the destructors on the way would use Python without its lock. So a thread stays here
// then, until the process is gone.
template <class Call>
auto CallPython(Call&& call) {
  try {
    return call();
  } catch (...) {  // only the unwinding: no exception comes out of Python's C code
    for (;;) pause();
  }
}

class PyRef {
 public:
  PyRef() = default;
  explicit PyRef(PyObject* owned) : object_(owned) {}  // takes over the reference
  static PyRef Share(PyObject* borrowed) {
    Py_XINCREF(borrowed);
    return PyRef(borrowed);
  }
  // Takes over the result of a Python call; EPythonErrorSet when that failed.
  static PyRef Check(PyObject* owned) {
    if (!owned) throw EPythonErrorSet();
    return PyRef(owned);
  }
  // Makes the call itself, as CallPython does.
  template <class Function, class... Args>
  static PyRef Call(Function function, Args... args) {
    return Check(CallPython([&] { return function(args...); }));
  }

  PyRef(const PyRef& other) : PyRef(Share(other.object_)) {}
  PyRef(PyRef&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  PyRef& operator=(PyRef other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~PyRef() {
    if (object_) CallPython([this] { Py_DECREF(object_); });
  }

  PyObject* Get() const { return object_; }
  PyObject* Release() { return std::exchange(object_, nullptr); }  // for the caller to own
  explicit operator bool() const { return object_ != nullptr; }

 private:
  PyObject* object_ = nullptr;
};

// What a function that Python calls returns to say "this object, one reference more".
inline PyObject* NewRef(PyObject* object) { return PyRef::Share(object).Release(); }

}  // namespace vornask
