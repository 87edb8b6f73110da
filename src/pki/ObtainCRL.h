// Where revocation lists come from: a cache in the user's home directory, the storage of whoever
// connects, a download, and at last the caller himself.
#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "foundation/CancellationToken.h"
#include "foundation/Deadline.h"
#include "foundation/TransportOptions.h"
#include "pki/VlCertificateChain.h"
#include "pki/VlStorage.h"

namespace vornask {

struct TDownloadRequest {
  std::string Url;
  TProxyOptions Proxy;
  std::size_t SizeLimit;
  TDeadline Deadline;
  TVlCancellationToken* Token;  // ends it too; null for none
};
// Gets a file over HTTP, which stands above this library; throws when it can't.
using TDownload = std::function<TBytes(const TDownloadRequest& request)>;

// $HOME/CRL; null without a home directory.
TVlStorage* CRLCache();

struct TCRLSources {
  TDownload Download = {};  // empty: nothing is downloaded
  TProxyOptions Proxy = {};
  TVlStorage* Storage = nullptr;
  TVlObtainCRLEvent OnObtainCRL = {};  // asked when no list was found that still holds
  TVlCancellationToken* Token = nullptr;
  TDeadline Deadline = TDeadline::Never();
  TVlStorage* Cache = CRLCache();
  std::function<std::chrono::sys_seconds()> Now = [] {
    return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  };
};

// For one connection: all its downloads together may take 15 seconds, and one that another address
// of the certificate or the caller could replace only half of what is left. A list that is kept
// from any of them spares the download. An expired list is given only when nobody has another.
//
// A list that the issuer didn't sign counts as missing and is never kept: else one forged answer
// would spoil later connections. Nor does one from before the kept list, or another of the issuer's
// lists, ever take its place: whoever answers could undo a revocation with them.
TVlObtainCRLEvent MakeCRLProvider(TCRLSources sources);

// The name of a list in the cache: the SHA-1 digest of its address.
std::string GetCacheName(std::string_view url);

}  // namespace vornask
