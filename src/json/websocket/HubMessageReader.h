// The records of the JSON hub protocol as messages.
#pragma once

#include <memory>
#include <string_view>

#include "json/websocket/VlSignalRProtocol.h"

namespace vornask {

// As the member "type" tells them, from 1 on.
enum THubMessageType {
  hmInvocation = 1,
  hmStreamItem,
  hmCompletion,
  hmStreamInvocation,
  hmCancelInvocation,
  hmPing,
  hmClose
};

// Null for a type that isn't among them. InvalidDataException for what is no message.
std::unique_ptr<TVlHubMessage> ReadHubMessage(std::string_view text, IVlInvocationBinder& binder);

}  // namespace vornask
