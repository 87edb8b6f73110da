// Reads PKCS #12 files (RFC 7292): keys and certificates under a password.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Bytes.h"
#include "pki/VlCRL.h"
#include "pki/VlCertificate.h"
#include "pki/VlStorage.h"
#include "pki/asn1/VlASN1.h"
#include "pubkey/PasswordEncryption.h"
#include "pubkey/VlKey.h"

namespace vornask {

// An item with what the file says of it.
template <class T>
struct TVlPKCS12Bag {
  std::shared_ptr<const T> Item;
  std::string FriendlyName;
  TBytes LocalKeyId;  // the same for a key and its certificate
};

struct TVlPKCS12Secret {  // a password or a key of a cipher, in some form of its writer's
  std::string TypeId;
  TBytes Value;
};

class TVlPKCS12Processor {
 public:
  // In the order of the file. A certificate has its private key, if the file holds it.
  std::vector<TVlPKCS12Bag<TVlKey>> KeyBags;
  std::vector<TVlPKCS12Bag<TVlCertificate>> CertificateBags;
  std::vector<TVlPKCS12Bag<TVlCRL>> CRLBags;
  std::vector<TVlPKCS12Bag<TVlPKCS12Secret>> SecretBags;

  // For files that are encrypted for a certificate, or signed, instead of under a password. With
  // CertificateSign, a file that neither it nor a password vouches for is refused:
  // seSignatureNotFound.
  TCertificatePtr CertificateEnc, CertificateSign;

  // Replaces what was read before. seWrongPKCS12Context for what is no such file;
  // sePKCS12DataBroken for one that was changed, or another password.
  void ImportFrom(TByteView file, std::string_view password);
  void ImportFromFile(const std::string& fileName, std::string_view password);
  // Adds what a SafeContents holds, which came another way.
  void ParseSafeContents(TByteView contents, std::string_view password);

 private:
  TBytes ReadAuthenticatedSafe(const TVlLexemInfo& authSafe, bool isUnderPassword) const;
  void ReadContent(const TVlLexemInfo& contentInfo, std::string_view password);
  void ParseBags(TByteView contents, std::string_view password, int depth = 0);
  void ParseBag(const TVlLexemInfo& node, std::string_view password, int depth);
  void PairKeysWithCertificates();

  TPasswordRounds rounds_;  // left for the file that is read
};

// Adds what the storage doesn't have yet, under the names of the file where they are free, else as
// key0, crt0 and so on.
void ImportFromPKCS12(TVlStorage& storage, TByteView file, std::string_view password);
void ImportFromPKCS12File(TVlStorage& storage, const std::string& fileName,
                          std::string_view password);

}  // namespace vornask
