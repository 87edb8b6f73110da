// The input is what a peer sends before there are keys: to a server, or with a last byte that is
// odd, to a client. Whatever it is, it ends in an alert or waits for more.
#include <chrono>

#include "pubkey/SelfSignedCertificate.h"
#include "tls/ClientHandshakeLayer.h"
#include "tls/ServerHandshakeLayer.h"

using namespace vornask;

namespace {

// Plays one end of a handshake against the input. MakeOptions sets up the end, the last byte picks
// its role, and Receive passes the other bytes through the record layer to the handshake layer.
// Key and certificate are static, so they are made once and not for every input.
TVlSecurityOptions MakeOptions() {
  static const TVlKey key = TVlKey::GenerateEC(TVlECName::secp256r1);
  static const TCertificatePtr certificate = [] {
    const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
    return TVlCertificate::Import(
               MakeSelfSignedCertificate(key, "localhost", now, now + std::chrono::hours(24)))
        ->WithPrivateKey(key);
  }();
  TVlSecurityOptions options;
  options.Protocols = {TVlSSLProtocol::spTls1, TVlSSLProtocol::spTls12, TVlSSLProtocol::spTls13};
  options.CipherSuites = {TVlSSLCipherAlgorithm::caAES_128_GCM_SHA256,
                          TVlSSLCipherAlgorithm::caECDHE_ECDSA_AES_128_GCM_SHA256,
                          TVlSSLCipherAlgorithm::caECDHE_ECDSA_AES_128_CBC_SHA,
                          TVlSSLCipherAlgorithm::caRSA_AES_128_CBC_SHA};
  // The certificate is static and needs no capture, so the callback stays valid after this
  // function returns.
  options.OnGetCertificateChain = [](auto, auto& chain) { chain.push_back(certificate); };
  options.TrustRemoteCertificate = true;
  options.NewSessionTicketDistributedCount = 1;
  return options;
}

// Copies as much as the record layer has space for, then reads all complete records before the
// next piece. With 10 bytes left and space for 4, it takes 4, 4 and 2. Records of other types are
// read and dropped.
void Receive(TRecordLayer& records, THandshakeLayer& layer, TByteView bytes) {
  while (!bytes.empty()) {
    const auto space = records.GetSpace();
    const std::size_t count = std::min(space.size(), bytes.size());
    std::copy_n(bytes.begin(), count, space.begin());
    bytes = bytes.subspan(count);
    records.AddReceived(count);
    while (const auto record = records.ReadRecord()) {
      if (record->Type == TVlContentType::ctHandshake) layer.ProcessHandshakeRecord(record->Text);
      if (record->Type == TVlContentType::ctChangeCipherSpec)
        layer.ProcessChangeCipherSpec(record->Text);
    }
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  TVlSecurityOptions options = MakeOptions();
  options.IsServer = data[size - 1] % 2 == 0;
  // What this end sends goes nowhere, as no peer is there to read it.
  TRecordLayer records([](TByteView) {});
  std::unique_ptr<THandshakeLayer> layer;
  if (options.IsServer)
    layer = std::make_unique<TServerHandshakeLayer>(records, options);
  else
    layer = std::make_unique<TClientHandshakeLayer>(records, options);
  try {
    // Comes before any input, so that the layer is started when the first record reaches it.
    layer->StartHandshake();
    Receive(records, *layer, {data, size - 1});
  } catch (const EVlAlertError&) {
  }
  return 0;
}
