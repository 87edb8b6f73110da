/*
 * Writes keys in each format, reads them back, and lets openssl, ssh-keygen or puttygen read the
 * same file where they are installed. The other program matters because a mistake made alike in
 * writing and reading would pass the round trip; the public key it prints must equal the key we
 * began with. Further tests search the heap for private numbers after use, and check the error
 * codes for keys and options that a format can't hold.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "HeapSearch.h"
#include "Workbench.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pubkey/KeyNumbers.h"
#include "pubkey/VlKey.h"

namespace vornask {
namespace {

using enum TVlKeyFormat;
using enum TVlSymmetricAlgorithm;
using test::ReadKey;

// What each format takes; another program reads the file, and says which key it is.
struct TCase {
  const char* Program;
  const char* File;
  TVlKeyFormat Format;
  // Also written to the file "password" for the commands that read it there. The openssl command
  // has its password built in, so an encrypted row for openssl must use the same one.
  const char* Password;
  TVlSymmetricAlgorithm Cipher;
  const char* Command;  // makes "public" out of "key"
};

TEST(KeyFormats, AreReadByOtherPrograms) {
  constexpr const char* kOpenSSL = "openssl pkey -in key -passin pass:s3cret -pubout -out public";
  constexpr const char* kSSHKeygen = "ssh-keygen -y -P \"$(cat password)\" -f key >public";
  constexpr const char* kPuttygen =
      "puttygen key --old-passphrase password -O public-openssh -o public";
  const TCase cases[] = {
      {"openssl", "rsa.pem", kfPKCS1, "", saAES256_cbc, kOpenSSL},
      {"openssl", "ec.pem", kfPKCS1, "", saAES256_cbc, kOpenSSL},
      {"openssl", "dsa.pem", kfPKCS1, "", saAES256_cbc, kOpenSSL},
      {"openssl", "ed25519.pem", kfPKCS1, "", saAES256_cbc, kOpenSSL},
      {"openssl", "rsa-pss.pem", kfPKCS8, "", saAES256_cbc, kOpenSSL},
      {"openssl", "x25519.pem", kfPKCS8enc, "s3cret", saAES128_cbc, kOpenSSL},
      {"openssl", "rsa.pem", kfPKCS8enc, "s3cret", saTripleDES_cbc, kOpenSSL},
      {"ssh-keygen", "rsa.pem", kfOpenSSH, "", saAES256_ctr, kSSHKeygen},
      {"ssh-keygen", "ec.pem", kfOpenSSH, "s3cret", saAES256_ctr, kSSHKeygen},
      {"ssh-keygen", "ed25519.pem", kfOpenSSH, "", saAES128_cbc, kSSHKeygen},
      {"puttygen", "rsa.pem", kfPuTTY, "", saAES256_cbc, kPuttygen},
      {"puttygen", "ec.pem", kfPuTTY, "s3cret", saAES256_cbc, kPuttygen},
      {"puttygen", "ed25519.pem", kfPuTTY, "s3cret", saAES256_cbc, kPuttygen},
      {"puttygen", "dsa.pem", kfPuTTY, "", saAES256_cbc, kPuttygen},
      {"puttygen", "rsa.pem", kfSSH2, "s3cret", saAES256_cbc, kPuttygen},
      {"puttygen", "dsa.pem", kfSSH2, "", saAES256_cbc, kPuttygen},
  };
  for (const TCase& c : cases) {
    SCOPED_TRACE(std::string(c.Program) + " " + c.File + " " +
                 std::to_string(static_cast<int>(c.Format)));
    const TVlKey key = ReadKey(c.File);
    const TSecretBytes file = key.ExportTo(c.Format, false, c.Password, c.Cipher);
    const TVlKey again = TVlKey::ImportFrom(file, c.Password);
    // IsEqual also holds between a private key and its public half, as the last check of the loop
    // relies on, so whether the private part survived is asked separately.
    EXPECT_TRUE(again.IsEqual(key) && again.GetIsPrivate());
    // This comes after the round trip, so that part is tested even where the program is missing.
    if (!test::HasProgram(c.Program)) continue;
    const test::TWorkbench bench;
    bench.Write("key", file);
    bench.Write("password", AsBytes(c.Password));
    ASSERT_TRUE(bench.Run(c.Command));
    EXPECT_TRUE(TVlKey::ImportFrom(bench.Read("public")).IsEqual(key));
  }
}

TEST(KeyFormats, LeaveNoPrivateNumberInMemory) {
  static std::array<char, 16> number, reversed;  // not on the heap
  const std::pair<TVlKeyFormat, const char*> cases[] = {
      {kfOpenSSH, ""}, {kfOpenSSH, "s3cret"}, {kfPuTTY, ""}, {kfPuTTY, "s3cret"}};
  for (const auto& [format, password] : cases) {
    {
      // The inner block ends before the heap is searched, so the file, the imported key and its
      // numbers are destroyed by then, and a hit can only be a copy they left behind.
      const TSecretBytes file =
          TVlKey::GenerateEC(TVlECName::secp256r1).ExportTo(format, false, password);
      const auto numbers = std::get<TECNumbers>(GetKeyNumbers(TVlKey::ImportFrom(file, password)));
      // Of the private value its last 16 bytes are enough to know it by, and they don't depend on
      // zeros at its front.
      std::copy_n(numbers.PrivateValue.end() - number.size(), number.size(), number.begin());
      // Big number code often stores the lowest byte first, so the number is searched for
      // backwards too.
      std::reverse_copy(number.begin(), number.end(), reversed.begin());
    }
    EXPECT_EQ(test::CountInHeap({number.data(), number.size()}), 0);
    EXPECT_EQ(test::CountInHeap({reversed.data(), reversed.size()}), 0);
  }
}

TEST(KeyFormats, HoldPublicKeys) {
  const struct {
    const char* File;
    TVlKeyFormat Format;
    const char *Program, *Command;
  } cases[] = {
      {"rsa.pem", kfPKCS1, "openssl", "openssl rsa -RSAPublicKey_in -in key -pubout -out public"},
      {"ec.pem", kfPKCS1, "openssl", "openssl pkey -pubin -in key -out public"},
      {"ed25519.pem", kfPKCS8, "openssl", "openssl pkey -pubin -in key -out public"},
      {"ec.pem", kfOpenSSH, "ssh-keygen", "ssh-keygen -e -m PKCS8 -f key >public"},
      {"dsa.pem", kfSSH2, "ssh-keygen", "ssh-keygen -i -f key >public"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.Command);
    const TVlKey key = ReadKey(c.File);
    // PKCS#1 answers a comment with an error, so these formats get none. The long one shows that a
    // comment spread over several lines is read back properly.
    const bool isPKCS = c.Format == kfPKCS1 || c.Format == kfPKCS8;
    const std::string comment = isPKCS ? "" : std::string(100, 'c');  // longer than a line
    const TSecretBytes file = key.ExportTo(c.Format, true, {}, saAES256_cbc, comment);
    const TVlKey again = TVlKey::ImportFrom(file);
    EXPECT_TRUE(again.IsEqual(key) && !again.GetIsPrivate());
    if (!test::HasProgram(c.Program)) continue;
    const test::TWorkbench bench;
    bench.Write("key", file);
    ASSERT_TRUE(bench.Run(c.Command));
    EXPECT_TRUE(TVlKey::ImportFrom(bench.Read("public")).IsEqual(key));
  }
}

TEST(KeyFormats, RefuseWhatTheyHaveNoPlaceFor) {
  using enum TVlErrorCode;
  // Each row asks for one thing that the format can't hold, and names the code for it. Keys with
  // three primes fail where a format has room for two only. The line break in the last comment
  // would begin a second key in a format that has one key to a line.
  const struct {
    const char* File;
    TVlKeyFormat Format;
    bool PublicOnly;
    const char *Password, *Comment;
    TVlErrorCode Error;
  } cases[] = {{"rsa.pem", kfPKCS8, false, "s3cret", "", seNotCompatibleFormatWithPassphrase},
               {"rsa.pem", kfPKCS1, false, "", "me", seNotCompatibleFormatWithComment},
               {"rsa.pem", kfPuTTY, true, "", "", seNotCompatibleFormatWithPublicKeyOnly},
               {"ec.pem", kfSSH2, false, "", "", seNotCompatibleFormatWithECKey},
               {"x25519.pem", kfOpenSSH, true, "", "", seNotCompatibleFormatWithECKey},
               {"rsa-public.pem", kfPKCS8, false, "", "", seKeyNotPrivate},
               {"rsa-public.pem", kfOpenSSH, false, "", "", seKeyNotPrivate},
               {"rsa-three-primes.pem", kfOpenSSH, false, "", "", seBadKeyAlgorithm},
               {"rsa-three-primes.pem", kfPuTTY, false, "", "", seBadKeyAlgorithm},
               {"rsa-three-primes.pem", kfSSH2, false, "", "", seBadKeyAlgorithm},
               {"rsa.pem", kfOpenSSH, true, "", "me\nssh-rsa AAAA", seInvalidInputArgs}};
  for (const auto& c : cases) {
    try {
      ReadKey(c.File).ExportTo(c.Format, c.PublicOnly, c.Password, saAES256_cbc, c.Comment);
      // Reached only if the export went through; the loop then goes on with the other rows.
      ADD_FAILURE() << VlErrorMessage(c.Error);
    } catch (const EVlError& error) {
      EXPECT_EQ(error.ErrorCode, c.Error) << error.what();
    }
  }
}

}  // namespace
}  // namespace vornask
