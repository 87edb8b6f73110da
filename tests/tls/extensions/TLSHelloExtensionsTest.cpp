/*
 * Reads and writes the extension block of TLS hellos, as hex text. Read parses a block for the
 * message it stands in and wants it used up to the last byte; Write does the reverse for a message
 * and a protocol version. Published hellos give the correct cases, and short handmade blocks the
 * faults with their alerts. The rest fixes the rules for order, padding, unknown codes and the
 * form an extension takes in each message.
 */
#include <gtest/gtest.h>

#include <string>

#include "foundation/Hex.h"
#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/GreaseExtension.h"
#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/extensions/NameExtensions.h"
#include "tls/extensions/ResumptionExtensions.h"
#include "tls/extensions/SignatureAlgorithmsExtension.h"
#include "tls/extensions/SizeExtensions.h"
#include "tls/extensions/TLSHelloExtensions.h"
#include "tls/extensions/VersionExtensions.h"

namespace vornask {
namespace {

using enum TExtensionPlace;
using enum TVlSSLProtocol;
using enum TVlKExNamedGroupType;

// The extensions of both hellos in section 3 of RFC 8448.
constexpr std::string_view kClientBlock =
    "00910000000b0009000006736572766572ff01000100000a00140012001d00170018001901000101010201030104"
    "00230000003300260024001d002099381de560e4bd43d23d8e435a7dbafeb3c06e51c13cae4d5413691e529aaf2c"
    "002b0003020304000d0020001e040305030603020308040805080604010501060102010402050206020202002d00"
    "020101001c00024001";
constexpr std::string_view kServerBlock =
    "002e00330024001d0020c9828876112095fe66762bdbf7c672e156d6cc253b833df1dd69b1b04e751f0f002b0002"
    "0304";

// Callers pass temporaries and use the result afterwards, so the extensions must not keep views
// into the block. RaiseInvalidMessage decides what is thrown when the reader runs out of bytes,
// and ExpectEnd refuses bytes behind the block.
TTLSHelloExtensions Read(const TBytes& block, TExtensionPlace place) {
  TTLSHelloExtensions extensions;
  TByteReader reader(block, RaiseInvalidMessage);
  extensions.ReadExtensions(reader, place);
  reader.ExpectEnd();
  return extensions;
}

// The result includes the two bytes of the block's length, so it can be compared with a whole
// block.
std::string Write(const TTLSHelloExtensions& extensions, TExtensionPlace place,
                  TVlSSLProtocol protocol = spTls13) {
  TByteWriter writer;
  extensions.WriteExtensions(writer, place, protocol);
  return BytesToHex(writer.Bytes);
}

TEST(TLSHelloExtensions, ReadsThePublishedClientHello) {
  const TTLSHelloExtensions extensions = Read(HexToBytes(kClientBlock), ClientHello);
  EXPECT_EQ(extensions.GetCount(), 9u);
  EXPECT_EQ(extensions.Find<TTLSServerNameExtension>()->ServerNames,
            std::vector<std::string>{"server"});
  EXPECT_TRUE(
      extensions.Find<TTLSRenegotiationIndicationExtension>()->RenegotiatedConnection.empty());
  const auto& groups = extensions.Find<TTLSSupportedGroupsExtension>()->GetGroups();
  // The order counts, as it is the client's order of preference.
  EXPECT_EQ(groups,
            (std::vector{kex_x25519, kex_secp256r1, kex_secp384r1, kex_secp521r1, kex_ffDHE2048,
                         kex_ffDHE3072, kex_ffDHE4096, kex_ffDHE6144, kex_ffDHE8192}));
  const auto& shares = extensions.Find<TTLSKeyShareExtension>()->Entries;
  ASSERT_EQ(shares.size(), 1u);
  EXPECT_EQ(shares[0].Group, kex_x25519);
  EXPECT_EQ(BytesToHex(shares[0].KeyExchange),
            "99381de560e4bd43d23d8e435a7dbafeb3c06e51c13cae4d5413691e529aaf2c");
  EXPECT_EQ(extensions.Find<TTLSSupportedVersionsExtension>()->Versions, TVlSSLProtocols{spTls13});
  // Without the four schemes for DSA keys, which nobody has.
  EXPECT_EQ(extensions.Find<TTLSSignatureAlgorithmsExtension>()->GetSchemes().size(), 11u);
  // The highest limit that TLS 1.3 allows: 2^14 bytes of content and one for the content type.
  EXPECT_EQ(extensions.Find<TTLSRecordSizeLimitExtension>()->GetRecordSizeLimit(), 16385);
}

TEST(TLSHelloExtensions, WritesThePublishedServerHello) {
  const TTLSHelloExtensions extensions = Read(HexToBytes(kServerBlock), ServerHello);
  EXPECT_EQ(extensions.Find<TTLSKeyShareExtension>()->Entries.at(0).KeyExchange.size(), 32u);
  // Byte for byte the same, so the extensions must keep the order in which they were read.
  EXPECT_EQ(Write(extensions, ServerHello), kServerBlock);
}

// Blocks and lists whose lengths do not add up end in a decode error, duplicates and forbidden
// values in an illegal parameter. The error code is checked too, because one alert covers several:
// illegal parameter goes with seWrongExtensionData as well as with seDuplicateKExNamedGroup.
TEST(TLSHelloExtensions, EndsFaultsInTheirAlerts) {
  constexpr auto kDecode = TVlAlertDescription::adDecodeError;
  constexpr auto kIllegal = TVlAlertDescription::adIllegalParameter;
  using enum TVlErrorCode;
  // Each block begins with its length in two bytes. 000500170000 promises 5 and brings 4.
  // 000400170001 keeps to its length, but the extension in it promises one byte and brings none.
  // The size limits 63 and 16386 lie just outside the accepted 64 to 16385.
  const struct {
    const char* Fault;
    const char* Block;
    // Decides how the data is read: supported versions (002b) are a list in a ClientHello but a
    // single version in a ServerHello, where a second one is left over as surplus bytes.
    TExtensionPlace Place;
    TVlAlertDescription Alert;
    TVlErrorCode Code;
  } cases[] = {
      {"block longer than the message", "000500170000", ClientHello, kDecode, seInvalidMessage},
      {"extension longer than the block", "000400170001", ClientHello, kDecode, seInvalidMessage},
      {"half a header", "00020017", ClientHello, kDecode, seInvalidMessage},
      {"twice the same", "00080017000000170000", ClientHello, kIllegal, seExtensionClassDuplicated},
      {"twice the same unknown", "00081234000012340000", ClientHello, kIllegal,
       seExtensionClassDuplicated},
      {"data where none may be", "00050017000100", ClientHello, kIllegal, seWrongExtensionData},
      {"list longer than its extension", "0006000a00020002", ClientHello, kDecode,
       seInvalidMessage},
      {"half a group", "0007000a0003000100", ClientHello, kDecode, seInvalidMessage},
      {"bytes behind a list", "0007000a0003000000", ClientHello, kDecode, seInvalidMessage},
      {"name of another kind",
       "000a0000000600040100"
       "0161",
       ClientHello, kIllegal, seWrongExtensionData},
      {"limit of 63 bytes", "0006001c0002003f", ClientHello, kIllegal, seWrongExtensionData},
      {"limit of 16386 bytes", "0006001c00024002", ClientHello, kIllegal, seWrongExtensionData},
      {"fragment length 5", "00050001000105", ClientHello, kIllegal, seWrongExtensionData},
      {"early data of 2 bytes", "0006002a00020000", ClientHello, kIllegal, seWrongExtensionData},
      {"grease of 2 bytes", "00060a0a00020000", ClientHello, kIllegal, seWrongExtensionData},
      {"TLS 1.2 selected", "0006002b00020303", ServerHello, kIllegal, seWrongExtensionData},
      {"two versions selected", "0008002b000403040303", ServerHello, kDecode, seInvalidMessage},
      {"two shares for a group", "00100033000c000a001d000161001d000162", ClientHello, kIllegal,
       seDuplicateKExNamedGroup},
      {"an answer in an unknown group", "000900330005ffff000161", ServerHello, kIllegal,
       seInvalidEllipticCurveName},
      {"two answers", "000e0033000a001d0001610017000162", ServerHello, kDecode, seInvalidMessage},
      {"a ticket without a binder", "000f0029000b0007000161000000000000", ClientHello, kDecode,
       seInvalidMessage},
      {"a binder without a ticket",
       "000a002900060000"
       "00020161",
       ClientHello, kIllegal, seWrongExtensionData},
      {"a ticket before the end",
       "00150029000d000700016100000000000201610017"
       "0000",
       ClientHello, kIllegal, seInvalidMessage},
  };
  for (const auto& c : cases) {
    try {
      Read(HexToBytes(c.Block), c.Place);
      // Does not leave the loop, so one accepted fault does not hide the cases after it. An
      // exception of another type is not caught below and ends the test.
      ADD_FAILURE() << c.Fault << " was accepted";
    } catch (const EVlAlertError& error) {
      EXPECT_EQ(error.Alert, c.Alert) << c.Fault;
      EXPECT_EQ(error.ErrorCode, c.Code) << c.Fault << ": " << error.what();
    }
  }
}

// The same class added in code, not read from a message, raises an error that names the class for
// the programmer.
TEST(TLSHelloExtensions, NamesTheClassThatIsThereTwice) {
  TTLSHelloExtensions extensions;
  extensions.FindOrAdd<TTLSServerNameExtension>();
  try {
    extensions.Add(std::make_unique<TTLSServerNameExtension>());
    FAIL();
  } catch (const EVlError& error) {
    EXPECT_STREQ(error.what(), "Extension class is duplicated: TTLSServerNameExtension");
  }
}

TEST(TLSHelloExtensions, PassesOverWhatItDoesNotKnow) {
  // Two of RFC 8701, two without a class, and unknown groups, versions and schemes.
  const TTLSHelloExtensions extensions = Read(HexToBytes("00311a1a00002a2a000100123400001235000161"
                                                         "000a00060004fafa001d002b000302"
                                                         "7f1c"
                                                         "000d00040002"
                                                         "ffff"
                                                         "002d00020105"),
                                              ClientHello);
  // Eight extensions come in and seven are counted. The GREASE entry that is found carries 0x1A1A,
  // the first of the two codes, and not 0x2A2A.
  EXPECT_EQ(extensions.GetCount(), 7u);
  EXPECT_EQ(extensions.Find<TTLSGreaseExtension>()->Code, 0x1A1A);
  // The unknown group 0xFAFA stands before x25519 and is dropped without harm to the one behind
  // it.
  EXPECT_EQ(extensions.Find<TTLSSupportedGroupsExtension>()->GetGroups(), std::vector{kex_x25519});
  // A list of nothing but unknown values leaves an extension that is present and empty; it is for
  // the code that negotiates to refuse it, not for the parser.
  EXPECT_TRUE(extensions.Find<TTLSSupportedVersionsExtension>()->Versions.IsEmpty());
  EXPECT_TRUE(extensions.Find<TTLSSignatureAlgorithmsExtension>()->GetSchemes().empty());
  EXPECT_TRUE(extensions.Find<TTLSPskKeyExchangeModesExtension>()->Modes.IsEmpty());
}

// Added as name, GREASE, key, master secret, but written with GREASE in front and the key at the
// end. TLS 1.3 demands the last place for the pre-shared key, because its binders are computed
// over the hello that precedes them.
TEST(TLSHelloExtensions, PutsGreaseFirstAndThePreSharedKeyLast) {
  TTLSHelloExtensions extensions;
  extensions.FindOrAdd<TTLSServerNameExtension>().ServerNames = {"a"};
  extensions.FindOrAdd<TTLSGreaseExtension>().Code = 0x0A0A;
  // One identity of one byte, its age 2 and a binder of one zero byte. The identities take 2 + 1 +
  // 4 = 7 bytes and the binders 1 + 1 = 2; with two lengths of 2 bytes each that makes 13, the
  // 000d below.
  extensions.FindOrAdd<TTLSPreSharedKeyExtension>().Identities = {{{1}, 2, TBytes(1)}};
  extensions.FindOrAdd<TTLSExtendedMasterSecretExtension>();
  EXPECT_EQ(Write(extensions, ClientHello),
            "0023"
            "0a0a0000"
            "0000000600040000"
            "0161"
            "00170000"
            "0029000d"
            "0007"
            "0001"
            "01"
            "00000002"
            "0002"
            "0100");
}

// Without padding the message has 4 bytes of header, 96 before the extensions, 2 for the block's
// length, 4 for the ticket's header and the ticket: 106 in all with an empty one. A ticket of 401
// bytes gives 507, and padding of 4 + 1 bytes makes 512. With 402 it is 508, where only a padding
// header without data would fit, so nothing is added. From there on the size is simply 106 more
// than the ticket.
TEST(TLSHelloExtensions, FillsAClientHelloUpTo512Bytes) {
  TTLSHelloExtensions extensions;
  auto& ticket = extensions.FindOrAdd<TTLSSessionTicketExtension>();
  const struct {
    std::size_t Ticket, Whole;
  } cases[] = {{0, 512}, {300, 512}, {401, 512}, {402, 508}, {403, 509}, {500, 606}};
  for (const auto& c : cases) {
    // The same set is written in every case, so padding must not stay behind in it and count
    // towards the next size.
    ticket.Ticket.resize(c.Ticket);
    THandshakeMessage hello(TVlHandshakeType::htClientHello);
    hello.Writer.WriteBytes(TBytes(96));  // all that precedes the extensions
    extensions.WriteExtensions(hello.Writer, ClientHello, spTls12);
    EXPECT_EQ(hello.GetBytes().size(), c.Whole) << c.Ticket;
  }
}

// One set serves three messages, and the place picks what is written and how. The key share is a
// whole entry in the ServerHello but only the group, 0017, in the HelloRetryRequest. The server
// name appears only in the EncryptedExtensions, as an empty answer.
TEST(TLSHelloExtensions, AnswersEachQuestionInItsMessage) {
  TTLSHelloExtensions extensions;
  extensions.FindOrAdd<TTLSKeyShareExtension>().Entries = {{kex_secp256r1, {7}}};
  // No version is set here, yet 0304 is written, in line with the TLS 1.3 that Write passes by
  // default.
  extensions.FindOrAdd<TTLSSupportedVersionsExtension>();
  extensions.FindOrAdd<TTLSServerNameExtension>();
  EXPECT_EQ(Write(extensions, ServerHello),
            "000f"
            "0033000500170001"
            "07"
            "002b0002"
            "0304");
  EXPECT_EQ(Write(extensions, HelloRetryRequest),
            "000c"
            "003300020017"
            "002b00020304");
  EXPECT_EQ(Write(extensions, EncryptedExtensions), "000400000000");

  // TLS 1.3 wants the empty list too; in older versions there is none.
  EXPECT_EQ(Write({}, EncryptedExtensions), "0000");
  // Here even the two bytes for the length are left out.
  EXPECT_EQ(Write({}, ServerHello, spTls12), "");
}

TEST(SignatureAlgorithmsExtension, FindsTheSchemeOfAKey) {
  TTLSSignatureAlgorithmsExtension schemes;
  schemes.AddByHashAndAlgorithm(TVlHashAlgorithm::haSHA2_256, TVlAsymmetricAlgorithm::aaRSA);
  // Ed25519 goes with no hash algorithm, as the signature scheme does its own hashing; hence
  // haNone.
  schemes.AddByHashAndAlgorithm(TVlHashAlgorithm::haNone, TVlAsymmetricAlgorithm::aaEC);
  EXPECT_EQ(schemes.GetSchemes(), (std::vector{TVlSSLSignatureScheme::ssRSA_PKCS1_SHA256,
                                               TVlSSLSignatureScheme::ssEd25519}));
  // There is no scheme for DSA keys, and asking for one is an error instead of being passed over.
  EXPECT_THROW(
      schemes.AddByHashAndAlgorithm(TVlHashAlgorithm::haSHA2_256, TVlAsymmetricAlgorithm::aaDSA),
      EVlError);
}

}  // namespace
}  // namespace vornask
