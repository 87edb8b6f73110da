// Calls handlers that may replace or clear themselves.
#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

namespace vornask {

// Nothing, or an empty result, if there is none. What the handler holds lives until it has
// returned, and later calls find it as this one leaves it: a plain copy would forget what it
// counted.
template <class Result, class... Parameters>
Result CallHandler(std::function<Result(Parameters...)>& handler,
                   std::type_identity_t<Parameters>... arguments) {
  using THandler = std::function<Result(Parameters...)>;
  struct TShared {
    std::shared_ptr<THandler> Handler;
    Result operator()(Parameters... given) const {
      return (*Handler)(std::forward<Parameters>(given)...);
    }
  };
  if (!handler) return Result();
  if (!handler.template target<TShared>())
    handler = TShared{std::make_shared<THandler>(std::move(handler))};
  const auto running = handler.template target<TShared>()->Handler;
  return (*running)(std::forward<Parameters>(arguments)...);
}

}  // namespace vornask
