// What signed and enveloped messages share: their text forms and the certificates they carry.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "foundation/Bytes.h"
#include "foundation/Stream.h"
#include "pki/VlCertificate.h"
#include "pki/asn1/VlASN1.h"

namespace vornask {

enum class TVlCMSEncoding : std::uint8_t {
  cePEM,
  ceSMIME,  // lines of Base64; the caller writes the head of the mail in front of them
  ceDER,
};

// For the key of whoever signs or receives a new message. seSmallCertificateKeyLength
void CheckKeySize(const TVlKey& key);

// Writes DER, in pieces of any length, to a stream in one of the encodings.
class TVlCMSWriter {
 public:
  TVlCMSWriter(TStream& target, TVlCMSEncoding encoding);
  void Write(TByteView der);
  void Finish();  // after the last piece

 private:
  void WriteText(std::string_view text);

  TStream& target_;
  TVlCMSEncoding encoding_;
  TBytes rest_;  // less than a line
};

class TVlCMSData {
 public:
  TVlCMSEncoding Encoding = TVlCMSEncoding::ceDER;  // for writing
  std::vector<TCertificatePtr> Certificates;

  // The DER of a message in any encoding. Base64 counts as S/MIME behind a head that starts with
  // "MIME-Version" and names no other kind of content than "application/..."; where it names none,
  // only if the body is the message and nothing else. seWrongDataFormat
  static TBytes DecodeBytes(TByteView message, TVlCMSEncoding* encoding = nullptr);
  // The same from the position of `source` on. What is DER already stays where it is.
  static TVlCMSEncoding DecodeStream(TStream& source, TStream& target);

 protected:
  TVlCMSData() = default;
  ~TVlCMSData() = default;

  // seWrongDataFormat for what doesn't fit the description.
  using TMessagePtr = std::shared_ptr<const TVlASN1Compiler>;
  static TMessagePtr ReadMessage(TVlASN1Description description, TByteView der);
  static TMessagePtr ReadMessage(TVlASN1Description description, TStream& stream);
  void ReadCertificates(const TVlLexemInfo& list);  // seUnknownCertFormat
  void WriteCertificates(TVlLexemInfo& list) const;
  // Builds the message; `writeContent` writes the content of the field that `content` is.
  void WriteMessage(TStream& target, TVlASN1Compiler& message, const TVlLexemInfo& content,
                    const std::function<void(TVlCMSWriter&)>& writeContent) const;
};

}  // namespace vornask
