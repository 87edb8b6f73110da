#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <system_error>

#include "engine/Messages.h"
#include "engine/signin/AdoNetWebAuthorization.h"
#include "foundation/Format.h"

namespace vornask {
namespace {

constexpr const char* kOpener = "xdg-open";

// How the opener starts: in a session of its own, lest a Ctrl-C meant for this program end the
// browser; silent; and with the signals that the host ignores, as Python does SIGPIPE.
class TSpawnSettings {
 public:
  TSpawnSettings() {
    posix_spawn_file_actions_init(&Files);
    posix_spawn_file_actions_addopen(&Files, STDIN_FILENO, "/dev/null", O_RDWR, 0);
    posix_spawn_file_actions_adddup2(&Files, STDIN_FILENO, STDOUT_FILENO);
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

}  // namespace

void LaunchBrowser(const std::string& url) {
  const TSpawnSettings settings;
  char* const arguments[] = {const_cast<char*>(kOpener), const_cast<char*>(url.c_str()), nullptr};

  // The opener may last as long as the browser. A process in between starts it and ends at once, so
  // that the system, and not this program, has to wait for it.
  const pid_t starter = fork();
  if (starter == 0) {
    pid_t opener;
    _exit(
        posix_spawnp(&opener, kOpener, &settings.Files, &settings.Attributes, arguments, environ));
  }
  int status = 0;
  int error = starter == -1 ? errno : 0;
  while (starter != -1 && waitpid(starter, &status, 0) == -1)
    if (errno != EINTR) return;  // the host has its children waited for by the system
  if (WIFEXITED(status) && WEXITSTATUS(status) != 0) error = WEXITSTATUS(status);
  if (error != 0)
    throw Exception(
        Format(adonetconsts::sBrowserNotOpened, kOpener, std::system_category().message(error)));
}

}  // namespace vornask
