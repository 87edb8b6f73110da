/*
 * Reads PKCS #12 files into lists of keys, certificates, CRLs and secrets, and imports them into a
 * storage. ImportFrom first checks the MAC or signature that the file carries, then opens each
 * content, be it plain, encrypted under the password or enveloped for a certificate, and walks its
 * bags, going into nested ones by recursion. The password derivations of one import share the
 * allowance in rounds_. Once all bags are read, certificates receive their private keys. The
 * storage functions finish the whole import in a processor of their own before they touch the
 * storage, so a file that is refused changes nothing there.
 */
#include "pki/cms/VlPKCS12Processor.h"

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "foundation/Base64.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/cms/VlCMSEnvelopedData.h"
#include "pki/cms/VlCMSSignedData.h"

namespace vornask {
namespace {

constexpr std::string_view kEncryptedDataType = "1.2.840.113549.1.7.6";
constexpr std::string_view kFriendlyName = "1.2.840.113549.1.9.20";
constexpr std::string_view kLocalKeyId = "1.2.840.113549.1.9.21";
constexpr std::string_view kX509Certificate = "1.2.840.113549.1.9.22.1";
constexpr std::string_view kSDSICertificate = "1.2.840.113549.1.9.22.2";
constexpr std::string_view kX509CRL = "1.2.840.113549.1.9.23.1";

constexpr std::string_view kKeyBag = "1.2.840.113549.1.12.10.1.1";
constexpr std::string_view kShroudedKeyBag = "1.2.840.113549.1.12.10.1.2";
constexpr std::string_view kCertificateBag = "1.2.840.113549.1.12.10.1.3";
constexpr std::string_view kCRLBag = "1.2.840.113549.1.12.10.1.4";
constexpr std::string_view kSecretBag = "1.2.840.113549.1.12.10.1.5";
constexpr std::string_view kSafeContentsBag = "1.2.840.113549.1.12.10.1.6";

constexpr int kMaxDepth = 16;  // of bags within bags

[[noreturn]] void RaiseContext() { throw EVlError(TVlErrorCode::seWrongPKCS12Context); }

// To the key derivation, an empty password isn't the same as none.
std::string_view OrEmpty(std::string_view password) { return password.data() ? password : ""; }

// Bytes that don't fit the description end in seWrongPKCS12Context, whether the compiler returns
// false or throws an EVlError. Other exceptions pass through.
TVlASN1Compiler Parse(TVlASN1Description description, TByteView bytes) {
  TVlASN1Compiler compiler;
  try {
    if (compiler.ParseData(description, bytes)) return compiler;
  } catch (const EVlError&) {
  }
  RaiseContext();
}

// What the OCTET STRING in a field of any type holds. Some writers split it.
TBytes ReadOctets(const TVlLexemInfo& field) {
  constexpr auto kOctetString = TVlASN1Description::asn1_EC_POINT_DESC;  // nothing but that
  return Parse(kOctetString, field.ViewAsBytes()).GetRoot().GetAsBytes();
}

// Derives a MAC key from the password, computes the HMAC over the safe's bytes and compares it
// with the stored digest. False means another password or changed bytes; too many rounds throw
// instead, so the caller doesn't take them for a wrong password.
bool IsMacRight(const TVlLexemInfo& macData, TByteView safe, std::string_view password,
                TPasswordRounds& rounds) {
  const TVlHashAlgorithm hash =
      CipherFactory::OidToHashAlgorithm(macData.GetValueByName("Algorithm").GetAsOID());
  const TVlLexemInfo& field = macData.GetValueByName("Iters");
  // The field may be left out, which stands for one iteration.
  const std::int64_t iterations = field.GetIsNull() ? 1 : field.GetAsInteger();
  // Asks before the derivation runs, so that a count which is refused costs no work.
  if (!rounds.Take(iterations)) RaiseContext();
  const TSecretBytes key = TVlKeyDerivationProcessor::PKCS12DeriveKey(
      hash, password, macData.GetValueByName("MacSalt").GetAsBytes(), TKeyPurpose::kpMacKey,
      iterations, CipherFactory::GetHashSize(hash));
  return EqualSecrets(CipherFactory::CreateHMAC(hash, key)->ComputeHash(safe),
                      macData.GetValueByName("Digest").GetAsBytes());
}

TSecretBytes DecryptContent(TByteView encryptedData, std::string_view password,
                            TPasswordRounds& rounds) {
  const TVlASN1Compiler data = Parse(TVlASN1Description::asn1_ENCRYPTED_DATA_DESC, encryptedData);
  const auto algorithm =
      TVlASN1AlgorithmIdentifier::Parse(data.GetValueByName("ContentEncryptionAlgorithm"));
  const std::string& oid = algorithm.Algorithm.GetValue();
  if (!rounds.TakeFor(oid, algorithm.Parameters)) RaiseContext();
  const auto cipher =
      TVlKeyDerivationProcessor::CreatePBECipher(oid, algorithm.Parameters, password);
  // No cipher means that the algorithm isn't one for passwords that is known here; it is reported
  // like any other unreadable content.
  if (!cipher) RaiseContext();
  const TBytes content = data.GetValueByName("EncryptedContent").GetAsBytes();
  // The cipher works in place, so the bytes are copied into a secret buffer first and the plain
  // text appears only there.
  TSecretBytes text(content.begin(), content.end());
  cipher->Decrypt(text);
  return text;  // with its padding, which the reader of ASN.1 passes over
}

TVlKey ReadPlainKey(TByteView info) {
  // One that is encrypted after all would have its rounds uncounted.
  if (TPasswordRounds().TakeForKeyInfo(info)) RaiseContext();
  return TVlKey::ImportFrom(info);
}

// The count in the key's own parameters is taken from the shared allowance before decryption, so
// many shrouded keys in one file add up.
TVlKey ReadShroudedKey(TByteView value, std::string_view password, TPasswordRounds& rounds) {
  if (!rounds.TakeForKeyInfo(value)) RaiseContext();
  const TSecretBytes info = DecryptKeyInfo(value, password);
  // No bytes means no key. This has an error of its own, apart from seWrongPKCS12Context for a
  // file that is badly built.
  if (info.empty()) throw EVlError(TVlErrorCode::seBadKeyData);
  return ReadPlainKey(info);
}

// An X.509 certificate stands in the bag as its bytes, an SDSI one as Base64 text that has to be
// decoded first. Another type ends the whole import, whereas ParseBag passes over a bag whose own
// identifier it doesn't know.
TCertificatePtr ReadCertificate(TByteView value) {
  const TVlASN1Compiler bag = Parse(TVlASN1Description::asn1_SAFE_BAG_VALUE_DESC, value);
  const std::string type = bag.GetValueByName("TypeID").GetAsOID();
  const TBytes bytes = bag.GetValueByName("Value").GetAsBytes();
  if (type == kX509Certificate) return TVlCertificate::Import(bytes);
  if (type == kSDSICertificate)
    return TVlCertificate::Import(TBase64::Decode(std::string(bytes.begin(), bytes.end())));
  RaiseContext();
}

std::shared_ptr<const TVlCRL> ReadCRL(TByteView value) {
  const TVlASN1Compiler bag = Parse(TVlASN1Description::asn1_SAFE_BAG_VALUE_DESC, value);
  if (bag.GetValueByName("TypeID").GetAsOID() != kX509CRL) RaiseContext();
  return TVlCRL::Import(bag.GetValueByName("Value").GetAsBytes());
}

// The type isn't checked: it is kept beside the bytes, and making sense of them is left to the
// caller.
TVlPKCS12Secret ReadSecret(TByteView value) {
  const TVlASN1Compiler bag = Parse(TVlASN1Description::asn1_SAFE_BAG_VALUE_DESC, value);
  return {bag.GetValueByName("TypeID").GetAsOID(), bag.GetValueByName("Value").GetAsBytes()};
}

// Appends an item with its name and key identifier. The callers read the item before this runs, so
// one that can't be read adds no bag. Attributes of other kinds are passed over, and fields
// without an attribute keep their defaults.
template <class T>
void AddBag(std::vector<TVlPKCS12Bag<T>>& bags, std::shared_ptr<const T> item,
            const TVlLexemInfo& attributes) {
  TVlPKCS12Bag<T>& bag = bags.emplace_back();
  bag.Item = std::move(item);
  for (const TVlLexemInfo& attribute : attributes.GetItems()) {
    const TVlLexemInfo& values = attribute.GetValueByName("AttrValues");
    // The values are a set that may be empty, and then there is no item 0 to read. Of several
    // values the first counts.
    if (values.GetCount() == 0) continue;
    const TVlLexemInfo& value = values.GetItem(0).GetValueByName("AttrValue");
    const std::string id = attribute.GetValueByName("AttrId").GetAsOID();
    if (id == kFriendlyName) bag.FriendlyName = value.GetAsString();
    if (id == kLocalKeyId) bag.LocalKeyId = value.GetAsBytes();
  }
}

}  // namespace

void TVlPKCS12Processor::ImportFromFile(const std::string& fileName, std::string_view password) {
  ImportFrom(ReadWholeFile(fileName), password);
}

// Reads bags that come without the file around them. Unlike ImportFrom it doesn't clear the lists,
// so the bags join those already there, and it doesn't pair keys with certificates.
void TVlPKCS12Processor::ParseSafeContents(TByteView contents, std::string_view password) {
  rounds_ = {};
  ParseBags(contents, OrEmpty(password));
}

void TVlPKCS12Processor::ImportFrom(TByteView file, std::string_view password) {
  password = OrEmpty(password);
  // Cleared before anything is parsed, so after a failure the lists hold nothing of an earlier
  // file. They can hold some bags of the failed one.
  KeyBags.clear();
  CertificateBags.clear();
  CRLBags.clear();
  SecretBags.clear();
  rounds_ = {};

  const TVlASN1Compiler pfx = Parse(TVlASN1Description::asn1_PFX_DESC, file);
  constexpr int kVersion = 3;
  if (pfx.GetValueByName("Version").GetAsInteger() != kVersion) RaiseContext();
  const TVlLexemInfo& macData = pfx.GetValueByName("MacData");
  // Anyone can compute a MAC under an empty password, so such a MAC doesn't count as protection
  // and can't stand in for the signature that CertificateSign asks for.
  const bool isUnderPassword = !macData.GetIsNull() && !password.empty();
  const TBytes safe = ReadAuthenticatedSafe(pfx.GetValueByName("AuthSafe"), isUnderPassword);
  if (!macData.GetIsNull() && !IsMacRight(macData, safe, password, rounds_)) {
    // Older programs write none where their user gives an empty one.
    constexpr std::string_view kNone;
    // A password with characters in it fails at once. An empty one gets a second try as none,
    // which derives another key because its data pointer is null.
    if (!password.empty() || !IsMacRight(macData, safe, kNone, rounds_))
      throw EVlError(TVlErrorCode::sePKCS12DataBroken);
    // The contents are encrypted under the same form of the password as the MAC, so the form that
    // matched is used for the rest. A file without a MAC gives no such hint and is read with the
    // empty one.
    password = kNone;
  }

  // The MAC is checked over these bytes before they are parsed, so no content is decrypted when it
  // doesn't match.
  const TVlASN1Compiler contents = Parse(TVlASN1Description::asn1_AUTH_SAFE_DESC_EX, safe);
  for (const TVlLexemInfo& item : contents.GetValueByName("AuthSafes").GetItems())
    ReadContent(item.GetValueByName("AuthSafei"), password);
  // Has to wait for all contents, as a key and its certificate often lie in different ones.
  PairKeysWithCertificates();
}

// Returns the bytes that hold the contents. Plain data is accepted when no CertificateSign is set
// or when a MAC under a real password covers it; otherwise a signature is missing. Signed data
// needs CertificateSign, as its signature is checked with that certificate and not with one from
// the message.
TBytes TVlPKCS12Processor::ReadAuthenticatedSafe(const TVlLexemInfo& authSafe,
                                                 bool isUnderPassword) const {
  const std::string type = authSafe.GetValueByName("ContentType").GetAsOID();
  if (type == kDataType) {
    if (CertificateSign && !isUnderPassword) throw EVlError(TVlErrorCode::seSignatureNotFound);
    return ReadOctets(authSafe.GetValueByName("Content"));
  }
  if (type != kSignedDataType) RaiseContext();
  if (!CertificateSign) throw EVlError(TVlErrorCode::seCertificateSignNotSet);
  TVlCMSSignedData data;
  // Decode reads the content type itself, so it gets the encoded node as a whole and not just its
  // content.
  data.Decode(authSafe.ViewEncodedData());
  // Throws when the signature doesn't match, so it stands before the content is handed out.
  data.Verify(*CertificateSign);
  return data.GetContentInfo().GetData();
}

// Each branch ends in ParseBags once its layer is taken off. The password goes along even for
// plain and enveloped contents, because shrouded keys inside them are encrypted under it as well.
// Unknown types are refused.
void TVlPKCS12Processor::ReadContent(const TVlLexemInfo& contentInfo, std::string_view password) {
  const std::string type = contentInfo.GetValueByName("ContentType").GetAsOID();
  const TVlLexemInfo& content = contentInfo.GetValueByName("Content");
  if (type == kDataType) {
    ParseBags(ReadOctets(content), password);
  } else if (type == kEncryptedDataType) {
    ParseBags(DecryptContent(content.ViewAsBytes(), password, rounds_), password);
  } else if (type == kEnvelopedDataType) {
    if (!CertificateEnc) throw EVlError(TVlErrorCode::seCertificateEncNotSet);
    TVlCMSEnvelopedData data;
    data.Decode(contentInfo.ViewEncodedData());
    ParseBags(data.Decrypt(*CertificateEnc), password);
  } else {
    RaiseContext();
  }
}

void TVlPKCS12Processor::ParseBags(TByteView contents, std::string_view password, int depth) {
  // A nested bag comes back here through ParseBag with a depth one higher, so this limit bounds
  // the recursion and the stack that a file can make it use.
  if (depth > kMaxDepth) RaiseContext();
  const TVlASN1Compiler safe = Parse(TVlASN1Description::asn1_SAFE_CONTENTS_DESC_EX, contents);
  for (const TVlLexemInfo& node : safe.GetValueByName("SafeBags").GetItems())
    ParseBag(node, password, depth);
}

// Sorts one bag into the list of its kind, or goes a level deeper for nested contents. A bag with
// an unknown identifier is skipped without an error.
void TVlPKCS12Processor::ParseBag(const TVlLexemInfo& node, std::string_view password, int depth) {
  const std::string id = node.GetValueByName("BagID").GetAsOID();
  const TByteView value = node.GetValueByName("BagValue").ViewAsBytes();
  const TVlLexemInfo& attributes = node.GetValueByName("BagAttributes");
  if (id == kKeyBag)
    AddBag(KeyBags, std::make_shared<const TVlKey>(ReadPlainKey(value)), attributes);
  else if (id == kShroudedKeyBag)
    AddBag(KeyBags, std::make_shared<const TVlKey>(ReadShroudedKey(value, password, rounds_)),
           attributes);
  else if (id == kCertificateBag)
    AddBag(CertificateBags, ReadCertificate(value), attributes);
  else if (id == kCRLBag)
    AddBag(CRLBags, ReadCRL(value), attributes);
  else if (id == kSecretBag)
    AddBag(SecretBags, std::make_shared<const TVlPKCS12Secret>(ReadSecret(value)), attributes);
  else if (id == kSafeContentsBag)
    ParseBags(value, password, depth + 1);
}

// Gives each certificate the first key that fits. Equal identifiers that aren't empty are enough;
// when both are empty, the keys are compared. If only one side has an identifier, the two differ
// and aren't paired, even if the keys would match.
void TVlPKCS12Processor::PairKeysWithCertificates() {
  for (auto& certificate : CertificateBags) {
    const auto key = std::ranges::find_if(KeyBags, [&](const auto& candidate) {
      if (candidate.LocalKeyId != certificate.LocalKeyId) return false;
      // Without identifiers, only the keys themselves tell which belong together.
      return !candidate.LocalKeyId.empty() || candidate.Item->IsEqual(certificate.Item->GetKey());
    });
    // The items are const and shared, so the certificate is replaced by a new one with the key
    // rather than changed. The key stays in KeyBags and may serve further certificates.
    if (key != KeyBags.end()) certificate.Item = certificate.Item->WithPrivateKey(*key->Item);
  }
}

// --- import into a storage ---------------------------------------------------------------------

namespace {

// Whether the storage has it, be it in a file that doesn't hold the private key of a certificate.
template <class T>
bool UpdateExisting(TVlStorageList<T>& list, const std::shared_ptr<const T>& item) {
  for (const std::string& name : list.GetNames()) {
    // A name can yield no item, and is then passed over.
    const auto existing = list.FindItem(name);
    if (!existing || !IsStoredAlike(*existing, *item)) continue;
    // A stored certificate without a private key gives way to the imported one under the same
    // name, which may bring the key along. One that has its key stays as it is. Keys and CRLs take
    // no part in this, so the test is left out when compiling for them.
    if constexpr (std::is_same_v<T, TVlCertificate>)
      if (!existing->GetKey().GetIsPrivate()) list.SetItem(name, item);
    return true;
  }
  return false;
}

// Adds what the storage doesn't have yet. Items stored a moment ago are found too, so one that
// stands twice in the file is added once.
template <class T>
void AddBags(TVlStorageList<T>& list, std::string_view defaultName,
             const std::vector<TVlPKCS12Bag<T>>& bags) {
  for (const TVlPKCS12Bag<T>& bag : bags) {
    if (UpdateExisting(list, bag.Item)) continue;
    const auto numbered = [&](int number) {
      return std::string(defaultName) + std::to_string(number);
    };
    // The length 2 below is needed for the search to include the NUL character, where a plain C
    // string would end.
    std::string name(Trim(bag.FriendlyName));
    // Storages keep their items in files of these names.
    if (name.empty() || name.find_first_of("/\0", 0, 2) != name.npos) name = numbered(0);
    // Tries numbers until a name is free. Keys without a usable name become key0, then key1. A key
    // named "work" whose name is taken goes on with key1, not work1, as the number is put after
    // the default name.
    for (int number = 1; list.FindItem(name); ++number) name = numbered(number);
    list.Add(name, bag.Item);
  }
}

// The certificates already carry their private keys at this point, while the keys are stored as
// items of their own too. SecretBags aren't put into the storage.
void AddAll(TVlStorage& storage, const TVlPKCS12Processor& processor) {
  AddBags(storage.GetKeys(), "key", processor.KeyBags);
  AddBags(storage.GetCertificates(), "crt", processor.CertificateBags);
  AddBags(storage.GetCRLs(), "crl", processor.CRLBags);
}

}  // namespace

void ImportFromPKCS12(TVlStorage& storage, TByteView file, std::string_view password) {
  TVlPKCS12Processor processor;
  processor.ImportFrom(file, password);
  AddAll(storage, processor);
}

void ImportFromPKCS12File(TVlStorage& storage, const std::string& fileName,
                          std::string_view password) {
  TVlPKCS12Processor processor;
  processor.ImportFromFile(fileName, password);
  AddAll(storage, processor);
}

}  // namespace vornask
