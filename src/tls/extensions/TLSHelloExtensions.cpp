/*
 * Holds the extensions of one message and turns them into the block on the wire and back. Append
 * and ReadExtensions both go through Add, which decides about duplicates. For writing, the items
 * are filtered by message and protocol, sorted by rank and, in a ClientHello, followed by padding.
 * For reading, the table creates an object for each code, and that object reads its own body. The
 * place is handed down to each body, whose form may depend on it.
 */
#include "tls/extensions/TLSHelloExtensions.h"

#include <algorithm>
#include <vector>

#include "tls/extensions/ExtensionTable.h"
#include "tls/extensions/GreaseExtension.h"
#include "tls/extensions/SizeExtensions.h"

namespace vornask {
namespace {

// Each new one is compared with all before it; nobody sends half as many.
constexpr std::size_t kMaxCount = 128;

void WriteExtension(TByteWriter& writer, TExtensionPlace place,
                    const TTLSHelloExtension& extension) {
  writer.Write(extension.GetExtensionCode());
  writer.WriteVector(2, [&] { extension.WriteBody(writer, place); });
}

// Where an extension stands: the meaningless first, and the pre-shared key last, since its binders
// cover all that precedes them (RFC 8446, 4.2.11).
int GetRank(const TTLSHelloExtension& extension) {
  switch (extension.GetExtensionType()) {
    case TTLSExtensionType::etGrease:
      return 0;
    case TTLSExtensionType::etPreSharedKey:
      return 2;
    default:
      return 1;
  }
}

void WritePadding(TByteWriter& writer) {
  constexpr std::size_t kWantedSize = 512;
  // Counts all that the writer holds, so the ClientHello has to start at its first byte. With 300
  // bytes written, size is 304 and the padding gets 208, which makes 512. From 508 bytes on
  // nothing is added.
  const std::size_t size = writer.Bytes.size() + 4;  // with the header of the padding
  if (size >= kWantedSize) return;
  TTLSClientHelloPaddingExtension padding;
  padding.PaddingLength = kWantedSize - size;
  WriteExtension(writer, TExtensionPlace::ClientHello, padding);
}

std::unique_ptr<TTLSHelloExtension> ReadExtension(TByteReader& reader, TExtensionPlace place) {
  const auto code = reader.Read<std::uint16_t>();
  std::unique_ptr<TTLSHelloExtension> extension = FindExtensionRow(code).Create();
  // Each of these two classes stands for many codes. Without the one that was read,
  // GetExtensionCode would return 0xFFFF or a newly drawn value, and RemoveUnasked would compare
  // the wrong code.
  if (auto* unknown = dynamic_cast<TTLSUnknownExtension*>(extension.get())) unknown->Code = code;
  if (auto* grease = dynamic_cast<TTLSGreaseExtension*>(extension.get())) grease->Code = code;
  TByteReader body = reader.ReadPart(reader.Read<std::uint16_t>());
  extension->ReadBody(body, place);
  body.ExpectEnd();
  return extension;
}

}  // namespace

void TTLSHelloExtensions::Add(std::unique_ptr<TTLSHelloExtension> extension) {
  const TTLSExtensionType type = extension->GetExtensionType();
  for (const auto& item : items_) {
    if (item->GetExtensionType() != type) continue;
    // One GREASE extension is enough: a further one is dropped without an error.
    if (type == TTLSExtensionType::etGrease) return;
    // Unknown extensions share one type, so the code tells them apart: 0x1234 and 0x1235 can stand
    // together, 0x1234 twice can't.
    if (type == TTLSExtensionType::etUnknown &&
        item->GetExtensionCode() != extension->GetExtensionCode())
      continue;
    throw EVlError::CreateFmt(TVlErrorCode::seExtensionClassDuplicated,
                              GetExtensionRow(type).ClassName);
  }
  items_.Add(std::move(extension));
}

// Moves the items over in their order. When Add throws, those already moved stay here.
void TTLSHelloExtensions::Append(TTLSHelloExtensions other) {
  while (other.GetCount() != 0) Add(other.items_.Extract(0));
}

TTLSHelloExtension* TTLSHelloExtensions::Find(TTLSExtensionType type) const {
  const auto found = std::find_if(items_.begin(), items_.end(), [&](const auto& item) {
    return item->GetExtensionType() == type;
  });
  // The list keeps ownership, so the pointer is good only while the extension stays in it.
  return found == items_.end() ? nullptr : found->get();
}

void TTLSHelloExtensions::Remove(TTLSExtensionType type) {
  if (const TTLSHelloExtension* found = Find(type)) items_.Remove(*found);
}

void TTLSHelloExtensions::RemoveUnasked(const TTLSHelloExtensions& hello) {
  // Goes from the back, so that Delete doesn't shift the items still to be looked at.
  for (std::size_t i = GetCount(); i-- > 0;) {
    const std::uint16_t code = items_[i].GetExtensionCode();
    const bool isAsked = std::any_of(hello.begin(), hello.end(), [&](const auto& asked) {
      return asked->GetExtensionCode() == code;
    });
    // RFC 5746, 3.3: a cipher suite may ask for it too.
    if (!isAsked && items_[i].GetExtensionType() != TTLSExtensionType::etRenegotiationIndication)
      items_.Delete(i);
  }
}

void TTLSHelloExtensions::WriteExtensions(TByteWriter& writer, TExtensionPlace place,
                                          TVlSSLProtocol protocol) const {
  const bool isAnswer = place != TExtensionPlace::ClientHello;
  std::vector<const TTLSHelloExtension*> written;
  // Only answers of TLS 1.3 are checked against the table; a ClientHello and older protocols don't
  // ask it.
  for (const auto& item : items_) {
    const bool belongs = protocol != TVlSSLProtocol::spTls13 || !isAnswer ||
                         GetExtensionRow(item->GetExtensionType()).Places.Contains(place);
    // The padding depends on the length of all others.
    const bool isPadding = item->GetExtensionType() == TTLSExtensionType::etClientHelloPadding;
    if (belongs && !isPadding && item->GetIsNeeded(place)) written.push_back(item.get());
  }
  // An answer of TLS 1.3 has its block even when empty, as 00 00; otherwise an empty block is left
  // out with its length. This also keeps written.back() below from meeting an empty vector.
  if (written.empty() && (!isAnswer || protocol != TVlSSLProtocol::spTls13)) return;
  // Stable, so that equal ranks keep the order in which they were added: key share, pre-shared
  // key, GREASE, cookie become GREASE, key share, cookie, pre-shared key.
  std::stable_sort(written.begin(), written.end(),
                   [](const auto* a, const auto* b) { return GetRank(*a) < GetRank(*b); });
  writer.WriteVector(2, [&] {
    for (const TTLSHelloExtension* extension : written) WriteExtension(writer, place, *extension);
    // After sorting, a pre-shared key can only be at the back. Padding behind it would take the
    // last place from it.
    if (!isAnswer && written.back()->GetExtensionType() != TTLSExtensionType::etPreSharedKey)
      WritePadding(writer);
  });
}

void TTLSHelloExtensions::ReadExtensions(TByteReader& reader, TExtensionPlace place) {
  Clear();
  // A message may end without a block, which leaves the list empty.
  if (reader.AtEnd()) return;
  TByteReader block = reader.ReadPart(reader.Read<std::uint16_t>());
  while (!block.AtEnd()) {
    // With 128 held, a further one is refused before it is read.
    if (GetCount() == kMaxCount) RaiseInvalidMessage();
    std::unique_ptr<TTLSHelloExtension> extension = ReadExtension(block, place);
    // RFC 8446, 4.2.11: the binders cover all that precedes them, so nothing may follow.
    if (place == TExtensionPlace::ClientHello && !block.AtEnd() &&
        extension->GetExtensionType() == TTLSExtensionType::etPreSharedKey)
      SendAlert(TVlAlertDescription::adIllegalParameter, TVlErrorCode::seInvalidMessage);
    // A duplicate is the caller's mistake when a message is built, but the peer's when it is read,
    // so here the error is wrapped with an alert to send.
    try {
      Add(std::move(extension));
    } catch (const EVlError& error) {  // twice
      throw EVlAlertError(TVlAlertDescription::adIllegalParameter, error);
    }
  }
}

}  // namespace vornask
