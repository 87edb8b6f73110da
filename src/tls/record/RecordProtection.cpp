/*
 * Turns a text into a whole record and a received record back into its text, in the form that
 * version and suite ask for. Create picks the form once for each set of keys, and the record layer
 * keeps separate objects for the two directions. Protect builds the payload behind the header and
 * ends in Finish; Unprotect works within the received bytes. The protected forms bind sequence_
 * into their MAC or nonce although no record carries it, so both ends agree only while records
 * pass in order, each of them once.
 */
#include "tls/record/RecordProtection.h"

#include <algorithm>
#include <array>

#include "crypto/CipherFactory.h"
#include "tls/record/Ssl3RecordMac.h"

namespace vornask {

namespace {

// Counted in the length of each AEAD record. Unprotect compares a payload with it first, because
// Seal and Open subtract it from an unsigned size.
constexpr std::size_t kTagSize = 16;

// Big-endian, filled from the end: 0x0105 in two bytes gives 01 05. Higher bytes that find no room
// are dropped without notice, so a record's length must fit in 16 bits.
void PutNumber(std::span<std::uint8_t> target, std::uint64_t value) {
  for (std::size_t i = target.size(); i-- > 0; value >>= 8)
    target[i] = static_cast<std::uint8_t>(value);
}

// What stands before a text: in the record itself, and in what a MAC covers.
using THeader = std::array<std::uint8_t, RecordHeaderSize>;
// The length is that of the whole payload in a record on the wire, but that of the text alone in
// what a MAC or the additional data of TLS 1.2 covers.
THeader MakeHeader(TVlContentType type, std::uint16_t version, std::size_t length) {
  THeader header;
  header[0] = WireCode(type);
  PutNumber(std::span(header).subspan(1, 2), version);
  PutNumber(std::span(header).subspan(3, 2), length);
  return header;
}

// Sequence number and header: the additional data of RFC 5246, 6.2.3.3, and the beginning of what
// older MACs cover.
std::array<std::uint8_t, 13> MakeCovered(std::uint64_t sequence, const THeader& header) {
  std::array<std::uint8_t, 13> covered;
  PutNumber(std::span(covered).first(8), sequence);
  std::copy(header.begin(), header.end(), covered.begin() + 8);
  return covered;
}

class TVersionProtection : public TRecordProtection {
 protected:
  explicit TVersionProtection(TVlSSLProtocol protocol)
      : version_(TVlSSLVersionHelper::ProtocolToWireVersion(protocol)) {}

  // Puts the header before a payload of that length; answers the length of the whole record.
  std::size_t Finish(TVlContentType type, std::span<std::uint8_t> target, std::size_t length) {
    const THeader header = MakeHeader(type, version_, length);
    std::copy(header.begin(), header.end(), target.begin());
    // Counts the record only now: its MAC or nonce was made with the old number, so Finish has to
    // come last in Protect.
    ++sequence_;
    return RecordHeaderSize + length;
  }

  // Fixed for the life of the object; another version takes a new one, as
  // TRecordLayer::SetProtocol makes.
  const std::uint16_t version_;
};

class TPlainProtection final : public TVersionProtection {
 public:
  explicit TPlainProtection(const TRecordKeys& keys) : TVersionProtection(keys.Protocol) {}

  std::size_t Protect(TVlContentType type, TByteView text,
                      std::span<std::uint8_t> target) override {
    std::copy(text.begin(), text.end(), target.begin() + RecordHeaderSize);
    return Finish(type, target, text.size());
  }
  std::optional<TByteView> Unprotect(TVlContentType& type,
                                     std::span<std::uint8_t> record) override {
    type = TVlLayersHelper::ContentTypeFromCode(record[0]);
    ++sequence_;
    return record.subspan(RecordHeaderSize);
  }
};

// RC4 in every version, and CBC in SSL 3.0, whose padding says nothing but its length.
class TMacProtection final : public TVersionProtection {
 public:
  explicit TMacProtection(const TRecordKeys& keys)
      : TVersionProtection(keys.Protocol), isSsl3_(keys.Protocol == TVlSSLProtocol::spSsl3) {
    const TCipherSuiteParams& suite = TCipherSuites::Get(keys.CipherAlgorithm);
    // Made once and not set back between records, so what one record leaves behind in the cipher
    // counts for the next.
    cipher_ = CipherFactory::CreateCipher(suite.Cipher, suite.Mode, keys.Key, keys.IV);
    // 0 marks a stream cipher from here on: no padding, and payloads of any length.
    blockSize_ = suite.Mode == TCipherMode::cmCBC ? cipher_->GetBlockSize() : 0;
    mac_ = isSsl3_ ? std::make_unique<TSsl3RecordMAC>(suite.Hash, keys.MacKey)
                   : CipherFactory::CreateHMAC(suite.Hash, keys.MacKey);
  }

  std::size_t Protect(TVlContentType type, TByteView text,
                      std::span<std::uint8_t> target) override {
    const std::span<std::uint8_t> payload = target.subspan(RecordHeaderSize);
    std::copy(text.begin(), text.end(), payload.begin());
    const TBytes mac = ComputeMac(WireCode(type), text);
    std::copy(mac.begin(), mac.end(), payload.begin() + text.size());
    std::size_t length = text.size() + mac.size();
    if (blockSize_ != 0) {
      // The padding's length byte takes a place too, hence the 1. With blocks of 16, a text of 20
      // and a MAC of 20 make 40: padding is 7, eight bytes of value 7 follow, and the payload has
      // 48. A length that is already a multiple of 16 gets a whole block more.
      const std::size_t padding = blockSize_ - 1 - length % blockSize_;
      std::fill_n(payload.begin() + length, padding + 1, static_cast<std::uint8_t>(padding));
      length += padding + 1;
    }
    cipher_->Encrypt(payload.first(length));
    return Finish(type, target, length);
  }

  std::optional<TByteView> Unprotect(TVlContentType& type,
                                     std::span<std::uint8_t> record) override {
    type = TVlLayersHelper::ContentTypeFromCode(record[0]);
    const std::span<std::uint8_t> payload = record.subspan(RecordHeaderSize);
    const std::size_t macSize = mac_->GetHashSize();
    // The smallest payload that holds a MAC and, with blocks, the padding's length byte. Without
    // this check the subtraction for the text's size could wrap around.
    const std::size_t least = macSize + (blockSize_ != 0 ? 1 : 0);
    if (payload.size() < least || (blockSize_ != 0 && payload.size() % blockSize_ != 0)) return {};
    cipher_->Decrypt(payload);
    std::size_t padding = 0;
    bool isGood = true;
    if (blockSize_ != 0) {
      padding = payload.back() + std::size_t{1};
      // With a wrong padding too, a MAC is computed: the time tells less.
      isGood = padding <= blockSize_ && payload.size() >= padding + macSize;
      // The least size has room for this one byte, so the text's size below stays in range, which
      // it might not with the length the record claims.
      if (!isGood) padding = 1;
    }
    const TByteView text = payload.first(payload.size() - padding - macSize);
    const TBytes mac = ComputeMac(record[0], text);
    // The comparison stands first, so it runs whatever isGood says. A record that fails leaves
    // sequence_ as it was.
    if (!EqualSecrets(mac, payload.subspan(text.size(), macSize)) || !isGood) return {};
    ++sequence_;
    return text;
  }

 private:
  // Used by both directions, each with its own object and thus its own sequence_. Nothing here
  // calls Initialize, so TransformFinalBlock has to leave mac_ ready for the next record.
  TBytes ComputeMac(std::uint8_t type, TByteView text) {
    const auto covered =
        MakeCovered(sequence_, MakeHeader(TVlContentType{type}, version_, text.size()));
    if (isSsl3_) {  // leaves out the version
      // The first nine bytes are the sequence number and the type, the last two the length; the
      // version lies between them.
      mac_->TransformBlock(std::span(covered).first(9));
      mac_->TransformBlock(std::span(covered).last(2));
    } else {
      mac_->TransformBlock(covered);
    }
    return mac_->TransformFinalBlock(text);
  }

  const bool isSsl3_;
  std::unique_ptr<TSymmetricAlgorithm> cipher_;
  std::unique_ptr<THashAlgorithm> mac_;
  std::size_t blockSize_;
};

class TCbcProtection final : public TVersionProtection {
 public:
  // version_ belongs to the base class and is therefore set before cipher_ takes it.
  explicit TCbcProtection(const TRecordKeys& keys)
      : TVersionProtection(keys.Protocol),
        cipher_(TCipherSuites::Get(keys.CipherAlgorithm).Cipher,
                TCipherSuites::Get(keys.CipherAlgorithm).Hash, version_, keys.Key, keys.MacKey,
                keys.IV) {}

  std::size_t Protect(TVlContentType type, TByteView text,
                      std::span<std::uint8_t> target) override {
    // The length of 0 only fills the place and is cut off again: 8 bytes of number, 1 of type and
    // 2 of version make the 11 that are passed on. A reader doesn't know the text's length before
    // the padding is off.
    const auto covered = MakeCovered(sequence_, MakeHeader(type, version_, 0));
    const std::size_t length = cipher_.Seal(std::span(covered).first(kCoveredWithoutLength), text,
                                            target.subspan(RecordHeaderSize));
    return Finish(type, target, length);
  }
  std::optional<TByteView> Unprotect(TVlContentType& type,
                                     std::span<std::uint8_t> record) override {
    type = TVlLayersHelper::ContentTypeFromCode(record[0]);
    const auto covered = MakeCovered(sequence_, MakeHeader(TVlContentType{record[0]}, version_, 0));
    // Counts whether or not Open succeeds, unlike the other protected forms; covered already holds
    // the number of this record.
    ++sequence_;
    return cipher_.Open(std::span(covered).first(kCoveredWithoutLength),
                        record.subspan(RecordHeaderSize));
  }

 private:
  static constexpr std::size_t kCoveredWithoutLength = 11;

  TCBCRecordCipher cipher_;
};

class TAeadProtection : public TVersionProtection {
 protected:
  explicit TAeadProtection(const TRecordKeys& keys)
      : TVersionProtection(keys.Protocol),
        cipher_(TCipherSuites::Get(keys.CipherAlgorithm).Cipher, keys.Key) {
    // A shorter IV fills the front and leaves zeros behind it: with 4 bytes, the last 8 are free
    // for the explicit part of the nonce.
    std::copy_n(keys.IV.begin(), std::min(keys.IV.size(), iv_.size()), iv_.begin());
  }

  // RFC 8446, 5.3, and RFC 7905: the IV with the sequence number upon its end.
  std::array<std::uint8_t, 12> MakeNonce() const {
    std::array<std::uint8_t, 12> nonce = iv_;
    // The lowest byte of the number meets the last byte of the IV. For record 258 (0x0102) the
    // last byte is changed by 2 and the one before by 1; the first four stay as they are.
    for (std::size_t i = 0; i < 8; ++i)
      nonce[nonce.size() - 1 - i] ^= static_cast<std::uint8_t>(sequence_ >> (8 * i));
    return nonce;
  }

  void Seal(TByteView nonce, TByteView additionalData, std::span<std::uint8_t> textAndTag) {
    const std::span<std::uint8_t> text = textAndTag.first(textAndTag.size() - kTagSize);
    cipher_.Seal(nonce, additionalData, text, textAndTag.last<kTagSize>());
  }
  // The text within, or nothing.
  std::optional<std::span<std::uint8_t>> Open(TByteView nonce, TByteView additionalData,
                                              std::span<std::uint8_t> textAndTag) {
    const std::span<std::uint8_t> text = textAndTag.first(textAndTag.size() - kTagSize);
    if (!cipher_.Open(nonce, additionalData, text, textAndTag.last(kTagSize))) return {};
    // Only a record that opens is counted. TRecordLayer passes over early data that it can't read,
    // and the first readable record after it must still meet the nonce of number 0.
    ++sequence_;
    return text;
  }

  TAeadCipher cipher_;
  std::array<std::uint8_t, 12> iv_{};
};

class TAeadProtection12 final : public TAeadProtection {
 public:
  explicit TAeadProtection12(const TRecordKeys& keys)
      : TAeadProtection(keys),
        // AES-GCM sends eight bytes of each nonce (RFC 5288), ChaCha20-Poly1305 none.
        explicitSize_(keys.IV.size() < iv_.size() ? iv_.size() - keys.IV.size() : 0) {
    std::array<std::uint8_t, 8> start;
    TVlRandom::Random(start);
    // A nonce must not come twice under one key. Counting up ensures that for 2^64 records,
    // wherever it starts.
    explicitNonce_ = Marshal::Read<std::uint64_t>(start);
  }

  std::size_t Protect(TVlContentType type, TByteView text,
                      std::span<std::uint8_t> target) override {
    auto nonce = iv_;
    if (explicitSize_ != 0)
      PutNumber(std::span(nonce).last(explicitSize_), explicitNonce_++);
    else
      nonce = MakeNonce();
    const std::size_t length = explicitSize_ + text.size() + kTagSize;
    const std::span<std::uint8_t> payload = target.subspan(RecordHeaderSize, length);
    std::copy(nonce.end() - explicitSize_, nonce.end(), payload.begin());
    std::copy(text.begin(), text.end(), payload.begin() + explicitSize_);
    // The additional data names the length of the text alone: for 100 bytes with an explicit part
    // of 8, the header on the wire says 124 and this one 100.
    Seal(nonce, MakeCovered(sequence_, MakeHeader(type, version_, text.size())),
         payload.subspan(explicitSize_));
    return Finish(type, target, length);
  }

  std::optional<TByteView> Unprotect(TVlContentType& type,
                                     std::span<std::uint8_t> record) override {
    type = TVlLayersHelper::ContentTypeFromCode(record[0]);
    const std::span<std::uint8_t> payload = record.subspan(RecordHeaderSize);
    if (payload.size() < explicitSize_ + kTagSize) return {};
    auto nonce = explicitSize_ != 0 ? iv_ : MakeNonce();
    // The sender chooses these bytes, so they are taken from the record and needn't follow
    // sequence_. With an explicit size of 0 nothing is copied, and the nonce from MakeNonce
    // stands.
    std::copy_n(payload.begin(), explicitSize_, nonce.end() - explicitSize_);
    const std::size_t textSize = payload.size() - explicitSize_ - kTagSize;
    return Open(nonce,
                MakeCovered(sequence_, MakeHeader(TVlContentType{record[0]}, version_, textSize)),
                payload.subspan(explicitSize_));
  }

 private:
  const std::size_t explicitSize_;
  std::uint64_t explicitNonce_;  // counts up from a random start
};

class TAeadProtection13 final : public TAeadProtection {
 public:
  explicit TAeadProtection13(const TRecordKeys& keys) : TAeadProtection(keys) {}

  std::size_t Protect(TVlContentType type, TByteView text,
                      std::span<std::uint8_t> target) override {
    // The 1 is for the true type, which travels encrypted behind the text; the header shows
    // application data for every record.
    const std::size_t length = text.size() + 1 + kTagSize;
    const std::span<std::uint8_t> payload = target.subspan(RecordHeaderSize, length);
    std::copy(text.begin(), text.end(), payload.begin());
    payload[text.size()] = WireCode(type);
    // Here the additional data is the header exactly as Finish writes it, with the length of type
    // and tag included. The two calls must agree, or the peer can't open the record.
    Seal(MakeNonce(), MakeHeader(TVlContentType::ctApplicationData, version_, length), payload);
    return Finish(TVlContentType::ctApplicationData, target, length);
  }

  std::optional<TByteView> Unprotect(TVlContentType& type,
                                     std::span<std::uint8_t> record) override {
    const std::span<std::uint8_t> payload = record.subspan(RecordHeaderSize);
    if (payload.size() < kTagSize) return {};
    const auto inner = Open(MakeNonce(), record.first(RecordHeaderSize), payload);
    if (!inner) return {};
    // The type is the last byte that isn't zero; what follows it is padding.
    const auto end = std::find_if(inner->rbegin(), inner->rend(), [](auto b) { return b != 0; });
    // Nothing but zeros: there is no type to report.
    if (end == inner->rend()) return {};
    type = TVlLayersHelper::ContentTypeFromCode(*end);
    if (type == TVlContentType::ctChangeCipherSpec) return {};
    // The distance from the type to the front counts the type itself, hence the 1 less. Of five
    // bytes 68 69 17 00 00 the type is 17, the distance 3 and the text the first 2.
    return inner->first(static_cast<std::size_t>(inner->rend() - end) - 1);
  }
};

}  // namespace

std::unique_ptr<TRecordProtection> TRecordProtection::Create(const TRecordKeys& keys) {
  if (keys.CipherAlgorithm == TVlSSLCipherAlgorithm::caNone)
    return std::make_unique<TPlainProtection>(keys);
  if (keys.Protocol == TVlSSLProtocol::spTls13) return std::make_unique<TAeadProtection13>(keys);
  const TCipherSuiteParams& suite = TCipherSuites::Get(keys.CipherAlgorithm);
  if (suite.IsAead()) return std::make_unique<TAeadProtection12>(keys);
  if (suite.Mode == TCipherMode::cmCBC && keys.Protocol != TVlSSLProtocol::spSsl3)
    return std::make_unique<TCbcProtection>(keys);
  return std::make_unique<TMacProtection>(keys);
}

}  // namespace vornask
