/*
 * Feeds texts to ParseSize and to the SSH algorithm lists and checks what comes out. ParseSize
 * changes the string it is given, so its cases compare both the number returned and the text left.
 */
#include <gtest/gtest.h>

#include "foundation/VlErrors.h"
#include "pubkey/SSHInfo.h"

namespace vornask {
namespace {

TEST(SSHInfo, ReadsSizes) {
  const struct {
    const char* Text;
    // A number without a unit counts kilobytes: 512 gives 512 * 1024 = 524288. 1.5 MB gives 1.5 *
    // 1048576 = 1572864.
    std::int64_t Size;
    const char* Left;
  } cases[] = {{"", 0, ""},
               {"1G", 1073741824, "1G"},
               {" 1.5 MB", 1572864, " 1.5 M"},
               {"512", 524288, "512"},
               {"2K", 2048, "2K"}};
  for (const auto& c : cases) {
    std::string text = c.Text;
    EXPECT_EQ(ParseSize(text), c.Size) << c.Text;
    EXPECT_EQ(text, c.Left);
  }
  for (std::string text : {"2k", "M", "1,5M", "99999999999G", "nan"})
    EXPECT_THROW(ParseSize(text), EConvertError) << text;
}

TEST(SSHInfo, NamesAlgorithmsAsSSHDoes) {
  TVlSSHCiphers ciphers;
  // Blanks and capitals are accepted here, but the list is written back trimmed and in lower case.
  ciphers.SetAsString(" AES256-CTR ,3des-cbc");
  ASSERT_EQ(ciphers.GetCount(), 2u);
  EXPECT_EQ(ciphers[0].Algorithm, TVlSymmetricAlgorithm::saAES256_ctr);
  EXPECT_EQ(ciphers.GetAsString(), "aes256-ctr,3des-cbc");
  EXPECT_THROW(ciphers.SetAsString("rot13"), EVlError);

  TVlSSHKeyExchangeAlgorithms exchanges;
  exchanges.SetAsString("curve25519-sha256");
  EXPECT_EQ(exchanges[0].Algorithm, TVlKeyExchangeAlgorithm::keCurve25519_SHA256);
}

}  // namespace
}  // namespace vornask
