/*
 * Writes and reads the two hellos up to their extensions. Both begin with version, random and
 * session id, which WriteStart and ReadStart share; after them a client lists suites and
 * compressions where a server names one of each. Reading leaves the reader at the extensions, for
 * the caller to go on from there.
 */
#include "tls/handshake/HelloMessages.h"

#include <algorithm>

namespace vornask {
namespace {

constexpr std::uint8_t kNoCompression = 0;

void CheckCompression(bool isNone) {
  if (!isNone)
    SendAlert(TVlAlertDescription::adIllegalParameter, TVlErrorCode::seVerifyCompressAlgFailed);
}

template <class Hello>
void WriteStart(TByteWriter& writer, const Hello& hello) {
  writer.Write(hello.Version);
  writer.WriteBytes(hello.Random);
  writer.WriteVector(1, [&] { writer.WriteBytes(hello.SessionId); });
}

template <class Hello>
Hello ReadStart(TByteReader& reader) {
  constexpr std::size_t kMaxSessionId = 32;
  Hello hello;
  hello.Version = reader.Read<std::uint16_t>();
  const TByteView random = reader.ReadBytes(hello.Random.size());
  std::copy(random.begin(), random.end(), hello.Random.begin());
  // The length byte could claim up to 255, so the id is checked against the 32 bytes that TLS
  // permits before it is kept.
  const TByteView id = reader.ReadBytes(reader.Read<std::uint8_t>());
  if (id.size() > kMaxSessionId) RaiseInvalidMessage();
  hello.SessionId.assign(id.begin(), id.end());
  return hello;
}

}  // namespace

void TClientHello::Write(TByteWriter& writer) const {
  WriteStart(writer, *this);
  // The length counts bytes, not suites: three suites are written behind 00 06.
  writer.WriteVector(2, [&] {
    for (const std::uint16_t suite : CipherSuites) writer.Write(suite);
  });
  writer.WriteVector(1, [&] { writer.Write(kNoCompression); });
}

TClientHello TClientHello::Read(TByteReader& reader) {
  auto hello = ReadStart<TClientHello>(reader);
  TByteReader suites = reader.ReadPart(reader.Read<std::uint16_t>());
  while (!suites.AtEnd()) hello.CipherSuites.push_back(suites.Read<std::uint16_t>());
  // "None" may stand anywhere in the client's list, next to others that are ignored; a list
  // without it, even an empty one, is refused.
  CheckCompression(ByteInArray(kNoCompression, reader.ReadBytes(reader.Read<std::uint8_t>())));
  return hello;
}

void TServerHello::Write(TByteWriter& writer) const {
  WriteStart(writer, *this);
  writer.Write(CipherSuite);
  writer.Write(kNoCompression);
}

TServerHello TServerHello::Read(TByteReader& reader) {
  auto hello = ReadStart<TServerHello>(reader);
  hello.CipherSuite = reader.Read<std::uint16_t>();
  // A server picks a single method, so here the byte itself has to be "none".
  CheckCompression(reader.Read<std::uint8_t>() == kNoCompression);
  return hello;
}

}  // namespace vornask
