/*
 * Answers the first usable Digest challenge in a comma-separated list that may hold several
 * schemes. The list is cut into challenges one by one; one is passed over unless it is Digest,
 * names a known hash and offers "auth". Realm and nonce are echoed as they came but hashed without
 * their escapes. The nonce count is fixed at 1, which suits a server nonce that is answered once.
 */
#include "http/DigestAuthorization.h"

#include <algorithm>
#include <array>

#include "crypto/CipherFactory.h"
#include "crypto/Secret.h"
#include "foundation/Format.h"
#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "http/VlHttpParser.h"

namespace vornask {
namespace {

// A challenge that names no algorithm means MD5. For any name not listed here, the "-sess" forms
// among them, the null makes the caller try the next challenge.
std::unique_ptr<THashAlgorithm> CreateHash(std::string_view algorithm) {  // null: unknown
  if (algorithm.empty() || SameTextAscii(algorithm, "MD5"))
    return CipherFactory::CreateHash(TVlHashAlgorithm::haMD5);
  if (SameTextAscii(algorithm, "SHA-256"))
    return CipherFactory::CreateHash(TVlHashAlgorithm::haSHA2_256);
  if (SameTextAscii(algorithm, "SHA-512-256")) return CipherFactory::CreateSHA512_256();
  return nullptr;
}

// For values that go into a quoted string: a"b becomes a\"b. Realm and nonce don't pass through
// here, since they are sent back with the escapes they came with.
std::string Escape(std::string_view text) {
  std::string result;
  for (const char c : text) {
    if (c == '"' || c == '\\') result += '\\';
    result += c;
  }
  return result;
}

// Whatever follows a backslash: who sends DOMAIN\user may read DOMAINuser in the answer.
std::string Unescape(std::string_view text) {
  std::string result;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // A backslash at the very end has nothing to protect and is kept.
    if (text[i] == '\\' && i + 1 < text.size()) ++i;
    result += text[i];
  }
  return result;
}

// Behind the item that begins there; commas in quotes are part of it.
std::size_t FindItemEnd(std::string_view list, std::size_t at) {
  for (bool isQuoted = false; at < list.size() && (isQuoted || list[at] != ','); ++at) {
    if (list[at] == '"') isQuoted = !isQuoted;
    // Skips the escaped character, so that \" doesn't end the quotes. This can step past the end
    // of the list, hence the min below.
    if (list[at] == '\\') ++at;
  }
  return std::min(at, list.size());
}

// A parameter has "=" behind its name, the scheme of a challenge hasn't.
bool BeginsChallenge(std::string_view item) {
  item = Trim(item);
  // The item runs on to the end of the list, so the comma has to stop the name too: in "Negotiate,
  // Digest realm=..." the name is "Negotiate". In "Digest realm=..." no "=" follows the name, so a
  // challenge begins; in "nonce = ..." one does, even behind blanks. An empty item counts as part
  // of the challenge before it.
  const std::size_t nameEnd = std::min(item.find_first_of(" \t=,"), item.size());
  return nameEnd > 0 && !Trim(item.substr(nameEnd)).starts_with('=');
}

// Cuts the first one off: Basic realm="a", Digest realm="b", nonce="c"
std::string_view TakeChallenge(std::string_view& list) {
  std::size_t end = FindItemEnd(list, 0);
  while (end < list.size() && !BeginsChallenge(list.substr(end + 1)))
    end = FindItemEnd(list, end + 1);
  const std::string_view challenge = Trim(list.substr(0, end));
  // Drops the comma as well. A list that isn't empty gets shorter with each call, which is what
  // ends the loop in BuildDigestAuthorization.
  list.remove_prefix(std::min(end + 1, list.size()));
  return challenge;
}

std::optional<std::string> AnswerChallenge(std::string_view challenge,
                                           const TVlNetworkCredential& credentials,
                                           TVlRequestMethod method, std::string_view target,
                                           const std::string& clientNonce) {
  const std::size_t schemeEnd = std::min(challenge.find(' '), challenge.size());
  if (!SameTextAscii(challenge.substr(0, schemeEnd), "digest")) return std::nullopt;
  const TStrValueStringList parameters =
      TVlHttpParser::ParseParameters(challenge.substr(schemeEnd));
  const auto algorithm = CreateHash(parameters.GetValue("algorithm"));
  if (!algorithm || !TVlHttpParser::CommaListContains("auth", parameters.GetValue("qop")))
    return std::nullopt;

  const auto hash = [&](std::string_view text) {
    return BytesToHex(algorithm->ComputeHash(AsBytes(text)));
  };
  const std::string realm = parameters.GetValue("realm"), nonce = parameters.GetValue("nonce");
  const std::string user = credentials.UserName + ':' + Unescape(realm);
  const bool hidesUser = SameTextAscii(parameters.GetValue("userhash"), "true");
  // The count, "auth" and the client nonce in this hash must match the nc, qop and cnonce written
  // into the header below, because the server computes the same hash from those.
  const std::string response = hash(
      hash(user + ':' + credentials.Password) + ':' + Unescape(nonce) + ":00000001:" + clientNonce +
      ":auth:" + hash(Format("%s:%s", GetMethodToken(method), target)));

  // With userhash, the hash of "name:realm" stands in for the name here, while the response above
  // is still computed from the plain name.
  std::string answer = Format(
      "Digest username=\"%s\", realm=\"%s\", uri=\"%s\", nonce=\"%s\", qop=auth, nc=00000001, "
      "cnonce=\"%s\", response=\"%s\"",
      hidesUser ? hash(user) : Escape(credentials.UserName), realm, Escape(target), nonce,
      clientNonce, response);
  // Some servers refuse an opaque value that they didn't send.
  if (std::string opaque; parameters.TryGetValue("opaque", opaque))
    answer += Format(", opaque=\"%s\"", opaque);
  // Without the name, they take the digest for MD5.
  if (std::string name; parameters.TryGetValue("algorithm", name)) answer += ", algorithm=" + name;
  if (hidesUser) answer += ", userhash=true";
  return answer;
}

}  // namespace

std::string MakeClientNonce() {
  // 16 random bytes become 32 hex digits, none of which needs an escape between quotes.
  std::array<std::uint8_t, 16> bytes{};
  TVlRandom::Random(bytes);
  return BytesToHex(bytes);
}

std::optional<std::string> BuildDigestAuthorization(std::string_view challenges,
                                                    const TVlNetworkCredential& credentials,
                                                    TVlRequestMethod method,
                                                    std::string_view target,
                                                    const std::string& clientNonce) {
  while (!challenges.empty())
    if (auto answer =
            AnswerChallenge(TakeChallenge(challenges), credentials, method, target, clientNonce))
      return answer;
  return std::nullopt;
}

}  // namespace vornask
