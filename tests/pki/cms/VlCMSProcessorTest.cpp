/*
 * Drives the processor that signs, encrypts, decrypts and verifies with one certificate, given
 * directly or looked up by name in a storage. Messages go round through memory in the three
 * encodings and through files, and a second person's processor must fail on them. Verification
 * reports failure by throwing, so a bare call to Verify is a check in itself.
 */
#include "People.h"
#include "pki/VlFileStorage.h"
#include "pki/cms/VlCMSProcessor.h"

namespace vornask {
namespace {

using namespace test;
using enum TVlErrorCode;
using enum TVlCMSEncoding;

const TBytes kText = Bytes("Dear reader");

TVlCMSProcessor ProcessorOf(const std::string& name) {
  TVlCMSProcessor processor;
  processor.SetCertificate(ReadPerson(name));
  return processor;
}

TEST(VlCMSProcessor, ReadsWhatItWrites) {
  const TVlCMSProcessor processor = ProcessorOf("rsa"), other = ProcessorOf("other");
  for (const TVlCMSEncoding encoding : {cePEM, ceSMIME, ceDER}) {
    SCOPED_TRACE(static_cast<int>(encoding));
    // The S/MIME form is just the body, so a head and its blank line are put before it; the other
    // encodings pass through unchanged.
    const auto mail = [&](TBytes message) {  // with the head that the caller writes
      const TBytes head = Bytes("MIME-Version: 1.0\r\nSubject: test\r\n\r\n");
      if (encoding == ceSMIME) message.insert(message.begin(), head.begin(), head.end());
      return message;
    };
    EXPECT_EQ(processor.Decrypt(mail(processor.Encrypt(kText, encoding))), kText);

    const TBytes signedMail = mail(processor.Sign(kText, true, encoding));
    processor.Verify(signedMail);
    // A missing signer is reported with the same code as a missing recipient.
    EXPECT_EQ(ErrorOf([&] { other.Verify(signedMail); }), seRecipientInfoNotFound);

    const TBytes both = mail(processor.SignAndEncrypt(kText, encoding));
    EXPECT_EQ(processor.DecryptAndVerify(both), kText);
    EXPECT_EQ(ErrorOf([&] { other.DecryptAndVerify(both); }), seRecipientInfoNotFound);
  }
  const TBytes unsignedMail = processor.Encrypt(kText, cePEM);
  // Decryption succeeds here, but the text inside is no signed message. It must be refused, not
  // returned as if verified.
  EXPECT_EQ(ErrorOf([&] { processor.DecryptAndVerify(unsignedMail); }), seWrongDataFormat);
}

TEST(VlCMSProcessor, WorksOnFiles) {
  const TWorkbench bench;
  const TVlCMSProcessor processor = ProcessorOf("rsa");
  bench.Write("text", kText);
  const std::string text = bench.Path("text"), message = bench.Path("message"),
                    work = bench.Path("work"), found = bench.Path("found");
  processor.SignAndEncryptFile(text, message, work, cePEM);
  processor.DecryptAndVerifyFile(message, found, work);
  EXPECT_EQ(bench.Read("found"), kText);

  // Writing over the source would destroy it while it is read, so equal paths are refused before
  // the file is touched, as the next check shows.
  EXPECT_EQ(ErrorOf([&] { processor.EncryptFile(text, text, ceDER); }), seInvalidInputArgs);
  EXPECT_EQ(bench.Read("text"), kText);
}

TEST(VlCMSProcessor, FindsItsCertificateInAStorage) {
  TVlCMSProcessor processor;
  // The lookup fails in steps: first for want of a storage, then for want of a certificate with
  // that name. Neither failure sticks, since a later SetCertificateName is enough to make it work.
  EXPECT_EQ(ErrorOf([&] { processor.GetCertificate(); }), seStorageNoSet);
  TVlMemoryStorage storage;
  storage.GetCertificates().Add("me", ReadPerson("rsa"));
  processor.Storage = &storage;
  processor.SetCertificateName("somebody");
  EXPECT_EQ(ErrorOf([&] { processor.GetCertificate(); }), seCertificateNotDefined);
  processor.SetCertificateName("me");
  EXPECT_EQ(processor.Decrypt(processor.Encrypt(kText, ceDER)), kText);

  // The setters refuse unsuitable algorithms at once, not when a message is made.
  EXPECT_EQ(ErrorOf([&] { processor.SetEncryptionAlgorithm(TVlSymmetricAlgorithm::saAES256_ctr); }),
            seCipherNotSupported);
  EXPECT_EQ(ErrorOf([&] { processor.SetDigestAlgorithm(TVlHashAlgorithm::haNone); }),
            seUnknownHashAlgorithm);
}

TEST(VlCMSProcessor, FindsThePrivateKeyInTheFilesOfAStorage) {
  const TWorkbench bench;
  const TCertificatePtr person = ReadPerson("rsa");
  // Both objects stand on the same folder, and reopened is created before anything is added, so it
  // has to find what the other one wrote to the files.
  TVlFileStorage storage(bench.Path("storage")), reopened(bench.Path("storage"));
  // The key is stored under another name than its certificate and beside an EC key. It must
  // therefore be found by belonging to the certificate, not by name or by being the first.
  storage.GetKeys().Add("another", std::make_shared<TVlKey>(ReadPerson("ec")->GetKey()));
  storage.GetKeys().Add("mine", std::make_shared<TVlKey>(person->GetKey()));
  storage.GetCertificates().Add("me", person);

  TVlCMSProcessor processor;
  processor.Storage = &reopened;
  processor.SetCertificateName("me");
  EXPECT_EQ(processor.DecryptAndVerify(processor.SignAndEncrypt(kText, ceDER)), kText);
}

}  // namespace
}  // namespace vornask
