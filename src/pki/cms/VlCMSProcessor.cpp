#include "pki/cms/VlCMSProcessor.h"

#include <filesystem>
#include <initializer_list>
#include <memory>

#include "crypto/CipherFactory.h"
#include "foundation/StreamUtils.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

template <class Operation>
TBytes WithBytes(TByteView data, const Operation& operation) {
  TMemoryStream source(TBytes(data.begin(), data.end()));
  return WriteToBytes([&](TStream& target) { operation(source, target); });
}

using TFilePtr = std::unique_ptr<TFileStream>;

TFilePtr OpenFile(const std::string& name) {
  return std::make_unique<TFileStream>(name, TFileMode::fmOpenRead);
}
// Creating a file empties it, so it must be none of those that are used already.
TFilePtr CreateFile(const std::string& name, std::initializer_list<std::string> others) {
  for (const std::string& other : others) {
    std::error_code ignored;  // mostly, there is no such file yet
    if (std::filesystem::equivalent(name, other, ignored))
      throw EVlError(TVlErrorCode::seInvalidInputArgs);
  }
  return std::make_unique<TFileStream>(name, TFileMode::fmCreate);
}
TFilePtr CreateWorkFile(const std::string& name, std::initializer_list<std::string> others) {
  return name.empty() ? nullptr : CreateFile(name, others);
}

}  // namespace

TCertificatePtr TVlCMSProcessor::GetCertificate() const {
  if (certificate_) return certificate_;
  if (!Storage) throw EVlError(TVlErrorCode::seStorageNoSet);
  TCertificatePtr certificate = Storage->GetCertificates().FindItem(certificateName_);
  if (!certificate) throw EVlError(TVlErrorCode::seCertificateNotDefined);
  return certificate;
}
TCertificatePtr TVlCMSProcessor::GetCertificateWithKey() const {
  TCertificatePtr certificate = GetCertificate();
  return Storage ? Storage->WithStoredKey(std::move(certificate)) : certificate;
}
void TVlCMSProcessor::SetCertificate(TCertificatePtr value) {
  certificate_ = std::move(value);
  certificateName_.clear();
}
void TVlCMSProcessor::SetCertificateName(std::string_view value) {
  certificateName_ = value;
  certificate_.reset();
}

void TVlCMSProcessor::SetDigestAlgorithm(TVlHashAlgorithm value) {
  CipherFactory::HashAlgorithmToOid(value);  // throws for those that messages can't name
  digestAlgorithm_ = value;
}
void TVlCMSProcessor::SetEncryptionAlgorithm(TVlSymmetricAlgorithm value) {
  CipherFactory::SymmetricAlgorithmToOid(value);
  encryptionAlgorithm_ = value;
}

// --- encrypting --------------------------------------------------------------------------------

void TVlCMSProcessor::EncryptContent(TVlCMSContentInfo content, TStream& target,
                                     TVlCMSEncoding encoding) const {
  TVlCMSEnvelopedData data;
  data.SetContentInfo(std::move(content), encryptionAlgorithm_);
  data.Encrypt({GetCertificate()});
  data.Encoding = encoding;
  data.EncodeToStream(target);
}

TBytes TVlCMSProcessor::Encrypt(TByteView data, TVlCMSEncoding encoding) const {
  return WithBytes(data,
                   [&](auto& source, auto& target) { EncryptStream(source, target, encoding); });
}
void TVlCMSProcessor::EncryptStream(TStream& source, TStream& target,
                                    TVlCMSEncoding encoding) const {
  EncryptContent(TVlCMSContentInfo(source), target, encoding);
}
void TVlCMSProcessor::EncryptFile(const std::string& source, const std::string& target,
                                  TVlCMSEncoding encoding) const {
  const TFilePtr from = OpenFile(source), to = CreateFile(target, {source});
  EncryptStream(*from, *to, encoding);
}

std::string TVlCMSProcessor::DecryptContent(TStream& source, TStream& target) const {
  const std::int64_t start = target.GetPosition();
  const bool isDer = TVlCMSData::DecodeStream(source, target) == TVlCMSEncoding::ceDER;
  target.Seek(start, TSeekOrigin::soBeginning);
  TVlCMSEnvelopedData data;
  data.DecodeStream(isDer ? source : target);
  target.Seek(start, TSeekOrigin::soBeginning);
  data.DecryptToStream(*GetCertificateWithKey(), target);
  target.Seek(start, TSeekOrigin::soBeginning);
  return data.GetContentInfo().ContentType.GetValue();
}

TBytes TVlCMSProcessor::Decrypt(TByteView message) const {
  return WithBytes(message, [&](auto& source, auto& target) { DecryptStream(source, target); });
}
void TVlCMSProcessor::DecryptStream(TStream& source, TStream& target) const {
  DecryptContent(source, target);
}
void TVlCMSProcessor::DecryptFile(const std::string& source, const std::string& target) const {
  const TFilePtr from = OpenFile(source), to = CreateFile(target, {source});
  DecryptStream(*from, *to);
}

// --- signing -----------------------------------------------------------------------------------

TBytes TVlCMSProcessor::Sign(TByteView data, bool includeContent, TVlCMSEncoding encoding) const {
  return WithBytes(data, [&](auto& source, auto& target) {
    SignStream(source, target, includeContent, encoding);
  });
}
void TVlCMSProcessor::SignStream(TStream& source, TStream& target, bool includeContent,
                                 TVlCMSEncoding encoding) const {
  TVlCMSSignerInfo signer(GetCertificateWithKey());
  signer.SetDigestAlgorithm(digestAlgorithm_);
  TVlCMSSignedData data;
  data.SetDataStream(source);
  data.Sign(signer);
  data.Encoding = encoding;
  data.EncodeToStream(target, includeContent);
}
void TVlCMSProcessor::SignFile(const std::string& source, const std::string& target,
                               bool includeContent, TVlCMSEncoding encoding) const {
  const TFilePtr from = OpenFile(source), to = CreateFile(target, {source});
  SignStream(*from, *to, includeContent, encoding);
}

TVlCMSSignedData TVlCMSProcessor::DecodeAndVerify(TStream& message) const {
  TVlCMSSignedData data;
  data.DecodeStream(message);
  data.Verify(*GetCertificate());
  return data;
}

void TVlCMSProcessor::Verify(TByteView message) const {
  TMemoryStream source(TBytes(message.begin(), message.end()));
  VerifyStream(source);
}
void TVlCMSProcessor::VerifyStream(TStream& source, TStream* work) const {
  TMemoryStream memory;
  TStream& decoded = work ? *work : memory;
  const std::int64_t start = decoded.GetPosition();
  const bool isDer = TVlCMSData::DecodeStream(source, decoded) == TVlCMSEncoding::ceDER;
  decoded.Seek(start, TSeekOrigin::soBeginning);
  DecodeAndVerify(isDer ? source : decoded);
}
void TVlCMSProcessor::VerifyFile(const std::string& source, const std::string& work) const {
  const TFilePtr from = OpenFile(source), between = CreateWorkFile(work, {source});
  VerifyStream(*from, between.get());
}

// --- both --------------------------------------------------------------------------------------

TBytes TVlCMSProcessor::SignAndEncrypt(TByteView data, TVlCMSEncoding encoding) const {
  return WithBytes(data, [&](auto& source, auto& target) {
    SignAndEncryptStream(source, target, nullptr, encoding);
  });
}
void TVlCMSProcessor::SignAndEncryptStream(TStream& source, TStream& target, TStream* work,
                                           TVlCMSEncoding encoding) const {
  TMemoryStream memory;
  TStream& message = work ? *work : memory;
  const std::int64_t start = message.GetPosition();
  SignStream(source, message, true, TVlCMSEncoding::ceDER);
  message.Seek(start, TSeekOrigin::soBeginning);
  EncryptContent(TVlCMSContentInfo(message, kSignedDataType), target, encoding);
}
void TVlCMSProcessor::SignAndEncryptFile(const std::string& source, const std::string& target,
                                         const std::string& work, TVlCMSEncoding encoding) const {
  const TFilePtr from = OpenFile(source), to = CreateFile(target, {source}),
                 between = CreateWorkFile(work, {source, target});
  SignAndEncryptStream(*from, *to, between.get(), encoding);
}

TBytes TVlCMSProcessor::DecryptAndVerify(TByteView message) const {
  return WithBytes(message,
                   [&](auto& source, auto& target) { DecryptAndVerifyStream(source, target); });
}
void TVlCMSProcessor::DecryptAndVerifyStream(TStream& source, TStream& target,
                                             TStream* work) const {
  TMemoryStream memory;
  TStream& message = work ? *work : memory;
  if (DecryptContent(source, message) != kSignedDataType)
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  const TVlCMSSignedData data = DecodeAndVerify(message);
  if (!data.GetContentInfo().GetIsPresent()) throw EVlError(TVlErrorCode::seContentDataNotFound);
  data.GetContentInfo().ForEachChunk([&](TBytes& chunk, bool) { target.WriteBuffer(chunk); });
}
void TVlCMSProcessor::DecryptAndVerifyFile(const std::string& source, const std::string& target,
                                           const std::string& work) const {
  const TFilePtr from = OpenFile(source), to = CreateFile(target, {source}),
                 between = CreateWorkFile(work, {source, target});
  DecryptAndVerifyStream(*from, *to, between.get());
}

// --- encodings ---------------------------------------------------------------------------------

TBytes TVlCMSProcessor::EncodeData(TByteView der, TVlCMSEncoding encoding) {
  return WithBytes(der,
                   [&](auto& source, auto& target) { EncodeStream(source, target, encoding); });
}
void TVlCMSProcessor::EncodeStream(TStream& source, TStream& target, TVlCMSEncoding encoding) {
  TVlCMSWriter writer(target, encoding);
  TVlCMSContentInfo(source).ForEachChunk([&](TBytes& chunk, bool) { writer.Write(chunk); });
  writer.Finish();
}
void TVlCMSProcessor::DecodeStream(TStream& source, TStream& target) {
  if (TVlCMSData::DecodeStream(source, target) == TVlCMSEncoding::ceDER)
    EncodeStream(source, target, TVlCMSEncoding::ceDER);
}

}  // namespace vornask
