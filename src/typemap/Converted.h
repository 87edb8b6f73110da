// What a rule of conversion answers: the nearest value of the other kind, and how near it is. Rules
// are plain functions; whether an inexact value is stored is decided in one place, by the
// converter.
#pragma once

#include "typemap/Convert.h"

namespace vornask {

template <class T>
struct TConverted {
  T Value{};
  TConvertStatus Status = TConvertStatus::csSuccess;
};

// Of two steps, the first that failed.
constexpr TConvertStatus FirstFailure(TConvertStatus first, TConvertStatus second) {
  return first != TConvertStatus::csSuccess ? first : second;
}

}  // namespace vornask
