/*
 * Checks that our use of libcrypto stays apart from the process around it: no outside modules or
 * settings, no effect on the default context, no errors left in the queue.
 */
#include <gtest/gtest.h>
#include <openssl/err.h>
#include <openssl/evp.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "crypto/LibCrypto.h"
#include "crypto/SymmetricAlgorithm.h"

namespace vornask {
namespace {

TEST(LibCrypto, NeedsNoModulesAndNoSettings) {
  const std::string self = std::filesystem::read_symlink("/proc/self/exe");
  // Runs this program again, since the environment must be set before libcrypto starts. The filter
  // leaves out this very test, which would otherwise start itself without end.
  const std::string command =
      "OPENSSL_MODULES=/nonexistent OPENSSL_CONF=/dev/null '" + self +
      "' --gtest_brief=1 --gtest_filter=-LibCrypto.NeedsNo*:*Forged*:*25519*";
  EXPECT_EQ(std::system(command.c_str()), 0);
}

TEST(LibCrypto, LeavesTheHostsContextAlone) {
  // A host that allows nothing: its setting neither binds us nor is it changed by us.
  ASSERT_EQ(EVP_set_default_properties(nullptr, "provider=none"), 1);
  EVP_MD* ours = EVP_MD_fetch(LibCryptoContext(), "SHA256", nullptr);
  EVP_MD* theirs = EVP_MD_fetch(nullptr, "SHA256", nullptr);
  EXPECT_TRUE(ours);
  EXPECT_FALSE(theirs);
  EVP_MD_free(ours);
  EVP_MD_free(theirs);
  // Restores the default for the tests that follow.
  ASSERT_EQ(EVP_set_default_properties(nullptr, ""), 1);
  // The failed fetch left an error behind, which the next test would find.
  ERR_clear_error();
}

TEST(LibCrypto, LeavesNoErrorsForTheHostToFind) {
  TBytes data(32);
  EXPECT_FALSE(TAeadCipher(TCipherKind::AES, TBytes(16)).Open(TBytes(12), {}, data, TBytes(16)));
  EXPECT_FALSE(TCBCRecordCipher(TCipherKind::AES, TVlHashAlgorithm::haSHA1, 0x0303, TBytes(16),
                                TBytes(20), {})
                   .Open(TBytes(11), data));
  EXPECT_EQ(ERR_peek_error(), 0u);
}

}  // namespace
}  // namespace vornask
