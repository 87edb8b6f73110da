#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <string>
#include <system_error>

#include "engine/Messages.h"
#include "engine/signin/AdoNetWebAuthorization.h"
#include "foundation/Format.h"

namespace vornask {
namespace {

constexpr const char* kOpener = "xdg-open";

// Reports 0 once the opener starts, and later how it ended.
constexpr const char* kScript =
    "command -v \"$0\" >/dev/null || { echo 127; exit; }; echo 0; \"$0\" \"$1\" >/dev/null; echo "
    "$?";

// How the opener starts: in a session of its own, lest a Ctrl-C meant for this program end the
// browser; silent; and with the signals that the host ignores, as Python does SIGPIPE.
class TSpawnSettings {
 public:
  explicit TSpawnSettings(int output) {
    posix_spawn_file_actions_init(&Files);
    posix_spawn_file_actions_adddup2(&Files, output, STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&Files, STDIN_FILENO, "/dev/null", O_RDWR, 0);
    posix_spawn_file_actions_adddup2(&Files, STDIN_FILENO, STDERR_FILENO);

    sigset_t all, none;
    sigfillset(&all);
    sigemptyset(&none);
    posix_spawnattr_init(&Attributes);
    posix_spawnattr_setsigdefault(&Attributes, &all);
    posix_spawnattr_setsigmask(&Attributes, &none);
    posix_spawnattr_setflags(&Attributes,
                             POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
  }
  ~TSpawnSettings() {
    posix_spawn_file_actions_destroy(&Files);
    posix_spawnattr_destroy(&Attributes);
  }
  TSpawnSettings(const TSpawnSettings&) = delete;
  TSpawnSettings& operator=(const TSpawnSettings&) = delete;

  posix_spawn_file_actions_t Files;
  posix_spawnattr_t Attributes;
};

[[noreturn]] void RaiseNotOpened(const std::string& reason) {
  throw Exception(Format(adonetconsts::sBrowserNotOpened, kOpener, reason));
}

// The opener may last as long as the browser. A process in between starts it and ends at once, so
// that the system, and not this program, has to wait for it.
void Start(const std::string& url, int output) {
  const TSpawnSettings settings(output);
  const char* const arguments[] = {"sh", "-c", kScript, kOpener, url.c_str(), nullptr};
  const pid_t starter = fork();
  if (starter == 0) {
    pid_t opener;
    _exit(posix_spawn(&opener, "/bin/sh", &settings.Files, &settings.Attributes,
                      const_cast<char* const*>(arguments), environ));
  }
  int status = 0;
  int error = starter == -1 ? errno : 0;
  while (starter != -1 && waitpid(starter, &status, 0) == -1)
    if (errno != EINTR) return;  // the host has its children waited for by the system
  if (WIFEXITED(status) && WEXITSTATUS(status) != 0) error = WEXITSTATUS(status);
  if (error != 0) RaiseNotOpened(std::system_category().message(error));
}

// Programs of Windows, which a Linux beside it may have for browsers, end with any status.
bool IsStatusTrue() {
  const char* browser = getenv("BROWSER");
  return browser == nullptr || *browser == '\0';
}

}  // namespace

TBrowser::TBrowser(const std::string& url) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) RaiseNotOpened(std::system_category().message(errno));
  report_.emplace(ends[0]);
  {
    const TSocket output(ends[1]);
    Start(url, output.Descriptor());
  }
  if (ReadStatus(TDeadline::Never()) != 0) RaiseNotOpened(std::system_category().message(ENOENT));
}

void TBrowser::Check() {
  const std::optional<int> status = ReadStatus(TDeadline::After(std::chrono::milliseconds(0)));
  if (status.value_or(0) != 0 && IsStatusTrue())
    RaiseNotOpened("exit status " + std::to_string(*status));
}

// Nothing when none comes in time, or none will.
std::optional<int> TBrowser::ReadStatus(const TDeadline& deadline) {
  if (!report_ || !report_->Wait(POLLIN, deadline)) return std::nullopt;
  std::string line;
  for (char letter; ::read(report_->Descriptor(), &letter, 1) == 1;) {
    if (letter == '\n') return std::stoi(line);
    line += letter;
  }
  report_.reset();
  return std::nullopt;
}

}  // namespace vornask
