/*
 * Resolves a reference against a base URL and decides whether secrets meant for one URL may go to
 * another. Schemes are compared with their colon and without regard to case. Nothing is fetched or
 * stored here.
 */
#include "http/Redirect.h"

#include <algorithm>

#include "foundation/Text.h"
#include "http/RequestHead.h"

namespace vornask {
namespace {

// RFC 3986, section 5.2.4
std::string RemoveDotSegments(std::string_view path) {
  std::string result;
  while (!path.empty()) {
    const std::size_t end = std::min(path.find('/', 1), path.size());
    // A segment carries its leading slash. In "/a/b/../c", the "/.." cuts "/a/b" back to "/a", and
    // "/c" makes it "/a/c". At the root there is nothing to cut and the result stays empty.
    const std::string_view segment = path.substr(0, end);
    path.remove_prefix(end);
    if (segment == "/." || segment == "/..") {
      if (segment == "/..")
        result.resize(result.find_last_of('/') == std::string::npos ? 0 : result.find_last_of('/'));
      // A dot segment at the end means a directory: "/a/b/.." gives "/a/".
      if (path.empty()) result += '/';
    } else {
      result += segment;
    }
  }
  return result;
}

bool HasScheme(std::string_view reference) {
  // A colon behind a slash, "?" or "#" belongs to the reference itself, so "a/b:c" has no scheme.
  const std::size_t end = reference.find_first_of(":/?#");
  return end != std::string_view::npos && end > 0 && reference[end] == ':' &&
         IsAsciiLetter(reference[0]);
}

}  // namespace

std::string ResolveUrl(std::string_view base, std::string_view reference) {
  if (HasScheme(reference)) return std::string(reference);
  const TVlUrl url = TVlHttpParser::ParseURL(base);
  const std::string scheme = url.Scheme.empty() ? "http:" : url.Scheme;
  if (reference.starts_with("//")) return scheme + std::string(reference);
  const std::string origin = scheme + "//" + url.Host + url.Port;
  const std::string path = url.Path + url.Document + url.Parameters;
  const std::size_t pathEnd = std::min(reference.find_first_of("?#"), reference.size());
  std::string newPath(reference.substr(0, pathEnd));
  const std::string rest(reference.substr(pathEnd));
  // Without a path the base's own is kept, and its query too unless the reference brings one.
  if (newPath.empty()) return origin + path + (rest.starts_with('?') ? rest : url.Query + rest);
  // Puts the base path up to its last slash in front: "c" at "/a/b" becomes "/a/c".
  if (!newPath.starts_with('/')) newPath.insert(0, path, 0, path.rfind('/') + 1);
  return origin + RemoveDotSegments(newPath) + rest;
}

bool IsSecureScheme(std::string_view scheme) {
  return SameTextAscii(scheme, "https:") || SameTextAscii(scheme, "wss:");
}

bool IsHttpScheme(std::string_view scheme) {
  return IsSecureScheme(scheme) || SameTextAscii(scheme, "http:") || SameTextAscii(scheme, "ws:");
}

bool MayShareSecrets(const TVlUrl& from, const TVlUrl& to) {
  if (!SameTextAscii(from.Host, to.Host)) return false;
  const int fromPort = GetPortNumber(from), toPort = GetPortNumber(to);
  // Only security is compared, so "http:" and "ws:" count as equal.
  if (IsSecureScheme(from.Scheme) == IsSecureScheme(to.Scheme)) return fromPort == toPort;
  return IsSecureScheme(to.Scheme) && fromPort == 80 && toPort == 443;
}

}  // namespace vornask
