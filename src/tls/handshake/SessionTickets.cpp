/*
 * Packs a session into a ticket of fixed layout and opens it again. The state is encrypted first
 * and the MAC is taken over the result, so reading compares the MAC before it decrypts anything.
 * WriteState and ReadState have to agree on the order and size of each field, since nothing in the
 * state marks them. Handlers in the options can replace either direction as a whole, or only the
 * source of the keys.
 */
#include "tls/handshake/SessionTickets.h"

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "tls/handshake/TicketKeys.h"

namespace vornask {

namespace {

// A ticket: the name of its key, an IV, the state in 8 blocks of AES, and a MAC over all of it.
constexpr std::size_t kNameSize = TTicketKey::kNameSize, kIVSize = 16, kStateSize = 128,
                      kMacSize = 32;
constexpr std::size_t kMacAt = kNameSize + kIVSize + kStateSize;
constexpr std::size_t kTicketSize = kMacAt + kMacSize;

// The fields fill the state exactly: time 4, age 4, nonce 8, protocol 1, suite 2, master secret
// flag 1, id 1 + 32, secret 1 + 48, digest 25 and a last zero make 128. Who adds a field must make
// room for it here or raise kStateSize by whole blocks.
constexpr std::size_t kNonceSize = 8, kMaxSessionId = 32, kMaxSecret = 48, kDigestSize = 25;

// RFC 8446, 4.6.1: no longer than seven days.
std::chrono::seconds GetLifetime(const TVlSecurityOptions& options) {
  // 600 seconds stay as they are, ten days become seven. DecodeTicket applies it too, so a shorter
  // lifetime in the options also holds for tickets that are already out.
  return std::min<std::chrono::seconds>(options.NewSessionTicketLifetime, std::chrono::days(7));
}

TBytes ComputeMac(TByteView ticket, TByteView password) {
  // Takes only the part before the MAC, so it gives the same for a ticket in the making and for a
  // finished one.
  return CipherFactory::CreateHMAC(TVlHashAlgorithm::haSHA2_256, password)
      ->ComputeHash(ticket.first(kMacAt));
}

std::unique_ptr<TSymmetricAlgorithm> CreateCipher(TByteView ticket, TByteView password) {
  // Needs no more of the ticket than name and IV, which is all there is when a new one is
  // encrypted.
  return CipherFactory::CreateCipher(TCipherKind::AES, TCipherMode::cmCBC, password,
                                     ticket.subspan(kNameSize, kIVSize));
}

TBytes HashCertificate(TByteView certificate) {
  TBytes digest = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA2_256)->ComputeHash(certificate);
  // The state has room for 25 of the 32 bytes. Both sides cut here, so the comparison in ReadState
  // holds.
  digest.resize(kDigestSize);
  return digest;
}

// A field takes the same room whatever it holds: an id of 20 bytes becomes the length 20, the id
// and 12 zeros, 33 bytes in all. A longer value is refused, since it would shift all that follows.
void WriteField(TByteWriter& writer, TByteView value, std::size_t size) {
  if (value.size() > size) throw EVlError(TVlErrorCode::seInternalError);
  writer.Write(static_cast<std::uint8_t>(value.size()));
  writer.WriteBytes(value);
  writer.WriteBytes(TBytes(size - value.size()));
}

TByteView ReadField(TByteReader& reader, std::size_t size) {
  const std::size_t used = reader.Read<std::uint8_t>();
  // Takes the whole field from the reader, zeros included, so the next one starts in the right
  // place. The length is read within that part and can't reach beyond it.
  return reader.ReadPart(size).ReadBytes(used);
}

TBytes WriteState(const TVlSSLSessionInfo& session, const TVlNewSessionTicket& ticket,
                  TByteView serverCertificate) {
  TByteWriter writer;
  writer.Write(static_cast<std::uint32_t>(ticket.CreationTime.time_since_epoch().count()));
  writer.Write(ticket.AgeAdd);
  writer.WriteBytes(ticket.Nonce);
  writer.Write(static_cast<std::uint8_t>(session.Protocol));
  writer.Write(TCipherSuites::Get(session.CipherAlgorithm).Code);
  writer.Write<std::uint8_t>(session.ExtendedMasterSecret);
  WriteField(writer, session.SessionId, kMaxSessionId);
  WriteField(writer, session.MasterSecret, kMaxSecret);
  writer.WriteBytes(HashCertificate(serverCertificate));
  writer.Write<std::uint8_t>(0);
  return std::move(writer.Bytes);
}

std::optional<TVlSSLSessionInfo> ReadState(TByteReader reader, TByteView serverCertificate,
                                           std::chrono::seconds lifetime,
                                           std::chrono::sys_seconds now) {
  const std::chrono::sys_seconds created{std::chrono::seconds(reader.Read<std::uint32_t>())};
  // A time ahead of our clock is refused as well. With a lifetime of 600 seconds, a ticket of
  // exactly that age is still good and one of 601 isn't.
  if (created > now || now - created > lifetime) return {};
  reader.Read<std::uint32_t>();  // what hides the age on the way; our clock knows it better
  TVlSSLSessionInfo session;
  const TByteView nonce = reader.ReadBytes(kNonceSize);
  session.TicketNonce.assign(nonce.begin(), nonce.end());
  session.Protocol = static_cast<TVlSSLProtocol>(reader.Read<std::uint8_t>());
  session.CipherAlgorithm = TCipherSuites::CodeToCipherSuite(reader.Read<std::uint16_t>());
  session.ExtendedMasterSecret = reader.Read<std::uint8_t>() != 0;
  const TByteView id = ReadField(reader, kMaxSessionId), secret = ReadField(reader, kMaxSecret);
  session.SessionId.assign(id.begin(), id.end());
  session.MasterSecret.assign(secret.begin(), secret.end());
  // Even a genuine ticket is of no use with a suite that isn't known, without a secret, or under
  // another certificate of the server.
  if (session.CipherAlgorithm == TVlSSLCipherAlgorithm::caNone || secret.empty() ||
      !std::ranges::equal(reader.ReadBytes(kDigestSize), HashCertificate(serverCertificate)))
    return {};
  return session;
}

}  // namespace

TVlNewSessionTicket CreateNewSessionTicket(TVlSSLSessionInfo& session, TByteView serverCertificate,
                                           const TVlSecurityOptions& options,
                                           std::chrono::sys_seconds now) {
  TVlNewSessionTicket ticket;
  ticket.CreationTime = now;
  ticket.Lifetime = GetLifetime(options);
  std::array<std::uint8_t, 4> ageAdd;
  TVlRandom::Random(ageAdd);
  ticket.AgeAdd = Marshal::Read<std::uint32_t>(ageAdd);
  ticket.Nonce = TBytes(kNonceSize);
  // The nonce is zeros but for its last byte, taken from a counter that lives in the caller's
  // session; that is why the session isn't const.
  ticket.Nonce.back() = static_cast<std::uint8_t>(session.TicketCounter++);
  if (options.OnCreateNewSessionTicket) {
    // The handler finds the times, AgeAdd and nonce filled in. What it leaves in the ticket goes
    // out without our seal.
    options.OnCreateNewSessionTicket(session, ticket);
    return ticket;
  }

  const TTicketKey key = options.OnGetTicketNameAndPassword
                             ? options.OnGetTicketNameAndPassword()
                             : TTicketKeys::Shared().GetTicketKeys(now);
  // The name has no length in the ticket, so another size would move the IV, the state and the
  // MAC.
  if (key.Name.size() != kNameSize) throw EVlError(TVlErrorCode::seInternalError);
  TBytes& bytes = ticket.Ticket;
  bytes = key.Name;
  bytes.resize(kNameSize + kIVSize);
  // A fresh IV for each ticket. It must be in place before CreateCipher reads it from there.
  TVlRandom::Random(std::span(bytes).subspan(kNameSize));
  TBytes state = WriteState(session, ticket, serverCertificate);
  CreateCipher(bytes, key.Password)->Encrypt(state);
  bytes.insert(bytes.end(), state.begin(), state.end());
  // Comes after the encrypted state is appended, because the MAC covers that too.
  const TBytes mac = ComputeMac(bytes, key.Password);
  bytes.insert(bytes.end(), mac.begin(), mac.end());
  return ticket;
}

std::optional<TVlSSLSessionInfo> DecodeTicket(TByteView ticket, TByteView serverCertificate,
                                              const TVlSecurityOptions& options,
                                              std::chrono::sys_seconds now) {
  // The owner's handler decides alone: neither the lifetime nor the certificate is checked here.
  if (options.OnDecodeTicket) return options.OnDecodeTicket(ticket);
  if (ticket.size() < kTicketSize) return {};
  const TByteView name = ticket.first(kNameSize);
  const std::optional<TTicketKey> key = options.OnGetPasswordByTicketName
                                            ? options.OnGetPasswordByTicketName(name)
                                            : TTicketKeys::Shared().GetTicketKeyByName(name);
  // An unknown name or a wrong MAC ends it here, so only bytes sealed under this key reach the
  // cipher and ReadState.
  if (!key || !EqualSecrets(ComputeMac(ticket, key->Password), ticket.subspan(kMacAt, kMacSize)))
    return {};
  const TByteView sealed = ticket.subspan(kNameSize + kIVSize, kStateSize);
  // A copy, because the cipher works in place and the ticket is only a view.
  TSecretBytes state(sealed.begin(), sealed.end());
  CreateCipher(ticket, key->Password)->Decrypt(state);
  return ReadState(TByteReader(state, RaiseInvalidMessage), serverCertificate, GetLifetime(options),
                   now);
}

}  // namespace vornask
