#include <gtest/gtest.h>

#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using enum TVlErrorCode;

TEST(VlError, CarriesItsCodeAndText) {
  // Anchors along the table: a line too many or too few would shift all that follow.
  EXPECT_EQ(static_cast<int>(seInvalidMessage), 90);
  EXPECT_EQ(static_cast<int>(seCertificateNotValid), 182);
  EXPECT_EQ(static_cast<int>(sePropertyNotDefined), 300);
  EXPECT_EQ(EVlError(seInvalidMessage).Message(), "Protocol error: message is invalid");
  EXPECT_EQ(EVlError(seInvalidMessage).ErrorCode, seInvalidMessage);
  EXPECT_EQ(EVlError(seSuccess).Message(), "");
  EXPECT_EQ(EVlError("own text").ErrorCode, seInternalError);
}

TEST(VlError, FillsPlaceholdersOnlyWhenAsked) {
  EXPECT_EQ(EVlError(seUnknownAlgorithm).Message(), "Unknown algorithm %s");
  EXPECT_EQ(EVlError::CreateFmt(seUnknownAlgorithm, "%s").Message(), "Unknown algorithm %s");
  EXPECT_EQ(EVlError::CreateFmt(seFailureAlert, 40).Message(),
            "The other side has sent a failure alert: [40]");
}

}  // namespace
}  // namespace vornask
