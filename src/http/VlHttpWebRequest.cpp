#include "http/VlHttpWebRequest.h"

#include <algorithm>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"
#include "http/RequestExecution.h"
#include "http/VlHttpParser.h"

namespace vornask {

TVlHttpWebRequest::TVlHttpWebRequest(std::string_view url) : RequestUri(Trim(url)) {}

void TVlHttpWebRequest::WriteBuffer(TByteView data) {
  if (SendChunked)
    throw HttpException(0, "You can not write buffered data when SendChunked is set");
  if (!body_ || body_.use_count() > 1) {
    const TByteView written = GetWritten();
    body_ = std::make_shared<TBytes>(written.begin(), written.end());
  }
  body_->insert(body_->end(), data.begin(), data.end());
}

void TVlHttpWebRequest::WriteFromStream(TStream& stream) {
  TBytes content(
      static_cast<std::size_t>(std::max<std::int64_t>(stream.GetSize() - stream.GetPosition(), 0)));
  stream.ReadBuffer(content);
  body_ = nullptr;
  WriteBuffer({});
  *body_ = std::move(content);
}

void TVlHttpWebRequest::WriteUrlEncodedData(const TStrValueStringList& values,
                                            const Encoding& encoding) {
  std::string text;
  for (const auto& [name, value] : values) {
    if (!text.empty()) text += '&';
    text +=
        TVlHttpParser::UrlEncode(name, encoding) + '=' + TVlHttpParser::UrlEncode(value, encoding);
  }
  WriteBuffer(AsBytes(text));
}

TByteView TVlHttpWebRequest::GetBodyBytes() const {
  const TByteView all = GetWritten();
  return ContentLength < 0
             ? all
             : all.first(std::min(all.size(), static_cast<std::size_t>(ContentLength)));
}

void TVlHttpWebRequest::SaveSSLSessionInfo(const TVlHttpWebResponse& response) {
  const TVlSecureConnection* const connection = response.GetConnection();
  session_ = connection ? connection->GetSessionInfo() : std::nullopt;
  if (!session_)
    throw HttpException(0, "The operation is not allowed when the request is not executed");
}

void TVlHttpWebRequest::CheckRequest() const {
  const auto refuse = [](std::string_view reason) { throw HttpException(0, reason); };
  const bool hasLength = ContentLength >= 0;
  if ((Method == TVlRequestMethod::rmGET || Method == TVlRequestMethod::rmHEAD) &&
      (hasLength || SendChunked))
    refuse(Format("Cannot send a content-body with the %s verb-type", GetMethodToken(Method)));
  if (SendChunked) {
    if (!RequestStream && !OnGetNextChunkData)
      refuse("RequestStream must be assigned when SendChunked is set");
    if (!GetWritten().empty()) refuse("Buffered data should not be wrote when SendChunked is set");
    if (SameTextAscii(TransferEncoding, "binary"))
      throw ArgumentException("TransferEncoding can not be 'binary' when SendChunked is set");
    return;
  }
  if ((Method == TVlRequestMethod::rmPOST || Method == TVlRequestMethod::rmPUT) && !hasLength)
    refuse("ContentLength must be set for POST or PUT requests");
  if (HasRequestBody(Method) && !hasLength && !GetWritten().empty())
    refuse(Format("ContentLength must be set for %s requests with a body", GetMethodToken(Method)));
  if (RequestStream) refuse("SendChunked must be set when RequestStream is assigned");
  if (ContentLength > static_cast<std::int64_t>(GetWritten().size()))
    refuse("You must write ContentLength bytes to the request buffer before calling GetResponse");
  if (SameTextAscii(TransferEncoding, "chunked"))
    refuse("SendChunked must be set when TransferEncoding is set");
}

std::unique_ptr<TVlHttpWebResponse> TVlHttpWebRequest::GetResponse(
    TVlCancellationToken* token) const {
  CheckRequest();
  return TRequestExecution(*this, token).Run();
}

}  // namespace vornask
