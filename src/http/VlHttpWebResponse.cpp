#include "http/VlHttpWebResponse.h"

#include <algorithm>

#include "foundation/Encoding.h"
#include "foundation/Format.h"
#include "foundation/Numbers.h"
#include "foundation/OperationExceptions.h"
#include "foundation/RfcDate.h"
#include "foundation/Text.h"
#include "http/VlHttpParser.h"

namespace vornask {
namespace {

constexpr std::size_t kMaxHead = 262144;  // of all heads of one answer
constexpr std::size_t kBlockSize = 32768;
constexpr std::size_t kMaxErrorText = 1 << 20;
// For all of the text: some send it slowly, or neither name its length nor close after it.
constexpr auto kErrorTextTime = std::chrono::seconds(5);
// What is cheaper to read and drop than a new connection is to make.
constexpr std::size_t kMaxSkipped = 65536;
constexpr auto kSkipTime = std::chrono::milliseconds(500);

constexpr int kFirstFinalStatus = 200;

}  // namespace

TVlHttpWebResponse::TVlHttpWebResponse(std::unique_ptr<TVlSecureConnection> connection,
                                       TVlRequestMethod method)
    : connection_(std::move(connection)) {
  std::size_t limit = kMaxHead;
  do {
    ReadHead(limit);
  } while (StatusCode < kFirstFinalStatus &&
           GetStatusCode() != TVlHttpStatusCode::scSwitchingProtocols);
  TakeOutHeaders();
  FindBody(method);
}

TVlHttpWebResponse::~TVlHttpWebResponse() {
  if (!connection_ || !connection_->IsPooled() || leavesHttp_ || !KeepsAlive()) return;
  try {
    if (SkipBody()) connection_->AllowReuse();
  } catch (const std::exception&) {  // then it is closed
  }
}

void TVlHttpWebResponse::ReadHead(std::size_t& limit) {
  ReadStatusLine(connection_->ReadLine(limit));
  Headers.Clear();
  ReadHeaders(*connection_, limit, Headers);
}

void TVlHttpWebResponse::ReadStatusLine(std::string_view line) {
  constexpr std::string_view kProtocol = "HTTP/";
  if (!SameTextAscii(line.substr(0, kProtocol.size()), kProtocol))
    throw HttpException(0, "Unknown protocol");
  line.remove_prefix(kProtocol.size());
  ProtocolVersion = TVlVersion::Parse(TakePart(line, ' '));
  const auto status = ParseLength(TakePart(line, ' '), 10);
  if (!status || *status < 100 || *status > 999)
    throw HttpException(0, "Protocol error: message is invalid");
  StatusCode = static_cast<int>(*status);
  StatusDescription = line;
}

void TVlHttpWebResponse::TakeOutHeaders() {
  for (const auto& [name, value] : Headers)
    if (SameTextAscii(name, "Set-Cookie") && !value.empty())
      Cookies.emplace_back(Trim(std::string_view(value).substr(0, value.find(';'))));
  Location = Headers.GetValue("Location");
  WWWAuthenticate = TVlHttpParser::GetList(Headers, "WWW-Authenticate");
  const auto seconds = ParseLength(Headers.GetValue("Retry-After"), 10).value_or(0);
  RetryAfter = static_cast<int>(std::min<std::int64_t>(seconds, std::numeric_limits<int>::max()));
}

void TVlHttpWebResponse::FindBody(TVlRequestMethod method) {
  using enum TVlHttpStatusCode;
  using TFraming = THttpBody::TFraming;
  const auto status = GetStatusCode();
  leavesHttp_ =
      status == scSwitchingProtocols || (method == TVlRequestMethod::rmCONNECT && StatusCode < 300);
  const std::string codings = TVlHttpParser::GetList(Headers, "Transfer-Encoding");
  if (Headers.IndexOf("Transfer-Encoding") < 0) {
    for (const auto& [name, value] : Headers) {
      if (!SameTextAscii(name, "Content-Length")) continue;
      const auto length = ParseLength(value, 10);
      if (!length || (ContentLength >= 0 && ContentLength != *length))
        throw HttpException(StatusCode, "Protocol error: message length is invalid");
      ContentLength = *length;
    }
  }
  if (method == TVlRequestMethod::rmHEAD || leavesHttp_ || status == scNoContent ||
      status == scNotModified)
    body_.emplace(*connection_, Headers, TFraming::Length, 0);
  else if (TVlHttpParser::CommaListContains("chunked", codings))
    body_.emplace(*connection_, Headers, TFraming::Chunked);
  else if (ContentLength >= 0)
    body_.emplace(*connection_, Headers, TFraming::Length, ContentLength);
  else
    body_.emplace(*connection_, Headers, TFraming::UntilClose);
  if (body_->IsChunked()) ContentLength = 0;  // grows with what is read
}

bool TVlHttpWebResponse::KeepsAlive() const {
  const std::string options = TVlHttpParser::GetList(Headers, "Connection");
  return ProtocolVersion.Major == 1 && ProtocolVersion.Minor >= 1
             ? !TVlHttpParser::CommaListContains("close", options)
             : TVlHttpParser::CommaListContains("keep-alive", options);
}

// Whether the end of the body was reached.
bool TVlHttpWebResponse::SkipBody() {
  if (body_->IsComplete()) return true;
  // One without a length ends with its connection.
  if (ContentLength < 0 || body_->GetLeft() > static_cast<std::int64_t>(kMaxSkipped)) return false;
  connection_->SetDeadline(TDeadline::After(kSkipTime));
  TBytes block(kBlockSize);
  for (std::size_t skipped = 0; skipped <= kMaxSkipped;) {
    const std::size_t count = body_->Read(block);
    if (count == 0) return body_->IsComplete();
    skipped += count;
  }
  return false;
}

std::string TVlHttpWebResponse::GetHeaderValue(std::string_view name) const {
  std::string value;
  if (!Headers.TryGetValue(name, value))
    throw Exception(Format("\"%s\" header field is not found", name));
  return value;
}

TDateTime TVlHttpWebResponse::GetLastModified() const {
  return Rfc1123StrToDateTime(Headers.GetValue("Last-Modified"));
}

std::size_t TVlHttpWebResponse::Read(std::span<std::uint8_t> target) {
  if (!connection_) return 0;
  const std::size_t count = body_->Read(target);
  bytesRead_ += static_cast<std::int64_t>(count);
  if (body_->IsChunked()) ContentLength = bytesRead_;
  bool cancel = false;
  if (count > 0) AfterReadData(*this, bytesRead_, cancel);
  if (cancel) throw OperationCanceledException("Data reading canceled");
  return count;
}

TBytes TVlHttpWebResponse::ReadAsBytes() {
  TBytes bytes;
  for (std::size_t count = 1; count > 0;) {
    const std::size_t used = bytes.size();
    bytes.resize(used + kBlockSize);
    count = Read(std::span(bytes).subspan(used));
    bytes.resize(used + count);
  }
  return bytes;
}

std::string TVlHttpWebResponse::ReadAsString() { return Encoding::UTF8().GetString(ReadAsBytes()); }

std::int64_t TVlHttpWebResponse::ReadToStream(TStream& stream) {
  TBytes block(kBlockSize);
  std::int64_t total = 0;
  while (const std::size_t count = Read(block)) {
    stream.WriteBuffer(std::span(block).first(count));
    total += static_cast<std::int64_t>(count);
  }
  return total;
}

bool TVlHttpWebResponse::WaitForData(const TDeadline& deadline) {
  return connection_ && !body_->IsComplete() && connection_->WaitForData(deadline);
}

HttpException TVlHttpWebResponse::MakeError() {
  TBytes text, block(kBlockSize);
  try {
    if (connection_)
      connection_->SetDeadline(
          TDeadline::Earlier(connection_->GetDeadline(), TDeadline::After(kErrorTextTime)));
    while (text.size() < kMaxErrorText) {
      const std::size_t count = Read(block);
      if (count == 0) break;
      text.insert(text.end(), block.begin(), block.begin() + static_cast<std::ptrdiff_t>(count));
    }
  } catch (const HttpException&) {  // what the server failed at counts more than its words
  } catch (const SocketException&) {
  } catch (const EVlError&) {
  }
  return {StatusCode, StatusDescription.empty() ? std::to_string(StatusCode) : StatusDescription,
          Encoding::UTF8().GetString(text)};
}

std::unique_ptr<TVlSecureConnection> TVlHttpWebResponse::TakeConnection() {
  if (!connection_) return nullptr;
  body_.reset();
  connection_->SetToken(nullptr);
  connection_->SetDeadline(TDeadline::Never());
  return std::move(connection_);
}

}  // namespace vornask
