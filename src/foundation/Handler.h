// What an owner wants to be told, or is asked.
#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

namespace vornask {

template <class Signature>
class THandler;

// A function that may replace or clear its handler while it runs: what it holds lives until it has
// returned. Copies are one handler, which remembers what it counted. Calling an empty one does
// nothing and gives an empty result.
template <class Result, class... Parameters>
class THandler<Result(Parameters...)> {
  using TFunction = std::function<Result(Parameters...)>;

 public:
  THandler() = default;
  template <class Function>
  requires(!std::is_same_v<std::remove_cvref_t<Function>, THandler>) THandler(Function&& given) {
    if (TFunction function(std::forward<Function>(given)); function)
      function_ = std::make_shared<TFunction>(std::move(function));
  }

  explicit operator bool() const { return function_ != nullptr; }
  Result operator()(Parameters... arguments) const {
    const auto running = function_;
    return running ? (*running)(std::forward<Parameters>(arguments)...) : Result();
  }
  // Another handler, which goes on from here by itself.
  THandler Clone() const { return function_ ? THandler(*function_) : THandler(); }

 private:
  std::shared_ptr<TFunction> function_;
};

}  // namespace vornask
