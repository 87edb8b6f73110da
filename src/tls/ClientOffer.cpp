/*
 * Works out from the options what a ClientHello offers: suites, extensions, and whether a stored
 * session or ticket can be used. CompleteClientHelloExtensions changes the options themselves, so
 * what it adds is still there at the next handshake. The groups have to be settled before the TLS
 * 1.3 extensions, which take their key share from them. The session checks only read, and
 * FindTicket answers a pointer into the session it is given.
 */
#include "tls/ClientOffer.h"

#include <algorithm>
#include <chrono>

#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/GreaseExtension.h"
#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/extensions/ResumptionExtensions.h"
#include "tls/extensions/SignatureAlgorithmsExtension.h"
#include "tls/extensions/SizeExtensions.h"
#include "tls/extensions/VersionExtensions.h"

namespace vornask {
namespace {

using enum TVlSSLProtocol;
using enum TVlKExNamedGroupType;

constexpr TVlSSLProtocols kBelowTls13 = {spSsl3, spTls1, spTls11, spTls12};
constexpr std::size_t kMasterSecretSize = 48;  // below TLS 1.3

// Sent in this order of preference. The first group taken also gets the key share: without x25519
// that is secp384r1.
constexpr TVlKExNamedGroupType kGroupsInOrder[] = {
    kex_x25519,    kex_secp384r1, kex_secp256r1, kex_secp521r1, kex_sect571r1, kex_sect571k1,
    kex_sect409r1, kex_sect409k1, kex_sect283r1, kex_sect283k1, kex_secp256k1, kex_ffDHE2048,
    kex_ffDHE3072, kex_ffDHE4096, kex_ffDHE6144, kex_ffDHE8192};

bool IsUsable(const TVlSecurityOptions& options, TVlSSLCipherAlgorithm suite) {
  return !(TCipherSuites::Get(suite).Protocols & options.Protocols).IsEmpty();
}

void AddGroups(TVlSecurityOptions& options, bool isTls13) {
  auto& groups = options.ClientHelloExtensions.FindOrAdd<TTLSSupportedGroupsExtension>();
  groups.GreaseCode = RandomGreaseCode();
  // Groups that are there already stay as they are, unfiltered; only the GREASE code is new each
  // time.
  if (!groups.GetGroups().empty()) return;
  for (const TVlKExNamedGroupType group : kGroupsInOrder) {
    // Below TLS 1.3 the server describes its prime itself.
    if (options.SupportedKExNamedGroups.Contains(group) && (isTls13 || !IsFiniteFieldGroup(group)))
      groups.AddGroup(group);
  }
}

// Needs AddGroups to have run, since it reads the groups extension without a check for null.
void AddForTls13(TVlSecurityOptions& options) {
  TTLSHelloExtensions& extensions = options.ClientHelloExtensions;
  extensions.FindOrAdd<TTLSSupportedVersionsExtension>().Versions = options.Protocols;
  extensions.FindOrAdd<TTLSPskKeyExchangeModesExtension>();  // or no server sends tickets
  auto& shares = extensions.FindOrAdd<TTLSKeyShareExtension>();
  const auto& groups = *extensions.Find<TTLSSupportedGroupsExtension>();
  shares.GreaseCode = groups.GreaseCode;  // shares without their group are refused
  // One share, for the preferred group, keeps the hello small; a server that wants another group
  // asks with a retry request. The value stays empty until MakeKeyShares fills it.
  if (shares.Entries.empty() && !groups.GetGroups().empty())
    shares.Entries = {{groups.GetGroups().front(), {}}};
}

}  // namespace

std::vector<std::uint16_t> GetOfferedCipherSuites(const TVlSecurityOptions& options) {
  std::vector<std::uint16_t> codes;
  for (const TVlSSLCipherAlgorithm suite : options.CipherSuites) {
    if (IsUsable(options, suite)) codes.push_back(TCipherSuites::Get(suite).Code);
  }
  // Happens, for instance, when all the suites are for TLS 1.3 and only TLS 1.2 is enabled.
  if (codes.empty()) throw EVlError(TVlErrorCode::seInvalidCipherAlgorithm);
  return codes;
}

void CompleteClientHelloExtensions(TVlSecurityOptions& options) {
  TTLSHelloExtensions& extensions = options.ClientHelloExtensions;
  const bool isTls13 = options.Protocols.Contains(spTls13);
  // TLS 1.3 has both properties built in, so these extensions matter only if an older version may
  // be chosen.
  if (!(options.Protocols & kBelowTls13).IsEmpty()) {
    if (options.ExtendedMasterSecretMode == TVlExtendedMasterSecretMode::emsmDisable)
      extensions.Remove(TTLSExtensionType::etExtendedMasterSecret);
    else
      extensions.FindOrAdd<TTLSExtendedMasterSecretExtension>();
    extensions.FindOrAdd<TTLSRenegotiationIndicationExtension>();
  }
  // Signature schemes are negotiated from TLS 1.2 on.
  if (isTls13 || options.Protocols.Contains(spTls12)) {
    auto& schemes = extensions.FindOrAdd<TTLSSignatureAlgorithmsExtension>();
    if (schemes.GetSchemes().empty()) schemes.AddAll();
  }
  // 0 adds no extension. The field has 16 bits: 65536 becomes 65535, where the cast alone would
  // make it 0.
  if (options.RecordSizeLimit != 0)
    extensions.FindOrAdd<TTLSRecordSizeLimitExtension>().SetRecordSizeLimit(
        static_cast<std::uint16_t>(std::min(options.RecordSizeLimit, 0xFFFF)));

  const bool hasCurves =
      isTls13 || std::ranges::any_of(options.CipherSuites, [&](TVlSSLCipherAlgorithm suite) {
        return IsUsable(options, suite) && TCipherSuites::Get(suite).IsECDHE();
      });
  // Without a usable ECDHE suite the groups would have no purpose, so even those that the owner
  // put there go.
  if (!hasCurves) {
    extensions.Remove(TTLSExtensionType::etEllipticCurvePointFormats);
    extensions.Remove(TTLSExtensionType::etSupportedGroups);
    return;
  }
  extensions.FindOrAdd<TTLSEllipticCurvePointFormatsExtension>();
  extensions.FindOrAdd<TTLSGreaseExtension>();
  AddGroups(options, isTls13);
  if (isTls13) AddForTls13(options);
}

const TVlNewSessionTicket* FindTicket(const TVlSSLSessionInfo& session) {
  const auto now = std::chrono::system_clock::now();
  // Goes from the back, where the newest ticket is. A ticket with a lifetime of two hours is
  // refused from exactly two hours on, and also when the clock now shows a time before its
  // creation. In TLS 1.3 a lifetime of 0 is never valid.
  for (auto ticket = session.Tickets.rbegin(); ticket != session.Tickets.rend(); ++ticket) {
    // Below TLS 1.3 a lifetime of 0 says nothing (RFC 5077, 3.3).
    const bool isUnlimited = session.Protocol != spTls13 && ticket->Lifetime.count() == 0;
    if (isUnlimited ||
        (now >= ticket->CreationTime && now < ticket->CreationTime + ticket->Lifetime))
      return &*ticket;
  }
  return nullptr;
}

bool CanResumeSession(const TVlSecurityOptions& options, const TVlSessionTrust& trust) {
  if (!options.SessionInfo) return false;
  const TVlSSLSessionInfo& session = *options.SessionInfo;
  const bool isTls13 = session.Protocol == spTls13;
  // The length in TLS 1.3 depends on the suite's digest, so there the secret only has to exist.
  const bool hasKey =
      isTls13 ? !session.MasterSecret.empty() : session.MasterSecret.size() == kMasterSecretSize;
  // RFC 7627, 5.3: a server ends the handshake if only the session has the extended master secret.
  const bool keepsSecret =
      !session.ExtendedMasterSecret ||
      options.ExtendedMasterSecretMode != TVlExtendedMasterSecretMode::emsmDisable;
  // The version and the suite must still be on offer, or the server couldn't choose them again. An
  // identifier is enough below TLS 1.3, while TLS 1.3 needs a valid ticket.
  return session.Resumable && hasKey && keepsSecret && session.Trust == trust &&
         options.Protocols.Contains(session.Protocol) &&
         std::ranges::count(options.CipherSuites, session.CipherAlgorithm) != 0 &&
         ((!isTls13 && !session.SessionId.empty()) || FindTicket(session));
}

}  // namespace vornask
