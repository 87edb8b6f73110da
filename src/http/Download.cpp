/*
 * Fetches a whole file into memory with one request built from the caller's address, proxy,
 * deadline and token, and stops with an exception once the content would pass the size limit.
 */
#include "http/Download.h"

#include "http/VlHttp.h"

namespace vornask {

TBytes DownloadFile(const TDownloadRequest& download) {
  TVlHttpWebRequest request(download.Url);
  request.KeepAlive = false;
  request.Deadline = download.Deadline;
  request.IPVersion = TIPVersion::ivIPBoth;
  request.Proxy = {
      .Address = download.Proxy.Hostname,
      .Credentials = {.Password = download.Proxy.Password, .UserName = download.Proxy.Username},
      .Port = download.Proxy.Port,
      .SocksVersion = download.Proxy.SocksVersion};
  // To check that server, we would first have to fetch such a list from it.
  request.SSLOptions.DisableCRLValidation = true;

  const auto response = request.GetResponse(download.Token);
  TBytes content, block(32768);
  while (const std::size_t count = response->Read(block)) {
    // Content never exceeds the limit, so the difference can't fall below zero. With a limit of
    // 100 and 90 bytes held, a block of 11 throws.
    if (count > download.SizeLimit - content.size())
      throw HttpException(response->StatusCode, "The file is larger than expected");
    content.insert(content.end(), block.begin(),
                   block.begin() + static_cast<std::ptrdiff_t>(count));
  }
  return content;
}

}  // namespace vornask
