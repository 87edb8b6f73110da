// The extensions of one message, in their order. Copies are deep. No class stands in it twice.
#pragma once

#include <memory>

#include "tls/extensions/HelloExtension.h"

namespace vornask {

class TTLSHelloExtensions {
 public:
  std::size_t GetCount() const { return items_.GetCount(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  // seExtensionClassDuplicated for a second one of a class, or of a code that has no class.
  void Add(std::unique_ptr<TTLSHelloExtension> extension);
  void Append(TTLSHelloExtensions other);
  void Clear() { items_.Clear(); }

  TTLSHelloExtension* Find(TTLSExtensionType type) const;  // null when absent
  template <class Extension>
  Extension* Find() const {
    return static_cast<Extension*>(Find(Extension::kType));
  }
  template <class Extension>
  Extension& FindOrAdd() {
    if (Extension* found = Find<Extension>()) return *found;
    auto added = std::make_unique<Extension>();
    Extension& result = *added;
    Add(std::move(added));
    return result;
  }
  void Remove(TTLSExtensionType type);  // nothing happens when it is absent
  // For a server's answers: a client refuses those to what it didn't send.
  void RemoveUnasked(const TTLSHelloExtensions& hello);

  // The block of extensions behind its length. Those that don't belong into the message are left
  // out, and without any the block is too, but for messages that must have one. A ClientHello
  // without a pre-shared key is filled up to 512 bytes, since some old servers hang on those from
  // 256 to 511.
  void WriteExtensions(TByteWriter& writer, TExtensionPlace place, TVlSSLProtocol protocol) const;
  // In place of what the list holds. Any fault ends in its alert. Nothing is read at the end of a
  // message.
  void ReadExtensions(TByteReader& reader, TExtensionPlace place);

 private:
  TVlPersistentObjectList<TTLSHelloExtension> items_;
};

}  // namespace vornask
