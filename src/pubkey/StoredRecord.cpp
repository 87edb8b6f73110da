/*
 * Reads and writes records made of a four-letter magic word and Base64 of a payload with its SHA-1
 * digest. The magic word decides whether the payload is decrypted and whether the digest is
 * compared before or after that. Reading accepts both versions, writing makes only version 2.
 */
#include "pubkey/StoredRecord.h"

#include <algorithm>
#include <array>

#include "crypto/CipherFactory.h"
#include "foundation/Base64.h"
#include "foundation/VlErrors.h"
#include "pubkey/Pem.h"

namespace vornask {
namespace {

constexpr std::size_t kMagicSize = 4, kDigestSize = 20;

struct TMagic {
  std::string_view Text;
  bool IsEncrypted;
  bool CoversPlainText;  // what the digest is of; version 1 took the payload as it is stored
};
constexpr std::array<TMagic, 4> kMagics = {
    {{"CMP1", false, false}, {"CME1", true, false}, {"CMP2", false, true}, {"CME2", true, true}}};

const TMagic* FindMagic(TByteView file) {
  const auto found = std::find_if(kMagics.begin(), kMagics.end(), [&](const TMagic& magic) {
    return AsText(file).starts_with(magic.Text);
  });
  return found != kMagics.end() ? found : nullptr;
}

TBytes DigestOf(TByteView bytes) {
  return CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1)->ComputeHash(bytes);
}

}  // namespace

std::unique_ptr<TSymmetricAlgorithm> CreateRecordCipher(TVlSymmetricAlgorithm cipher,
                                                        std::string_view password) {
  const TBytes digest = DigestOf(AsBytes(password));
  TSecretBytes key(digest.begin(), digest.end());
  // SHA-1 gives 20 bytes: a 16-byte key takes the first 16, a 32-byte key all of them and 12
  // zeros. Any change here would make existing records unreadable.
  key.resize(CipherFactory::GetKeySize(cipher));
  return CipherFactory::CreateCipher(cipher, key, TBytes(CipherFactory::GetBlockSize(cipher)));
}

bool IsStoredRecord(TByteView file) { return FindMagic(file) != nullptr; }

TSecretBytes ReadStoredRecord(TByteView file, TVlSymmetricAlgorithm cipher,
                              std::string_view password) {
  const TMagic* magic = FindMagic(file);
  if (magic == nullptr) throw EVlError(TVlErrorCode::seWrongDataFormat);
  const TSecretBytes body = DecodeSecretBase64(AsText(file).substr(kMagicSize));
  // Above 24 bytes, so that at least 5 are left as payload once the digest is split off.
  if (body.size() <= kMagicSize + kDigestSize) throw EVlError(TVlErrorCode::seWrongDataFormat);

  const TByteView digest = TByteView(body).last(kDigestSize);
  // A copy, since Decrypt works in place while `digest` still points into `body`.
  TSecretBytes payload(body.begin(), body.end() - kDigestSize);
  const auto checkDigest = [&] {
    if (!EqualSecrets(DigestOf(payload), digest)) throw EVlError(TVlErrorCode::seWrongDataFormat);
  };
  // The digest of version 1 is of the encrypted bytes, so it must be compared before they are
  // decrypted.
  if (!magic->CoversPlainText) checkDigest();
  if (magic->IsEncrypted && !password.empty())
    CreateRecordCipher(cipher, password)->Decrypt(payload);
  if (magic->CoversPlainText) checkDigest();
  return payload;
}

TBytes WriteStoredRecord(TByteView payload, TVlSymmetricAlgorithm cipher,
                         std::string_view password) {
  // Taken before Encrypt changes the bytes, as CMP2 and CME2 promise a digest of the plain text.
  // It is appended unencrypted, where ReadStoredRecord cuts it off before decrypting.
  const TBytes digest = DigestOf(payload);
  TSecretBytes body(payload.begin(), payload.end());
  if (!password.empty()) CreateRecordCipher(cipher, password)->Encrypt(body);
  body.insert(body.end(), digest.begin(), digest.end());
  const std::string text =
      WriteLines((password.empty() ? "CMP2" : "CME2") + TBase64::Encode(body), kPemLineWidth);
  return {text.begin(), text.end()};
}

}  // namespace vornask
