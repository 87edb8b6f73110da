/*
 * Checks the block and stream ciphers and the AEAD ciphers against published vectors. Ciphers from
 * CipherFactory work in place and keep their state between calls, so a message may be given in
 * pieces, but each new message needs a new object. TAeadCipher takes a nonce with every call
 * instead, so one object can seal and open repeatedly. The tests also cover lengths that are no
 * multiple of a block, and keys, IVs and modes that must be refused.
 */
#include <gtest/gtest.h>

#include "crypto/CipherFactory.h"
#include "crypto/SymmetricAlgorithm.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using enum TCipherKind;
using enum TCipherMode;

// 64 bytes, which is four blocks of AES, so chaining and counting show in the later blocks.
constexpr std::string_view kNistText =
    "6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51"
    "30c81c46a35ce411e5fbc1191a0a52eff69f2445df4f9b17ad2b417be66c3710";
constexpr std::string_view kNistKey256 =
    "603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4";

// All fields are hex. Kinds without a vector for chaining are tested in cmECB; RC4 is a stream
// cipher and is listed under that mode too.
constexpr struct {
  TCipherKind Kind;
  TCipherMode Mode;
  std::string_view Key, IV, Text, Encrypted;
} kVectors[] = {
    // SP 800-38A, F.1 to F.5
    {AES, cmECB, "2b7e151628aed2a6abf7158809cf4f3c", "", kNistText,
     "3ad77bb40d7a3660a89ecaf32466ef97f5d3d58503b9699de785895a96fdbaaf"
     "43b1cd7f598ece23881b00e3ed0306887b0c785e27e8ad3f8223207104725dd4"},
    {AES, cmCBC, kNistKey256, "000102030405060708090a0b0c0d0e0f", kNistText,
     "f58c4c04d6e5f1ba779eabfb5f7bfbd69cfc4e967edb808d679f777bc6702c7d"
     "39f23369a9d9bacfa530e26304231461b2eb05e2c39be9fcda6c19078c6a9d1b"},
    {AES, cmCTR, "8e73b0f7da0e6452c810f32b809079e562f8ead2522c6b7b",
     "f0f1f2f3f4f5f6f7f8f9fafbfcfdfeff", kNistText,
     "1abc932417521ca24f2b0459fe7e6e0b090339ec0aa6faefd5ccc2c6f4ce8e94"
     "1e36b26bd1ebc670d1bd1d665620abf74f78a7f6d29809585a97daec58c6b050"},
    // SP 800-67
    {TripleDES, cmECB, "0123456789abcdef23456789abcdef01456789abcdef0123", "",
     "54686520717566636b2062726f776e20666f78206a756d70",
     "a826fd8ce53b855fcce21c8112256fe668d5c05dd9b6b900"},
    {DES, cmECB, "133457799bbcdff1", "", "0123456789abcdef", "85e813540f0ab405"},
    {Blowfish, cmECB, "fedcba9876543210", "", "0123456789abcdef", "0aceab0fc6a0a28d"},
    // RFC 2144, B.1
    {Cast128, cmECB, "0123456712345678234567893456789a", "", "0123456789abcdef",
     "238b4fe5847e44b2"},
    {Cast128, cmECB, "0123456712", "", "0123456789abcdef", "7ac816d16e9b302e"},
    // RFC 2268, 5: effective keys as long as the key
    {RC2, cmECB, "ffffffffffffffff", "", "ffffffffffffffff", "278b27e42e2f0d49"},
    {RC2, cmECB, "88bca90e90875a7f0f79c384627bafb2", "", "0000000000000000", "2269552ab0f85ca6"},
    // RFC 6229
    {RC4, cmECB, "0102030405", "", "00000000000000000000000000000000",
     "b2396305f03dc027ccc3524a0a1118a8"},
};

TEST(SymmetricAlgorithm, EncryptsAsPublishedInOnePieceOrInTwo) {
  for (const auto& vector : kVectors) {
    const TBytes text = HexToBytes(vector.Text), key = HexToBytes(vector.Key);
    // Makes a fresh cipher each time, because one that has worked already would go on from its
    // last block or counter.
    const auto make = [&] {
      return CipherFactory::CreateCipher(vector.Kind, vector.Mode, key, HexToBytes(vector.IV));
    };
    TBytes data = text;
    make()->Encrypt(data);
    EXPECT_EQ(BytesToHex(data), vector.Encrypted);
    // Decrypting gives data its plain text back, which the encryption in two pieces below starts
    // from.
    make()->Decrypt(data);
    EXPECT_EQ(data, text);

    const auto encryptor = make(), decryptor = make();
    // Cutting after the first block makes the second call depend on the state the first one left.
    // For a text of a single block the second piece is empty and must change nothing.
    const std::size_t cut = encryptor->GetBlockSize();
    encryptor->Encrypt(std::span(data).first(cut));
    // In CBC mode this piece is chained to the last block encrypted before, and in CTR mode the
    // counter runs on.
    encryptor->Encrypt(std::span(data).subspan(cut));
    EXPECT_EQ(BytesToHex(data), vector.Encrypted);
    decryptor->Decrypt(std::span(data).first(cut));
    decryptor->Decrypt(std::span(data).subspan(cut));
    EXPECT_EQ(data, text);
  }
}

TEST(SymmetricAlgorithm, TakesMessagesOfAnyLength) {
  const TBytes key(16, 7), iv(16, 9);
  // Shorter than a block, and longer than what the modes work on at once.
  for (const std::size_t size : {0, 5, 16, 21, 4096, 10001}) {
    // Both modes keep the length of the data, even where CBC is left with a partial block: 21
    // bytes are one block and 5 bytes more.
    for (const TCipherMode mode : {cmCBC, cmCTR}) {
      TBytes data(size, 0x5A);
      CipherFactory::CreateCipher(AES, mode, key, iv)->Encrypt(data);
      // The data must differ from the text unless there is none, which rules out a cipher that
      // does nothing and would pass the round trip.
      EXPECT_EQ(data == TBytes(size, 0x5A), size == 0);
      CipherFactory::CreateCipher(AES, mode, key, iv)->Decrypt(data);
      EXPECT_EQ(data, TBytes(size, 0x5A));
    }
  }
  // A partial block in CBC mode is masked with the encryption of the block before it.
  TBytes mask = iv, tail(5);
  // With no block before it, the partial block is masked with the encrypted IV. ECB encrypts the
  // bare IV and so gives that mask directly.
  CipherFactory::CreateCipher(AES, cmECB, key, {})->Encrypt(mask);
  // tail is five zero bytes, and zero XOR mask is the mask, so the result must be its first five
  // bytes.
  CipherFactory::CreateCipher(AES, cmCBC, key, iv)->Encrypt(tail);
  EXPECT_EQ(tail, TBytes(mask.begin(), mask.begin() + 5));
}

TEST(SymmetricAlgorithm, RefusesWhatDoesNotFit) {
  const TBytes sixteen(16), seventeen(17);
  // An empty key is refused for each kind, even for those that take keys of various lengths.
  for (const TCipherKind kind : {AES, TripleDES, DES, Blowfish, Cast128, RC2, RC4})
    EXPECT_THROW(CipherFactory::CreateCipher(kind, cmECB, {}, {}), EVlError);
  // One byte too many, first in the key and then in the IV: neither is cut to fit.
  EXPECT_THROW(CipherFactory::CreateCipher(AES, cmCBC, seventeen, sixteen), EVlError);
  EXPECT_THROW(CipherFactory::CreateCipher(AES, cmCBC, sixteen, seventeen), EVlError);
  // GCM and ChaCha20 are refused here; they are used through TAeadCipher, which handles their
  // tags.
  EXPECT_THROW(CipherFactory::CreateCipher(AES, cmGCM, sixteen, sixteen), EVlError);
  EXPECT_THROW(CipherFactory::CreateCipher(ChaCha20, cmECB, sixteen, {}), EVlError);
  TBytes partial(17);
  // ECB has no way to mask a partial block, so 17 bytes throw here, while CBC and CTR accept them.
  // The error comes from Encrypt, not from the creation.
  EXPECT_THROW(CipherFactory::CreateCipher(AES, cmECB, sixteen, {})->Encrypt(partial), EVlError);
}

// AdditionalData is covered by the tag but not encrypted. The GCM texts have 60 bytes, so their
// last block is partial.
constexpr struct {
  TCipherKind Kind;
  std::string_view Key, Nonce, AdditionalData, Text, Encrypted, Tag;
} kAeadVectors[] = {
    // Test cases 4 and 16 of those published with GCM
    {AES, "feffe9928665731c6d6a8f9467308308", "cafebabefacedbaddecaf888",
     "feedfacedeadbeeffeedfacedeadbeefabaddad2",
     "d9313225f88406e5a55909c5aff5269a86a7a9531534f7da2e4c303d8a318a72"
     "1c3c0c95956809532fcf0e2449a6b525b16aedf5aa0de657ba637b39",
     "42831ec2217774244b7221b784d0d49ce3aa212f2c02a4e035c17e2329aca12e"
     "21d514b25466931c7d8f6a5aac84aa051ba30b396a0aac973d58e091",
     "5bc94fbc3221a5db94fae95ae7121a47"},
    {AES, "feffe9928665731c6d6a8f9467308308feffe9928665731c6d6a8f9467308308",
     "cafebabefacedbaddecaf888", "feedfacedeadbeeffeedfacedeadbeefabaddad2",
     "d9313225f88406e5a55909c5aff5269a86a7a9531534f7da2e4c303d8a318a72"
     "1c3c0c95956809532fcf0e2449a6b525b16aedf5aa0de657ba637b39",
     "522dc1f099567d07f47f37a32a84427d643a8cdcbfe5c0c97598a2bd2555d1aa"
     "8cb08e48590dbb3da7b08b1056828838c5f61e6393ba7a0abcc9f662",
     "76fc6ece0f4e1768cddf8853bb2d551b"},
    // RFC 8439, 2.8.2
    {ChaCha20, "808182838485868788898a8b8c8d8e8f909192939495969798999a9b9c9d9e9f",
     "070000004041424344454647", "50515253c0c1c2c3c4c5c6c7",
     "4c616469657320616e642047656e746c656d656e206f662074686520636c6173"
     "73206f66202739393a204966204920636f756c64206f6666657220796f75206f"
     "6e6c79206f6e652074697020666f7220746865206675747572652c2073756e73"
     "637265656e20776f756c642062652069742e",
     "d31a8d34648e60db7b86afbc53ef7ec2a4aded51296e08fea9e2b5a736ee62d6"
     "3dbea45e8ca9671282fafb69da92728b1a71de0a9e060b2905d6a5b67ecd3b36"
     "92ddbd7f2d778b8c9803aee328091b58fab324e4fad675945585808b4831d7bc"
     "3ff4def08e4b7a9de576d26586cec64b6116",
     "1ae10b594f09e26a7e902ecbd0600691"},
};

TEST(AeadCipher, SealsAsPublishedAndOpensNothingForged) {
  for (const auto& vector : kAeadVectors) {
    TAeadCipher cipher(vector.Kind, HexToBytes(vector.Key));
    const TBytes nonce = HexToBytes(vector.Nonce), additional = HexToBytes(vector.AdditionalData),
                 text = HexToBytes(vector.Text);
    TBytes data = text;
    std::array<std::uint8_t, 16> tag;
    // Seal replaces the text in data by its encryption and writes the tag separately.
    cipher.Seal(nonce, additional, data, tag);
    EXPECT_EQ(BytesToHex(data), vector.Encrypted);
    EXPECT_EQ(BytesToHex(tag), vector.Tag);

    // Kept because Open decrypts data in place, while the checks below need the sealed bytes
    // again.
    const TBytes sealed = data;
    EXPECT_TRUE(cipher.Open(nonce, additional, data, tag));
    EXPECT_EQ(data, text);
    // Takes the nonce and the data by value, so each try works on a copy and leaves sealed as it
    // was.
    const auto opensWith = [&](TBytes changedNonce, TBytes changedData, TByteView changedTag) {
      return cipher.Open(changedNonce, additional, changedData, changedTag);
    };
    TBytes other = sealed, wrongNonce = nonce;
    other[3] ^= 1;
    // The last of the nonce's 12 bytes.
    wrongNonce[11] ^= 1;
    EXPECT_FALSE(opensWith(nonce, other, tag));
    EXPECT_FALSE(opensWith(wrongNonce, sealed, tag));
    // A shortened tag is refused, although the 15 bytes that are left are right.
    EXPECT_FALSE(opensWith(nonce, sealed, TByteView(tag).first(15)));
    // Changes the tag itself, so this check has to be the last one that uses it.
    tag[15] ^= 0x80;
    EXPECT_FALSE(opensWith(nonce, sealed, tag));
  }
  // AES takes keys of 16, 24 or 32 bytes, and the constructor already refuses others.
  EXPECT_THROW(TAeadCipher(AES, TBytes(15)), EVlError);
}

}  // namespace
}  // namespace vornask
