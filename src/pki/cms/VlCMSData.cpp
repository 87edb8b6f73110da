#include "pki/cms/VlCMSData.h"

#include <algorithm>

#include "foundation/Base64.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Decoder.h"
#include "pki/asn1/ASN1Errors.h"
#include "pubkey/Pem.h"

namespace vornask {
namespace {

using enum TVlCMSEncoding;

constexpr std::string_view kHeader = "-----BEGIN CMS-----", kFooter = "-----END CMS-----";
constexpr std::string_view kMimeStart = "MIME-Version";
constexpr std::size_t kLineBytes = kPemLineWidth / 4 * 3;
constexpr std::size_t kShortestMessage = 41;
constexpr std::size_t kBlockSize = 65536;

// At most so many bytes of text from a position on.
std::string ReadText(TStream& source, std::int64_t position, std::size_t size) {
  source.Seek(position, TSeekOrigin::soBeginning);
  std::string text(size, '\0');
  std::size_t used = 0;
  while (used < size) {
    const std::span rest(reinterpret_cast<std::uint8_t*>(text.data()) + used, size - used);
    const std::size_t count = source.Read(rest);
    if (count == 0) break;
    used += count;
  }
  text.resize(used);
  return text;
}

TVlCMSEncoding RecognizeEncoding(std::string_view start) {
  if (SameTextAscii(start.substr(0, kHeader.size()), kHeader)) {
    const std::string_view rest = start.substr(kHeader.size());
    if (!rest.starts_with('\n') && !rest.starts_with('\r')) RaiseFormat();
    return cePEM;
  }
  return SameTextAscii(start.substr(0, kMimeStart.size()), kMimeStart) ? ceSMIME : ceDER;
}

constexpr bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

constexpr std::string_view kTypeField = "content-type:", kMessageType = "content-type:application/";
constexpr std::size_t kLongestType = 100;

// Whether the field names the type. Of other kinds a mail's reader sees another text than the one
// that is decoded here: of "multipart", what comes behind the first boundary. What is no type, as
// "application/pkcs7-mime/x", makes the mail a plain text.
bool IsTypeField(std::string_view start) {
  if (!SameTextAscii(start.substr(0, kTypeField.size()), kTypeField)) return false;
  const std::string_view type = start.substr(0, start.find(';'));
  if (!SameTextAscii(type.substr(0, kMessageType.size()), kMessageType) ||
      type.find('/', kMessageType.size()) != type.npos || type.size() == kLongestType)
    RaiseFormat();
  return true;
}

// Behind the empty line that ends the head of a mail.
std::int64_t FindMimeBody(TStream& source, std::int64_t position, bool& hasType) {
  std::string field;  // how it starts, without blanks
  bool isInName = true, isLineEmpty = false;
  char last = '\0';
  for (;;) {
    const std::string block = ReadText(source, position, kBlockSize);
    if (block.empty()) RaiseFormat();
    for (const char c : block) {
      ++position;
      const bool isLineStart = last == '\n' || last == '\r', isHeadEnd = c == '\n' && isLineEmpty;
      // A line that starts with a blank goes on with the field before.
      if (isHeadEnd || (isLineStart && !IsBlank(c))) {
        hasType = IsTypeField(field) || hasType;
        field.clear();
        isInName = true;
      }
      if (isHeadEnd) return position;
      // What is no field, or stands behind a lone CR, some readers show as the text of the mail.
      const bool isText = (isInName && (c <= ' ' || c > '~')) || (last == '\r' && c != '\n');
      // Others take a line to its NUL, and the next ones for the rest of it.
      if ((isText && !hasType) || c == '\0') RaiseFormat();
      if (c == ':') isInName = false;
      if (static_cast<unsigned char>(c) > ' ' && field.size() < kLongestType) field += c;
      if (c != '\r') isLineEmpty = c == '\n';
      last = c;
    }
  }
}

// Decodes up to the first "-", or to the end, and answers where that is.
std::int64_t DecodeBody(TStream& source, std::int64_t position, TStream& target) {
  TBase64Decoder decoder;
  TBytes bytes;
  for (;;) {
    const std::string block = ReadText(source, position, kBlockSize);
    const std::string_view body = std::string_view(block).substr(0, block.find('-'));
    bytes.clear();
    decoder.Decode(body, bytes);
    target.WriteBuffer(bytes);
    position += static_cast<std::int64_t>(body.size());
    if (block.empty() || body.size() < block.size()) return position;
  }
}

void CheckIsBase64(TStream& source, std::int64_t position) {
  int padding = 0;
  for (;;) {
    const std::string block = ReadText(source, position, kBlockSize);
    if (block.empty()) return;
    position += static_cast<std::int64_t>(block.size());
    for (const char c : block) {
      if (IsBlank(c)) continue;
      if (c == '=' ? ++padding > 2 : padding > 0 || kBase64Alphabet.GetValue(c) < 0) RaiseFormat();
    }
  }
}

// Without a type, a mail's reader sees the body as it stands: it must be the message alone.
void DecodePlainBody(TStream& source, std::int64_t position, TStream& target) {
  CheckIsBase64(source, position);
  const std::int64_t start = target.GetPosition();
  DecodeBody(source, position, target);
  const std::int64_t end = target.GetPosition();
  target.Seek(start, TSeekOrigin::soBeginning);
  const TASN1Source decoded(target);
  const auto message = TASN1Decoder(decoded).ReadElement(start, end);
  if (!message || message->End != end) RaiseFormat();
  target.Seek(end, TSeekOrigin::soBeginning);
}

}  // namespace

void CheckKeySize(const TVlKey& key) {
  if (key.GetIsShort()) throw EVlError(TVlErrorCode::seSmallCertificateKeyLength);
}

TVlCMSWriter::TVlCMSWriter(TStream& target, TVlCMSEncoding encoding)
    : target_(target), encoding_(encoding) {
  if (encoding_ == cePEM) WriteText(std::string(kHeader) + '\n');
}

void TVlCMSWriter::WriteText(std::string_view text) { target_.WriteBuffer(AsBytes(text)); }

void TVlCMSWriter::Write(TByteView der) {
  if (encoding_ == ceDER) return target_.WriteBuffer(der);
  rest_.insert(rest_.end(), der.begin(), der.end());
  const std::size_t whole = rest_.size() / kLineBytes * kLineBytes;
  WriteText(WriteLines(TBase64::EncodeRange(rest_, 0, whole), kPemLineWidth));
  rest_.erase(rest_.begin(), rest_.begin() + static_cast<std::ptrdiff_t>(whole));
}

void TVlCMSWriter::Finish() {
  WriteText(WriteLines(TBase64::Encode(rest_), kPemLineWidth));
  rest_.clear();
  if (encoding_ == cePEM) WriteText(std::string(kFooter) + '\n');
}

TBytes TVlCMSData::DecodeBytes(TByteView message, TVlCMSEncoding* encoding) {
  TMemoryStream source(TBytes(message.begin(), message.end())), target;
  const TVlCMSEncoding found = DecodeStream(source, target);
  if (encoding) *encoding = found;
  const TByteView der = found == ceDER ? message : target.Bytes();
  return TBytes(der.begin(), der.end());
}

TVlCMSEncoding TVlCMSData::DecodeStream(TStream& source, TStream& target) {
  if (&source == &target) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  const std::int64_t start = source.GetPosition();
  const std::string begin = ReadText(source, start, kShortestMessage);
  if (begin.size() < kShortestMessage) RaiseFormat();
  const TVlCMSEncoding encoding = RecognizeEncoding(begin);
  if (encoding == ceDER) {
    source.Seek(start, TSeekOrigin::soBeginning);
  } else if (encoding == ceSMIME) {
    bool hasType = false;
    const std::int64_t body = FindMimeBody(source, start, hasType);
    if (hasType)
      DecodeBody(source, body, target);
    else
      DecodePlainBody(source, body, target);
  } else {
    const auto body = start + static_cast<std::int64_t>(kHeader.size());
    const std::int64_t end = DecodeBody(source, body, target);
    if (!SameTextAscii(ReadText(source, end, kFooter.size()), kFooter)) RaiseFormat();
  }
  return encoding;
}

TVlCMSData::TMessagePtr TVlCMSData::ReadMessage(TVlASN1Description description, TByteView der) {
  if (der.empty()) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  auto message = std::make_shared<TVlASN1Compiler>();
  if (!message->ParseData(description, der)) RaiseFormat();
  return message;
}
TVlCMSData::TMessagePtr TVlCMSData::ReadMessage(TVlASN1Description description, TStream& stream) {
  auto message = std::make_shared<TVlASN1Compiler>();
  if (!message->ParseStream(description, stream)) RaiseFormat();
  return message;
}

void TVlCMSData::ReadCertificates(const TVlLexemInfo& list) {
  Certificates.clear();
  for (const TVlLexemInfo& item : list.GetItems()) {
    const TVlLexemInfo& certificate = item.GetValueByName("CertificateDesc");
    if (certificate.GetName() != "Certificate") throw EVlError(TVlErrorCode::seUnknownCertFormat);
    Certificates.push_back(TVlCertificate::Import(certificate.GetEncodedData()));
  }
}

void TVlCMSData::WriteCertificates(TVlLexemInfo& list) const {
  if (Certificates.empty()) return;
  list.SetCount(Certificates.size());
  for (std::size_t i = 0; i < Certificates.size(); ++i)
    list.GetItem(i).SetEncodedData(Certificates[i]->GetRawData());
}

void TVlCMSData::WriteMessage(TStream& target, TVlASN1Compiler& message,
                              const TVlLexemInfo& content,
                              const std::function<void(TVlCMSWriter&)>& writeContent) const {
  const TBytes built = message.Build();
  const TByteView der = built;
  const auto gap = static_cast<std::size_t>(content.GetOffset());
  TVlCMSWriter writer(target, Encoding);
  writer.Write(der.first(gap));
  writeContent(writer);
  writer.Write(der.subspan(gap));
  writer.Finish();
}

}  // namespace vornask
