/*
 * Turns groups, point formats and key shares into the bodies of their extensions and back. Reading
 * first drops what the object held before, so nothing of an earlier message remains. In lists,
 * groups that aren't known are passed over, while the one group of an answer must be known. A key
 * share changes its form with the message: a list in a ClientHello, a bare group in a
 * HelloRetryRequest, a single entry elsewhere.
 */
#include "tls/extensions/KeyExchangeExtensions.h"

#include <algorithm>

namespace vornask {
namespace {

constexpr std::uint8_t kUncompressed = 0;

TVlKExNamedGroupType ReadAnsweredGroup(TByteReader& reader) {
  const auto group = CodeToNamedGroup(reader.Read<std::uint16_t>());
  if (!group)
    SendAlert(TVlAlertDescription::adIllegalParameter, TVlErrorCode::seInvalidEllipticCurveName);
  return *group;
}

}  // namespace

bool TTLSSupportedGroupsExtension::Contains(TVlKExNamedGroupType group) const {
  return std::find(groups_.begin(), groups_.end(), group) != groups_.end();
}

void TTLSSupportedGroupsExtension::AddGroup(TVlKExNamedGroupType group) {
  if (Contains(group)) throw EVlError(TVlErrorCode::seDuplicateKExNamedGroup);
  groups_.push_back(group);
}

void TTLSSupportedGroupsExtension::WriteBody(TByteWriter& writer, TExtensionPlace) const {
  writer.WriteVector(2, [&] {
    if (GreaseCode != 0) writer.Write(GreaseCode);
    for (const TVlKExNamedGroupType group : groups_) writer.Write(GetNamedGroupParams(group).Code);
  });
}

void TTLSSupportedGroupsExtension::ReadBody(TByteReader& reader, TExtensionPlace) {
  groups_.clear();
  if (reader.AtEnd()) return;
  TByteReader codes = ReadVector16(reader);
  while (!codes.AtEnd()) {
    const auto group = CodeToNamedGroup(codes.Read<std::uint16_t>());
    // A group sent twice is kept once, at its first position, so the list stays free of duplicates
    // without the exception that AddGroup throws.
    if (group && !Contains(*group)) groups_.push_back(*group);
  }
}

void TTLSEllipticCurvePointFormatsExtension::WriteBody(TByteWriter& writer, TExtensionPlace) const {
  // The length of the list, then its one format: the body is 01 00.
  writer.Write<std::uint8_t>(1);
  writer.Write(kUncompressed);
}

void TTLSEllipticCurvePointFormatsExtension::ReadBody(TByteReader& reader, TExtensionPlace) {
  // Starts at false because the loop can only set it: one uncompressed entry among others is
  // enough, and an empty body leaves it false.
  HasUncompressed = false;
  if (reader.AtEnd()) return;
  TByteReader formats = ReadVector8(reader);
  while (!formats.AtEnd()) HasUncompressed |= formats.Read<std::uint8_t>() == kUncompressed;
}

const TTLSKeyShareExtension::TEntry* TTLSKeyShareExtension::Find(TVlKExNamedGroupType group) const {
  const auto found = std::find_if(Entries.begin(), Entries.end(),
                                  [&](const TEntry& entry) { return entry.Group == group; });
  // The pointer leads into Entries and is good only until that vector changes, as it does in
  // ReadBody.
  return found == Entries.end() ? nullptr : &*found;
}

void TTLSKeyShareExtension::WriteBody(TByteWriter& writer, TExtensionPlace place) const {
  const auto write = [&](std::uint16_t code, TByteView keyExchange) {
    writer.Write(code);
    writer.WriteVector(2, [&] { writer.WriteBytes(keyExchange); });
  };
  if (place == TExtensionPlace::ClientHello) {
    writer.WriteVector(2, [&] {
      // RFC 8446 wants at least one byte of key exchange in an entry, so this one has a single
      // byte; with code and length it takes 5.
      if (GreaseCode != 0) write(GreaseCode, TBytes(1));
      for (const TEntry& entry : Entries)
        write(GetNamedGroupParams(entry.Group).Code, entry.KeyExchange);
    });
    return;
  }
  // Throws std::out_of_range when no answer was set. Entries after the first aren't written.
  const TEntry& answer = Entries.at(0);
  const std::uint16_t code = GetNamedGroupParams(answer.Group).Code;
  if (place == TExtensionPlace::HelloRetryRequest)
    writer.Write(code);
  else
    write(code, answer.KeyExchange);
}

void TTLSKeyShareExtension::ReadBody(TByteReader& reader, TExtensionPlace place) {
  Entries.clear();
  if (place == TExtensionPlace::HelloRetryRequest) {
    Entries.push_back({ReadAnsweredGroup(reader), {}});
    return;
  }
  if (place != TExtensionPlace::ClientHello) {
    const TVlKExNamedGroupType group = ReadAnsweredGroup(reader);
    TByteReader keyExchange = ReadVector16(reader);
    Entries.push_back({group, ReadRest(keyExchange)});
    return;
  }
  TByteReader shares = ReadVector16(reader);
  while (!shares.AtEnd()) {
    const auto group = CodeToNamedGroup(shares.Read<std::uint16_t>());
    // Read before the group is judged, so that passing over an unknown group leaves the reader at
    // the next entry.
    TByteReader keyExchange = ReadVector16(shares);
    if (!group) continue;
    if (Find(*group))
      SendAlert(TVlAlertDescription::adIllegalParameter, TVlErrorCode::seDuplicateKExNamedGroup);
    Entries.push_back({*group, ReadRest(keyExchange)});
  }
}

}  // namespace vornask
