/*
 * Decodes the DER of PSS and OAEP parameters, compares the fields, and encodes them again. The
 * result may be shorter than the input, because defaults, NULLs and the OAEP label aren't written.
 */
#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pubkey/KeyParams.h"

namespace vornask {
namespace {

using enum TVlHashAlgorithm;

// Written by hand after RFC 4055; the forms with a NULL behind each identifier are OpenSSL's.
constexpr const char kSHA256WithNull[] =
    "3034a00f300d06096086480165030402010500"
    "a11c301a06092a864886f70d010108300d06096086480165030402010500"
    "a203020120";

TEST(KeyParams, ReadAndWritePSS) {
  const struct {
    const char* Der;
    TVlPSSParams Params;
    // The last field of the parameters is 0 where the input has no trailer and 1 where it spells
    // one out, so the third row keeps its trailer although it is the default. The fourth loses two
    // NULLs of two bytes each: 52 bytes of content become 48.
    const char* Written;
  } cases[] = {{"3000", {}, "3000"},
               {"3012a00b300906052b0e03021a0500a203020114", {}, "3000"},  // all in it is a default
               {"3005a303020101", {haSHA1, haSHA1, 20, 1}, "3005a303020101"},
               {kSHA256WithNull,
                {haSHA2_256, haSHA2_256, 32, 0},
                "3030a00d300b0609608648016503040201"
                "a11a301806092a864886f70d010108300b0609608648016503040201"
                "a203020120"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.Der);
    const TVlPSSParams params = TVlPSSParams::Decode(HexToBytes(c.Der));
    EXPECT_EQ(params, c.Params);
    EXPECT_EQ(BytesToHex(params.Encode()), c.Written);
  }
}

TEST(KeyParams, ReadOAEPAndPassOverItsLabel) {
  const TBytes der = HexToBytes(
      "302ba00d300b0609608648016503040201"
      "a21a301806092a864886f70d010109040b6c6162656c206f66207573");
  const TVlOAEPParams params = TVlOAEPParams::Decode(der);
  EXPECT_EQ(params, (TVlOAEPParams{haSHA2_256, haSHA1}));
  // The label's element takes 28 of the 43 bytes of content, which leaves 15, or 0f.
  EXPECT_EQ(BytesToHex(params.Encode()), "300fa00d300b0609608648016503040201");
}

TEST(KeyParams, SayWhatTheyDontKnow) {
  // In turn: no input, a NULL instead of a SEQUENCE, an unknown hash, and an unknown mask
  // function.
  const struct {
    const char* Der;
    TVlErrorCode Error;
  } cases[] = {{"", TVlErrorCode::seInvalidInputArgs},
               {"0500", TVlErrorCode::seWrongDataFormat},
               {"300aa008300606042a030405", TVlErrorCode::seUnknownHashAlgorithm},
               {"300aa108300606042a030405", TVlErrorCode::seUnknownMGFId}};
  for (const auto& c : cases) {
    try {
      TVlPSSParams::Decode(HexToBytes(c.Der));
      ADD_FAILURE() << c.Der;
    } catch (const EVlError& error) {
      EXPECT_EQ(error.ErrorCode, c.Error) << c.Der;
    }
  }
  EXPECT_THROW((TVlPSSParams{haNone}.Encode()), EVlError);
}

}  // namespace
}  // namespace vornask
