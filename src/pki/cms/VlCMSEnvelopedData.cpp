#include "pki/cms/VlCMSEnvelopedData.h"

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "foundation/StreamUtils.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// The chaining block that the parameters hold, or an empty one.
TByteView ReadIV(const TVlASN1AlgorithmIdentifier& algorithm) {
  const TByteView parameters = algorithm.Parameters;
  constexpr std::uint8_t kOctetString = 0x04;
  if (parameters.size() < 3 || parameters[0] != kOctetString || parameters[1] == 0 ||
      parameters[1] > parameters.size() - 2)
    return {};
  return parameters.subspan(2, parameters[1]);
}

// The size of the text in the last chunk.
std::size_t SizeWithoutPadding(TByteView text, std::size_t blockSize) {
  const std::size_t count = text.back();
  if (count > blockSize ||
      !std::ranges::all_of(text.last(count), [&](std::uint8_t b) { return b == count; }))
    throw EVlError(TVlErrorCode::seIPCorruptData);
  return text.size() - count;
}

}  // namespace

TVlSymmetricAlgorithm TVlCMSEnvelopedData::GetEncryptionAlgorithm() const {
  return CipherFactory::OidToSymmetricAlgorithm(algorithm_.Algorithm.GetValue());
}

void TVlCMSEnvelopedData::SetContentInfo(TVlCMSContentInfo content,
                                         TVlSymmetricAlgorithm algorithm) {
  const std::string_view oid = CipherFactory::SymmetricAlgorithmToOid(algorithm);
  SetContentInfo(std::move(content), TVlASN1AlgorithmIdentifier{TVlOId(std::string(oid)), {}});
}

void TVlCMSEnvelopedData::SetContentInfo(TVlCMSContentInfo content,
                                         TVlASN1AlgorithmIdentifier algorithm) {
  algorithm_ = std::move(algorithm);
  key_.clear();
  recipientInfos_.Clear();
  contentInfo_ = std::move(content);
}

void TVlCMSEnvelopedData::Encrypt(const TVlCMSRecipient& recipient) {
  if (!recipient.Certificate) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  const TVlKey& recipientKey = recipient.Certificate->GetKey();
  CheckKeySize(recipientKey);

  if (key_.empty()) {
    const TVlSymmetricAlgorithm algorithm = GetEncryptionAlgorithm();
    key_.resize(CipherFactory::GetKeySize(algorithm));
    TVlRandom::Random(key_);
    if (ReadIV(algorithm_).empty()) {
      TBytes iv(CipherFactory::GetBlockSize(algorithm));
      TVlRandom::Random(iv);
      algorithm_.Parameters = TVlASN1Value(TVlASN1DataType::dtOctetString, iv).GetEncodedData();
    }
    recipientInfos_.Clear();  // they have another key
  }
  const TVlCMSSubjectIdentifier identifier(*recipient.Certificate, recipient.IdentifierType);
  for (const auto& info : recipientInfos_) {
    const auto& known = static_cast<const TVlCMSKeyTransRecipientInfo&>(*info);
    if (known.RecipientIdentifier == identifier) return;
  }
  auto info = std::make_unique<TVlCMSKeyTransRecipientInfo>(recipient);
  info->EncryptedKey = recipientKey.Encrypt(key_, TVlPaddingMode::pmPKCS2);
  recipientInfos_.Add(std::move(info));
}

// --- writing -----------------------------------------------------------------------------------

void TVlCMSEnvelopedData::EncryptContent(const TWriteChunk& write) const {
  const auto cipher =
      CipherFactory::CreateCipher(GetEncryptionAlgorithm(), key_, ReadIV(algorithm_));
  const std::size_t blockSize = cipher->GetBlockSize();
  contentInfo_.ForEachChunk([&](TBytes& chunk, bool isLast) {
    if (isLast) {
      const std::size_t padding = blockSize - chunk.size() % blockSize;
      chunk.insert(chunk.end(), padding, static_cast<std::uint8_t>(padding));
    }
    cipher->Encrypt(chunk);
    write(chunk);
  });
}

int TVlCMSEnvelopedData::GetVersion() const {
  const bool isPlain = Certificates.empty() && UnprotectedAttributes.empty() &&
                       std::all_of(recipientInfos_.begin(), recipientInfos_.end(),
                                   [](const auto& info) { return info->GetVersion() == 0; });
  return isPlain ? 0 : 2;
}

TBytes TVlCMSEnvelopedData::Encode() {
  return WriteToBytes([&](TStream& target) { EncodeToStream(target); });
}

void TVlCMSEnvelopedData::EncodeToStream(TStream& target) {
  if (key_.empty() || recipientInfos_.GetCount() == 0)
    throw EVlError(TVlErrorCode::seDataNotEncrypted);
  TVlASN1Compiler message;
  message.Parse(TVlASN1Description::asn1_ENVELOPED_DATA_DESC);
  message.GetValueByName("ContentType").SetAsOID(kEnvelopedDataType);
  TVlLexemInfo& data = message.GetValueByName("Content");
  data.GetValueByName("Version").SetAsInteger(GetVersion());
  WriteCertificates(data.GetValueByName("Certificates"));

  TVlLexemInfo& recipients = data.GetValueByName("RecipientInfos");
  recipients.SetCount(recipientInfos_.GetCount());
  for (std::size_t i = 0; i < recipientInfos_.GetCount(); ++i)
    recipients.GetItem(i).SetEncodedData(recipientInfos_[i].Encode());

  TVlLexemInfo& info = data.GetValueByName("EncryptedContentInfo");
  info.GetValueByName("ContentType").SetAsOID(contentInfo_.ContentType.GetValue());
  algorithm_.Write(info.GetValueByName("ContentEncryptionAlgorithm"));
  const auto blockSize =
      static_cast<std::int64_t>(CipherFactory::GetBlockSize(GetEncryptionAlgorithm()));
  TVlLexemInfo& content = info.GetValueByName("EncryptedContent");
  content.SetPreDefinedSize((contentInfo_.GetSize() / blockSize + 1) * blockSize);
  if (!UnprotectedAttributes.empty())
    data.GetValueByName("UnprotectedAttributes")
        .SetEncodedData(EncodePKCS7Attributes(UnprotectedAttributes,
                                              TVlASN1Description::asn1_UNSIGNED_ATTRS_DESC));

  WriteMessage(target, message, content, [&](TVlCMSWriter& writer) {
    EncryptContent([&](TByteView chunk) { writer.Write(chunk); });
  });
  key_.clear();
}

// --- reading -----------------------------------------------------------------------------------

void TVlCMSEnvelopedData::Decode(TByteView der) {
  Parse(ReadMessage(TVlASN1Description::asn1_ENVELOPED_DATA_DESC, der));
}
void TVlCMSEnvelopedData::DecodeStream(TStream& stream) {
  Parse(ReadMessage(TVlASN1Description::asn1_ENVELOPED_DATA_DESC, stream));
}

void TVlCMSEnvelopedData::Parse(const TMessagePtr& message) {
  key_.clear();
  recipientInfos_.Clear();
  contentInfo_ = {};
  if (message->GetValueByName("ContentType").GetAsOID() != kEnvelopedDataType)
    throw EVlError(TVlErrorCode::seNotEnvelopedData);
  const TVlLexemInfo& data = message->GetValueByName("Content");
  ReadCertificates(data.GetValueByName("OriginatorInfo").GetValueByName("Certificates"));
  for (const TVlLexemInfo& item : data.GetValueByName("RecipientInfos").GetItems())
    recipientInfos_.Add(TVlCMSRecipientInfo::Create(item.GetValueByName("RecipientInfo")));
  UnprotectedAttributes = ParsePKCS7Attributes(data.GetValueByName("UnprotectedAttributes"));

  const TVlLexemInfo& info = data.GetValueByName("EncryptedContentInfo");
  algorithm_ = TVlASN1AlgorithmIdentifier::Parse(info.GetValueByName("ContentEncryptionAlgorithm"));
  contentInfo_ = TVlCMSContentInfo(message, info.GetValueByName("EncryptedContent"),
                                   info.GetValueByName("ContentType").GetAsOID());
}

const TVlCMSKeyTransRecipientInfo& TVlCMSEnvelopedData::FindRecipientInfo(
    const TVlCertificate& certificate) const {
  for (const auto& info : recipientInfos_) {
    const auto* keyTransport = dynamic_cast<const TVlCMSKeyTransRecipientInfo*>(info.get());
    if (keyTransport && keyTransport->RecipientIdentifier.MatchesCertificate(certificate))
      return *keyTransport;
  }
  throw EVlError(TVlErrorCode::seRecipientInfoNotFound);
}

std::unique_ptr<TSymmetricAlgorithm> TVlCMSEnvelopedData::CreateDecryptor(
    const TVlCertificate& certificate) const {
  const TVlCMSKeyTransRecipientInfo& info = FindRecipientInfo(certificate);
  const TVlSymmetricAlgorithm algorithm = GetEncryptionAlgorithm();
  const TVlASN1AlgorithmIdentifier rsa = TVlASN1AlgorithmIdentifier::RSAEncryption();
  if (info.KeyEncryptionAlgorithm.Algorithm != rsa.Algorithm)
    throw EVlError(TVlErrorCode::seCipherNotSupported);
  if (!certificate.GetKey().GetIsPrivate()) throw EVlError(TVlErrorCode::seCannotDecryptData);

  // Whoever learns that the padding of a key is wrong can decrypt any key by asking often enough
  // (RFC 3218). So a wrong one becomes a random one, and all that shows is a spoilt content.
  TSecretBytes key(CipherFactory::GetKeySize(algorithm));
  TVlRandom::Random(key);
  try {
    TSecretBytes found = certificate.GetKey().Decrypt(info.EncryptedKey, TVlPaddingMode::pmPKCS2);
    if (found.size() == key.size()) key.swap(found);
  } catch (const EVlError&) {
  }
  TByteView iv = ReadIV(algorithm_);
  const TBytes zeros(CipherFactory::GetBlockSize(algorithm));
  if (iv.empty()) iv = zeros;
  return CipherFactory::CreateCipher(algorithm, key, iv);
}

void TVlCMSEnvelopedData::DecryptContent(const TVlCertificate& certificate,
                                         const TWriteChunk& write) const {
  const auto cipher = CreateDecryptor(certificate);
  if (!contentInfo_.GetIsPresent()) throw EVlError(TVlErrorCode::seContentDataNotFound);
  const std::size_t blockSize = cipher->GetBlockSize();
  contentInfo_.ForEachChunk([&](TBytes& chunk, bool isLast) {
    if (chunk.empty() || chunk.size() % blockSize != 0)
      throw EVlError(TVlErrorCode::seIPCorruptData);
    cipher->Decrypt(chunk);
    write(TByteView(chunk).first(isLast ? SizeWithoutPadding(chunk, blockSize) : chunk.size()));
  });
}

TBytes TVlCMSEnvelopedData::Decrypt(const TVlCertificate& certificate) const {
  TBytes text;
  DecryptContent(certificate,
                 [&](TByteView chunk) { text.insert(text.end(), chunk.begin(), chunk.end()); });
  return text;
}

void TVlCMSEnvelopedData::DecryptToStream(const TVlCertificate& certificate,
                                          TStream& target) const {
  std::int64_t position = target.GetPosition();
  DecryptContent(certificate, [&](TByteView chunk) {
    target.Seek(position, TSeekOrigin::soBeginning);  // reading may have moved it
    target.WriteBuffer(chunk);
    position += static_cast<std::int64_t>(chunk.size());
  });
  target.Seek(position, TSeekOrigin::soBeginning);
  target.SetSize(position);
}

}  // namespace vornask
