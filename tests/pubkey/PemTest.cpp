/*
 * Checks that PEM blocks are found by their label and that long text is broken into lines of a
 * given width.
 */
#include <gtest/gtest.h>

#include "foundation/VlErrors.h"
#include "pubkey/Pem.h"

namespace vornask {
namespace {

TEST(Pem, FindsBlocksWhereverTheyStand) {
  const std::string text =
      "Subject: somebody\r\n-----BEGIN KEY-----\r\nAAAA\r\n-----END KEY-----\n"
      "-----BEGIN KEY-----\nBBBB\n-----END KEY-----\n";
  const auto first = ExtractPEMBlock(text, "KEY");
  ASSERT_TRUE(first);
  EXPECT_EQ(first->Body, "AAAA");
  // End counts from the start of the text that was searched, so cutting there continues behind the
  // first block.
  const auto second = ExtractPEMBlock(std::string_view(text).substr(first->End), "KEY");
  ASSERT_TRUE(second);
  EXPECT_EQ(second->Body, "BBBB");
  EXPECT_FALSE(ExtractPEMBlock(text, "PUBLIC KEY"));
  EXPECT_THROW(ExtractPEMBlock("-----BEGIN KEY-----\nAAAA", "KEY"), EVlError);
}

TEST(Pem, WritesLinesOfTheirWidth) {
  const std::string text(130, 'x');
  const auto line = [](std::size_t count, const char* end) {
    return std::string(count, 'x') + end;
  };
  EXPECT_EQ(WriteLines(text, 64), line(64, "\n") + line(64, "\n") + line(2, "\n"));
  // The backslash counts towards the width: 63 letters and it make 64, and 130 - 126 leaves 4.
  EXPECT_EQ(WriteLines(text, 64, true), line(63, "\\\n") + line(63, "\\\n") + line(4, "\n"));
  EXPECT_EQ(WriteLines("", 64), "");
}

}  // namespace
}  // namespace vornask
