// Times TLS between two ends on this machine, and OpenSSL's library doing the same: throughput with
// AES-128-GCM, and full and resumed handshakes. It counts the CPU time of both ends, which depends
// less on what else the machine does. The ratio is what to compare between two versions.
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <thread>

#include "pki/VlStorage.h"
#include "pubkey/SelfSignedCertificate.h"
#include "tls/VlSSLClient.h"
#include "tls/VlSSLServer.h"

namespace vornask {
namespace {

// Compares the CPU time that two TLS 1.3 libraries need for the same work. Each contestant holds a
// server and makes clients for it in the same process, so one process clock covers both ends. A
// client's first byte, its wish, tells the server whether to echo it or to send kBytes in parts of
// kPart. Compare builds both contestants, runs an action on them in turn and prints the rate and
// ratio of their best runs. A resumed connection needs the session that an earlier Connect stored.
constexpr std::size_t kBytes = std::size_t{512} << 20, kPart = 64 << 10;
constexpr int kHandshakes = 300, kRuns = 5;

// A pair of ends, of one library.
class TContestant {
 public:
  virtual ~TContestant() = default;
  // With resume set, an earlier Connect on the same object must have stored a session, so the
  // first call has to pass false.
  virtual void Connect(bool resume) = 0;        // a byte comes back
  // The server sends kBytes in all and then ends, so bytes must not be more than that.
  virtual void Receive(std::size_t bytes) = 0;  // over a new connection
};

// Both libraries sign with this one P-256 key, so neither gets a cheaper one. It is made on the
// first call, which comes from a constructor and so before the clock is read.
const TVlKey& GetServerKey() {
  static const TVlKey key = TVlKey::GenerateEC(TVlECName::secp256r1);
  return key;
}
// Valid from an hour before now to an hour after, in whole seconds, as certificates hold no
// fractions.
TBytes MakeCertificate() {
  const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  return MakeSelfSignedCertificate(GetServerKey(), "localhost", now - std::chrono::hours(1),
                                   now + std::chrono::hours(1));
}

// What a server does with a client: a byte asks for a byte back, or for much data.
enum TWish : std::uint8_t { kOneByte, kMuchData };

// The sign is checked before the cast: -1 would turn into a huge count and make the callers'
// remaining bytes wrap around, and 0 would keep their loops going forever.
std::size_t CheckCount(auto received) {
  if (received <= 0) throw std::runtime_error("the data ended early");
  return static_cast<std::size_t>(received);
}

class TOurs final : public TContestant {
 public:
  TOurs() {
    storage_.GetCertificates().Add(
        "own", TVlCertificate::Import(MakeCertificate())->WithPrivateKey(GetServerKey()));
    TVlSSLServerOptions options;
    options.Storage = &storage_;
    options.CertNameChain = "own";
    // Runs for each session, and reads the wish before it sends anything. For much data it writes
    // 536,870,912 / 65,536 = 8192 parts.
    server_.AfterSessionConnect = [](TVlSSLServerConnection& session) {
      std::uint8_t wish = 0;
      session.ReadNoWait({&wish, 1});
      if (wish == kOneByte) return session.Write({&wish, 1});
      const TBytes part(kPart);
      for (std::size_t sent = 0; sent < kBytes; sent += kPart) session.Write(part);
    };
    server_.Open({.BindAddress = "127.0.0.1"}, options);
    // The certificate is self-signed, so no known authority vouches for it. Version and suite are
    // pinned to what the OpenSSL contexts below use, or the two would do different work.
    options_.TrustServerCertificate = true;
    options_.Protocols = {TVlSSLProtocol::spTls13};
    options_.CipherSuites.SetAsString("TLS_AES_128_GCM_SHA256");
  }

  void Connect(bool resume) override {
    TVlSSLClient client;
    Open(client, resume, kOneByte);
    std::uint8_t answer = 0;
    // In TLS 1.3 a server sends its tickets after the handshake, so the session is taken only once
    // the answer has been read.
    CheckCount(client.ReadNoWait({&answer, 1}));
    session_ = client.GetSessionInfo();
  }
  void Receive(std::size_t bytes) override {
    TVlSSLClient client;
    Open(client, false, kMuchData);
    TBytes part(kPart);
    while (bytes > 0) bytes -= CheckCount(client.ReadNoWait(part));
  }

 private:
  // Options and session are set before connecting. With resume set, session_ must hold a value, as
  // it is dereferenced unchecked.
  void Open(TVlSSLClient& client, bool resume, std::uint8_t wish) {
    client.SetTarget({.HostName = "127.0.0.1", .Port = server_.GetPort()});
    client.AssignOptions(options_);
    if (resume) client.SetSessionInfo(*session_);
    client.Connect();
    client.SetIsSecure(true);
    client.Write({&wish, 1});
  }

  // The server gets a pointer to this storage. Members are destroyed in reverse order, so storage_
  // has to stay declared before server_.
  TVlMemoryStorage storage_;
  TVlSSLClientOptions options_;
  std::optional<TVlSSLSessionInfo> session_;
  TVlSSLServer server_;
};

// Makes a deleter for unique_ptr out of a C function. The function is a template argument, so the
// deleter holds no state.
template <auto Free>
struct TFreeWith {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};
using TContext = std::unique_ptr<SSL_CTX, TFreeWith<SSL_CTX_free>>;
using TConnection = std::unique_ptr<SSL, TFreeWith<SSL_free>>;
using TSession = std::unique_ptr<SSL_SESSION, TFreeWith<SSL_SESSION_free>>;

// OpenSSL's library, over blocking sockets.
class TTheirs final : public TContestant {
 public:
  TTheirs() {
    for (SSL_CTX* const context : {server_.get(), client_.get()}) {
      SSL_CTX_set_min_proto_version(context, TLS1_3_VERSION);
      SSL_CTX_set_ciphersuites(context, "TLS_AES_128_GCM_SHA256");
      SSL_CTX_set1_groups_list(context, "X25519");  // as we do; the system may prefer slower ones
      // SSL_read then goes on after a record without application data, such as a ticket. Otherwise
      // it could return early, and CheckCount would throw.
      SSL_CTX_set_mode(context, SSL_MODE_AUTO_RETRY);
    }
    const TBytes certificate = MakeCertificate();
    SSL_CTX_use_certificate_ASN1(server_.get(), static_cast<int>(certificate.size()),
                                 certificate.data());
    const TSecretBytes pem = GetServerKey().ExportTo(TVlKeyFormat::kfPKCS8, false, {}, {});
    // The BIO reads straight from pem without copying it, so pem must live until the key is
    // parsed.
    const std::unique_ptr<BIO, TFreeWith<BIO_free>> file(
        BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())));
    const std::unique_ptr<EVP_PKEY, TFreeWith<EVP_PKEY_free>> key(
        PEM_read_bio_PrivateKey(file.get(), nullptr, nullptr, nullptr));
    // The context takes its own reference, so key may be freed when the constructor ends.
    SSL_CTX_use_PrivateKey(server_.get(), key.get());

    // The port stays 0, so the system picks a free one. getsockname then puts it into address_,
    // where Run finds it.
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    listener_ = ::socket(AF_INET, SOCK_STREAM, 0);
    if (::bind(listener_, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
        ::listen(listener_, 10) != 0)
      throw std::runtime_error("no listener");
    ::getsockname(listener_, reinterpret_cast<sockaddr*>(&address_), &size);
    thread_ = std::thread([this] {
      // A thread for each connection, as on our side. They come one after another.
      std::thread last;
      // Ends when the destructor shuts the listener down, which makes accept return -1.
      for (int socket; (socket = ::accept(listener_, nullptr, nullptr)) != -1;) {
        // Assigning to a thread that is still joinable would terminate the program, so the
        // previous one is joined first.
        if (last.joinable()) last.join();
        last = std::thread([this, socket] {
          Serve(socket);
          ::close(socket);
        });
      }
      if (last.joinable()) last.join();
    });
  }
  // The order matters: shutdown wakes the accepting thread, join waits until it is done with the
  // listener and the contexts, and only then is the descriptor closed.
  ~TTheirs() override {
    ::shutdown(listener_, SHUT_RDWR);
    thread_.join();
    ::close(listener_);
  }

  void Connect(bool resume) override {
    Run(resume, kOneByte, [this](SSL* connection) {
      std::uint8_t answer = 0;
      CheckCount(SSL_read(connection, &answer, 1));
      // get1 adds a reference, so the session outlives its connection. As above, the read comes
      // first so that a ticket can have arrived.
      session_.reset(SSL_get1_session(connection));
    });
  }
  void Receive(std::size_t bytes) override {
    Run(false, kMuchData, [&](SSL* connection) {
      TBytes part(kPart);
      while (bytes > 0) bytes -= CheckCount(SSL_read(connection, part.data(), kPart));
    });
  }

 private:
  // Small messages aren't held back, as on our side.
  static void SendAtOnce(int socket) {
    const int on = 1;
    ::setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  }

  void Serve(int socket) {
    SendAtOnce(socket);
    const TConnection connection(SSL_new(server_.get()));
    // The connection doesn't own the socket: whoever opened or accepted it closes it, after
    // SSL_shutdown has announced the end.
    SSL_set_fd(connection.get(), socket);
    std::uint8_t wish = 0;
    if (SSL_accept(connection.get()) != 1 || SSL_read(connection.get(), &wish, 1) != 1) return;
    const TBytes part(kPart);
    if (wish == kOneByte) SSL_write(connection.get(), &wish, 1);
    for (std::size_t sent = 0; wish == kMuchData && sent < kBytes; sent += kPart)
      SSL_write(connection.get(), part.data(), kPart);
    SSL_shutdown(connection.get());
  }

  // Opens a new connection, shakes hands, sends the wish and leaves the reading to use, which must
  // not keep the connection: it is freed on return.
  void Run(bool resume, std::uint8_t wish, const std::function<void(SSL*)>& use) {
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    SendAtOnce(socket);
    const TConnection connection(SSL_new(client_.get()));
    SSL_set_fd(connection.get(), socket);
    // Has to come before SSL_connect, whose first message offers the session.
    if (resume) SSL_set_session(connection.get(), session_.get());
    if (::connect(socket, reinterpret_cast<const sockaddr*>(&address_), sizeof address_) != 0 ||
        SSL_connect(connection.get()) != 1)
      throw std::runtime_error("no connection");
    // A server may turn a session down and quietly make a full handshake instead. Without this
    // check such runs would be counted as resumed.
    if ((SSL_session_reused(connection.get()) == 1) != resume)
      throw std::runtime_error("not the handshake that was asked for");
    SSL_write(connection.get(), &wish, 1);
    use(connection.get());
    SSL_shutdown(connection.get());
    ::close(socket);
  }

  const TContext server_{SSL_CTX_new(TLS_server_method())};
  const TContext client_{SSL_CTX_new(TLS_client_method())};
  TSession session_;
  sockaddr_in address_{};
  int listener_ = -1;
  std::thread thread_;
};

// Adds up the time of all threads in the process, the server's too; time spent waiting doesn't
// count. 2 s and 500,000,000 ns give 2.5.
double GetCpuSeconds() {
  timespec time{};
  ::clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

double Measure(const std::function<void()>& action) {
  const double start = GetCpuSeconds();
  action();
  return GetCpuSeconds() - start;
}

// By turns, so that whatever else the machine does slows both down.
void Compare(const char* what, const char* unit, double amount,
             const std::function<void(TContestant&)>& action) {
  // Both are built before the first measurement, so making keys, certificates and listeners isn't
  // counted.
  TOurs ours;
  TTheirs theirs;
  // Larger than any real run, so the first result replaces it. The smallest of the runs is kept,
  // as disturbances mostly add time.
  double own = 1e9, reference = 1e9;
  for (int i = 0; i < kRuns; ++i) {
    own = std::min(own, Measure([&] { action(ours); }));
    reference = std::min(reference, Measure([&] { action(theirs); }));
  }
  // For 300 handshakes, 0.15 s of our own and 0.12 s for OpenSSL print 2000 /s and 0.80 x. Above
  // 1, ours needed less CPU time.
  std::printf("%-28s %9.0f %-4s %8.2f x OpenSSL\n", what, amount / own, unit, reference / own);
}

}  // namespace
}  // namespace vornask

int main() {
  using namespace vornask;
  // Decimal megabytes: kBytes counts as about 537.
  Compare("TLS with AES-128-GCM", "MB/s", kBytes / 1e6,
          [](TContestant& ends) { ends.Receive(kBytes); });
  Compare("full TLS handshakes", "/s", kHandshakes, [](TContestant& ends) {
    for (int i = 0; i < kHandshakes; ++i) ends.Connect(false);
  });
  Compare("resumed TLS handshakes", "/s", kHandshakes, [](TContestant& ends) {
    // Stores the session that the first resumed connection needs. Each later one resumes what the
    // one before it stored.
    ends.Connect(false);
    for (int i = 0; i < kHandshakes; ++i) ends.Connect(true);
  });
}
