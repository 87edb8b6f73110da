// Reads the input as the hellos and the key exchange that open a TLS session, before anybody knows
// who sends them. The first byte chooses the message.
#include <cstdlib>

#include "tls/extensions/TLSHelloExtensions.h"
#include "tls/handshake/HelloMessages.h"
#include "tls/handshake/tls12/KeyExchangeMessages.h"

using namespace vornask;

namespace {

// What was understood must come out the same when it is written and read once more.
void ReadExtensionsTwice(TByteReader& reader, TExtensionPlace place) {
  TTLSHelloExtensions extensions;
  extensions.ReadExtensions(reader, place);
  TByteWriter once, twice;
  extensions.WriteExtensions(once, place, TVlSSLProtocol::spTls12);
  TByteReader again(once.Bytes, RaiseInvalidMessage);
  extensions.ReadExtensions(again, place);
  extensions.WriteExtensions(twice, place, TVlSSLProtocol::spTls12);
  if (once.Bytes != twice.Bytes) std::abort();
}

void ReadKeyExchange(TByteReader& reader, TVlSSLCipherAlgorithm suite) {
  TTLSSupportedGroupsExtension offered;
  offered.AddGroup(TVlKExNamedGroupType::kex_x25519);
  offered.AddGroup(TVlKExNamedGroupType::kex_secp256r1);
  const auto& params = TCipherSuites::Get(suite);
  // Large primes would only take long.
  const auto exchange = TServerKeyExchange::Read(reader, params, &offered, 64);
  TByteWriter answer;
  WriteClientKeyExchange(answer, params, *exchange.Agreement, exchange.ServerValue);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  TByteReader reader({data + 1, size - 1}, RaiseInvalidMessage);
  constexpr int kPlaces = static_cast<int>(TExtensionPlace::NewSessionTicket) + 1;
  try {
    const int message = data[0] % (kPlaces + 2);
    if (message < kPlaces) {
      const auto place = static_cast<TExtensionPlace>(message);
      if (place == TExtensionPlace::ClientHello) TClientHello::Read(reader);
      if (place == TExtensionPlace::ServerHello) TServerHello::Read(reader);
      ReadExtensionsTwice(reader, place);
    } else {
      ReadKeyExchange(reader, message == kPlaces
                                  ? TVlSSLCipherAlgorithm::caECDHE_RSA_AES_128_GCM_SHA256
                                  : TVlSSLCipherAlgorithm::caDHE_RSA_AES_128_CBC_SHA);
    }
  } catch (const EVlAlertError&) {
  }
  return 0;
}
