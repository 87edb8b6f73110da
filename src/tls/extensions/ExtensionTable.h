// What is known of each extension: its class, and the messages of TLS 1.3 that may have it.
#pragma once

#include <memory>
#include <string_view>

#include "tls/extensions/HelloExtension.h"

namespace vornask {

struct TExtensionRow {
  TTLSExtensionType Type;
  std::string_view ClassName;
  std::unique_ptr<TTLSHelloExtension> (*Create)();
  TExtensionPlaces Places;
};

const TExtensionRow& GetExtensionRow(TTLSExtensionType type);
// The row of etGrease for the codes of RFC 8701, that of etUnknown for codes without a class.
const TExtensionRow& FindExtensionRow(std::uint16_t code);

}  // namespace vornask
