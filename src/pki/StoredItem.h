// How items of each kind are written to a file and read back.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

// Gives each kind of stored item the same set of operations: a kind, a writer, a reader and a
// comparison. Code written for a type parameter gets the kind from kItemKind and the rest by
// overloading, without a common base class. The item types are only declared here, so whoever
// calls the functions with real items includes their headers.
class TVlKey;
class TVlCertificate;
class TVlCRL;
class TVlUser;

enum class TItemKind : std::uint8_t { ikKey, ikUser, ikCertificate, ikCRL };

// Written under the storage's password, and for nobody else to read.
constexpr bool IsSecret(TItemKind kind) {
  // Goes by the kind alone: a public key counts as secret too, although WriteItem doesn't encrypt
  // it.
  return kind == TItemKind::ikKey || kind == TItemKind::ikUser;
}

// The fallback is the zero value, which equals ikKey. A new kind therefore needs its own
// specialization below.
template <class Item>
constexpr TItemKind kItemKind = {};
template <>
inline constexpr TItemKind kItemKind<TVlKey> = TItemKind::ikKey;
template <>
inline constexpr TItemKind kItemKind<TVlCertificate> = TItemKind::ikCertificate;
template <>
inline constexpr TItemKind kItemKind<TVlCRL> = TItemKind::ikCRL;
template <>
inline constexpr TItemKind kItemKind<TVlUser> = TItemKind::ikUser;

// Reading takes the same password and algorithm as writing did.
struct TItemProtection {
  std::string Password;  // for keys and users
  TVlSymmetricAlgorithm Algorithm = TVlSymmetricAlgorithm::saTripleDES_cbc;
  // Matters only when a user is written; ReadItem doesn't look at it.
  bool StoreUserPassword = true;  // else only its digest
};

// The overloads take the same arguments, used or not, so that a template can call them for any
// kind.
TSecretBytes WriteItem(const TVlKey& key, std::string_view name, const TItemProtection& protection);
TSecretBytes WriteItem(const TVlCertificate& certificate, std::string_view name,
                       const TItemProtection& protection);
TSecretBytes WriteItem(const TVlCRL& list, std::string_view name,
                       const TItemProtection& protection);
TSecretBytes WriteItem(const TVlUser& user, std::string_view name,
                       const TItemProtection& protection);

// Overloads can't differ in their return type alone, so the result is a parameter whose type
// chooses the reader.
void ReadItem(TByteView file, std::string_view name, const TItemProtection& protection,
              std::shared_ptr<const TVlKey>& key);
void ReadItem(TByteView file, std::string_view name, const TItemProtection& protection,
              std::shared_ptr<const TVlCertificate>& certificate);
void ReadItem(TByteView file, std::string_view name, const TItemProtection& protection,
              std::shared_ptr<const TVlCRL>& list);
void ReadItem(TByteView file, std::string_view name, const TItemProtection& protection,
              std::shared_ptr<const TVlUser>& user);

// Whether the files of both would say the same.
bool IsStoredAlike(const TVlKey& a, const TVlKey& b);
// Compares the raw encoded bytes, not single fields.
bool IsStoredAlike(const TVlCertificate& a, const TVlCertificate& b);
bool IsStoredAlike(const TVlCRL& a, const TVlCRL& b);
bool IsStoredAlike(const TVlUser& a, const TVlUser& b);

}  // namespace vornask
