// Our own server, for clients of every kind.
#pragma once

#include <atomic>
#include <string>

#include "OpenSSLServer.h"
#include "pki/VlStorage.h"
#include "tls/VlSSLServer.h"

namespace vornask {

// The certificate as "own", with its key.
inline void AddCertificate(TVlStorage& storage, const TTestCertificate& certificate,
                           std::string_view name = "own") {
  storage.GetCertificates().Add(name,
                                TVlCertificate::Import(certificate.GetDer())
                                    ->WithPrivateKey(TVlKey::ImportFrom(certificate.GetKeyDer())));
}

// Takes one byte at a time, so that nothing after the newline leaves the connection. The newline
// stays in the result. A result without one means that the stream ended in the middle of a line,
// and an empty one that it ended before another byte came.
inline std::string ReadLine(TQXVio& vio) {
  std::string line;
  std::uint8_t character = 0;
  while (!line.ends_with('\n') && vio.ReadNoWait({&character, 1}) == 1)
    line += static_cast<char>(character);
  return line;
}

inline std::string ReadAll(TQXVio& vio) {
  std::string text;
  while (true) {
    const std::string line = ReadLine(vio);
    if (line.empty()) return text;
    text += line;
  }
}

// Sends each line back, but answers a GET as a web server does.
class TTestServer {
 public:
  explicit TTestServer(const TTestCertificate& certificate = TTestCertificate::RSA()) {
    AddCertificate(Storage, certificate);
    Options.Storage = &Storage;
    Options.CertNameChain = "own";
    Server.AfterSessionConnect = [](TVlSSLServerConnection& session) {
      // An empty line means that the client has left. A blank line still holds its line end and is
      // sent back like another.
      for (std::string line; !(line = ReadLine(session)).empty();) {
        if (!line.starts_with("GET")) {
          session.Write(AsBytes(line));
          continue;
        }
        while (ReadLine(session) != "\r\n") {
        }
        session.Write(AsBytes("HTTP/1.0 200 OK\r\n\r\nIt works\n"));
        // Leaving the handler ends the session, so the client sees the end of the stream after the
        // answer.
        return;
      }
    };
  }
  // And each suite that there is.
  void UseOldVersions() {
    using enum TVlSSLProtocol;
    Options.Protocols = {spSsl3, spTls1, spTls11, spTls12, spTls13};
    Options.CipherSuites.Clear();
    // Goes by number from 1, so a suite placed after the last one here needs a new bound.
    for (int i = 1; i <= static_cast<int>(TVlSSLCipherAlgorithm::caCHACHA20_POLY1305_SHA256); ++i)
      Options.CipherSuites.Add({static_cast<TVlSSLCipherAlgorithm>(i)});
  }
  int Open() {
    Server.Open({.BindAddress = "127.0.0.1"}, Options);
    return Server.GetPort();
  }

  // Options points to it, so it must stand before Server: members are destroyed in reverse order,
  // and the server goes first.
  TVlMemoryStorage Storage;
  TVlSSLServerOptions Options;
  TVlSSLServer Server;
};

}  // namespace vornask
