/*
 * Feeds SSH packets to a TSsh2DataHandler and checks what comes out: payloads, errors, and the
 * number of bytes still missing. TCollector is the receiving end and hands on its bytes singly, so
 * that packets are met half finished. They come from hex strings or from TSsh2Packet. For
 * protected ones both ends need ciphers and MACs made alike by Protect, set before the first byte.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "crypto/CipherFactory.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pubkey/ssh/Ssh2Packet.h"

namespace vornask {
namespace {

class TCollector : public TSsh2DataHandler {
 public:
  std::vector<std::string> Payloads, Errors;

  void OnPacket(TSSHDataReader payload) override {
    const TByteView bytes = payload.ReadRest();
    Payloads.emplace_back(bytes.begin(), bytes.end());
  }
  void OnError(const std::exception& error) override { Errors.emplace_back(error.what()); }
  void OnDisconnect() override {}

  // The answer to the last byte, when they come one by one.
  std::size_t ProcessEachByte(TByteView bytes) {
    std::size_t needed = 0;
    for (const std::uint8_t byte : bytes) {
      // Add counts the byte once it is in place, and ProcessData runs after each one, so it meets
      // the packet at each unfinished length.
      received_.EnsureSpace(1)[0] = byte;
      received_.Add(1);
      needed = ProcessData(received_);
    }
    return needed;
  }

 private:
  TDataPacket received_;
};

// The upper bound is left out: Count(16, 32) gives the sixteen values 16 to 31.
TBytes Count(std::uint8_t from, std::uint8_t to) {
  TBytes bytes;
  for (; from < to; ++from) bytes.push_back(from);
  return bytes;
}

// Makes new objects at each call, because the chaining value or counter of a cipher moves on with
// the data. Two ends must not share one, but have to start from the same values.
TSsh2Protection Protect(TVlSymmetricAlgorithm cipher, bool encryptThenMac) {
  return {CipherFactory::CreateCipher(cipher, Count(0, 16), Count(16, 32)),
          CipherFactory::CreateHMAC(TVlHashAlgorithm::haSHA2_256, Count(0, 32)), encryptThenMac};
}

using TStrings = std::vector<std::string>;

// Two packets in each order, put together with Python's hmac and "openssl enc".
TEST(Ssh2Packet, OpensWhatOthersProtected) {
  const struct {
    TVlSymmetricAlgorithm Cipher;
    bool EncryptThenMac;
    const char* Bytes;
  } cases[] = {
      {TVlSymmetricAlgorithm::saAES128_cbc, false,
       "88f6242930c05118f587c7076faab4fedd265a1c70acf6c932451f2d51c927e3125e6a468ef90d42"
       "cfc3d3452d693c49587e97cc182c708a9d7e3c265000f42a5bf2096af2ea364d91699cbeb6a556d3"
       "e4b24e7cc6371439ff6b0b8442d6eb23eb76ace071f712f2c4508fde0015cf89"},
      {TVlSymmetricAlgorithm::saAES128_ctr, false,
       "07feef78e7b36a1ce37aee118e949293dd265a1c70acf6c932451f2d51c927e3125e6a468ef90d42"
       "cfc3d3452d693c4992c2c518d278ea67660a1801e497ba28ba405b0c5091e9ba74879b3db0c42c6b"
       "e4b24e7cc6371439ff6b0b8442d6eb23eb76ace071f712f2c4508fde0015cf89"},
      {TVlSymmetricAlgorithm::saAES128_cbc, true,
       "00000010e56a26f090717b51e5a5373e85b37a13713143b1eb5b11a067f14a39c40b8ec0badda104"
       "6687c5c30c714142b5b47cdb000000208f51fa2336296d713c8d5aec415bb0bdbd22663e8e7d42d1"
       "3844ceee478e617e52c67f2db28cd83c55742442bb8ee32fe1134ef9e3990306a158c94c3058be4b"},
      {TVlSymmetricAlgorithm::saAES128_ctr, true,
       "000000100d98860692a1214cb22ccc33acb6b0b19fb1f2636f8f73843f83ae99b0f34fb579b2b9f8"
       "e69ec9e17f4f81defd9fee4d000000209cb6ad61f87fe76129171942fb98bd63af55297624f4e9ba"
       "74879b3db0c42c6b04e4abf0a3bb1704e95753a413b29b62d049608d9d784f46cbb024a939b303a1"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.Bytes);
    const TBytes bytes = HexToBytes(c.Bytes);
    TCollector collector;
    collector.SetCipherAndMac(Protect(c.Cipher, c.EncryptThenMac));
    EXPECT_EQ(collector.ProcessEachByte(bytes), 0u);
    EXPECT_EQ(collector.Payloads, (TStrings{"first", "the second packet"}));
    EXPECT_EQ(collector.GetSequenceNumber(), 2u);
    EXPECT_TRUE(collector.Errors.empty());

    TBytes damaged = bytes;
    // Without encryptThenMac the first packet takes 16 bytes and its MAC places 16 to 47; with it,
    // 4 + 16 bytes and places 20 to 51. Place 40 is in the MAC either way.
    damaged[40] ^= 1;  // in the first packet's MAC
    TCollector careful;
    careful.SetCipherAndMac(Protect(c.Cipher, c.EncryptThenMac));
    careful.ProcessEachByte(damaged);
    EXPECT_TRUE(careful.Payloads.empty());
    EXPECT_EQ(careful.Errors,
              TStrings{std::string(VlErrorMessage(TVlErrorCode::seHashVerificationNotCorrespond))});
  }
}

TEST(Ssh2Packet, PadsToWholeBlocks) {
  const struct {
    bool HasCipher, EncryptThenMac;
    // The length field takes 4 bytes, the padding length 1 and the padding at least 4, filled up
    // to a multiple of 8, or of 16 with AES. A plain payload of 8 makes 13 + 4 = 17, so 24. With
    // encryptThenMac the length field stays out of the multiple: 1 + 12 + 4 = 17 becomes 32, and
    // its 4 bytes come on top.
    std::size_t PayloadSize, Size;  // without the MAC
  } cases[] = {{false, false, 5, 16},    {false, false, 7, 16},   {false, false, 8, 24},
               {true, false, 5, 16},     {true, false, 12, 32},   {true, true, 0, 4 + 16},
               {true, true, 12, 4 + 32}, {true, true, 11, 4 + 16}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.PayloadSize);
    // Called once for each side, so that both begin with a fresh counter.
    const auto protect = [&] {
      return c.HasCipher ? Protect(TVlSymmetricAlgorithm::saAES128_ctr, c.EncryptThenMac)
                         : TSsh2Protection();
    };
    const std::string payload(c.PayloadSize, 'x');
    TSsh2Packet packet;
    packet.SetCipherAndMac(protect());
    packet.Build(AsBytes(payload), 0);
    EXPECT_EQ(packet.GetBytes().size(), c.Size + (c.HasCipher ? 32 : 0));
    TCollector collector;
    collector.SetCipherAndMac(protect());
    collector.ProcessEachByte(packet.GetBytes());
    EXPECT_EQ(collector.Payloads, TStrings{payload});
  }
}

TEST(Ssh2Packet, SaysHowManyBytesAreMissing) {
  TCollector collector;
  EXPECT_EQ(collector.ProcessEachByte(HexToBytes("0000")), 2u);
  EXPECT_EQ(collector.ProcessEachByte(HexToBytes("000c")), 12u);
  EXPECT_EQ(collector.ProcessEachByte(HexToBytes("06")), 11u);
  // Five bytes of payload and six of padding, the 11 that were missing.
  collector.ProcessEachByte(HexToBytes("6162636465000000000000"));
  EXPECT_EQ(collector.Payloads, TStrings{"abcde"});
}

TEST(Ssh2Packet, RefusesSizesThatCannotBe) {
  const struct {
    // Without an Error the size is accepted: 0x20800 is 133120, and one more is refused. Of the 12
    // bytes in a packet one holds the padding length, so the padding can take 11 at most.
    const char *Bytes, *Error;
  } cases[] = {{"00000000", "Packet size 0 is invalid"},
               {"00020801", "Packet size 133121 is invalid"},
               {"0000000c030000000000000000000000", "Padding length 3 is invalid"},
               {"0000000c0c0000000000000000000000", "Padding length 12 is invalid"},
               {"00020800", nullptr}};
  for (const auto& c : cases) {
    TCollector collector;
    collector.ProcessEachByte(HexToBytes(c.Bytes));
    EXPECT_EQ(collector.Errors, c.Error ? TStrings{c.Error} : TStrings());
  }
}

}  // namespace
}  // namespace vornask
