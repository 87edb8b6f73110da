// Servers of the system as the peers of our connections.
#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "LocalPeers.h"
#include "foundation/Format.h"

extern char** environ;

namespace vornask {

// Runs as long as the object lives, with a configuration of its own and a free port.
class TServerProgram {
 public:
  // %d in the configuration is the port.
  TServerProgram(std::vector<std::string> command, std::string_view configuration)
      : configurationFile_(testing::TempDir() + "vornask_server_" + std::to_string(::getpid())) {
    std::ofstream(configurationFile_) << Format(configuration, port_);
    command.push_back(configurationFile_);
    std::vector<char*> arguments;
    for (std::string& each : command) arguments.push_back(each.data());
    arguments.push_back(nullptr);
    if (::posix_spawn(&process_, arguments[0], nullptr, nullptr, arguments.data(), environ) != 0)
      process_ = 0;
  }
  ~TServerProgram() {
    if (process_ != 0) {
      ::kill(process_, SIGTERM);
      ::waitpid(process_, nullptr, 0);
    }
    std::filesystem::remove(configurationFile_);
  }

  bool WaitUntilItListens() const {
    for (int tries = 0; tries < 1500; ++tries) {
      try {
        TQXVioTcp("127.0.0.1", port_, TIPVersion::ivIPv4)
            .Connect(TDeadline::After(std::chrono::seconds(20)));
        return true;
      } catch (const SocketException&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
      }
    }
    return false;
  }
  int GetPort() const { return port_; }

 private:
  const std::string configurationFile_;
  const int port_ = FindFreePort();
  pid_t process_ = 0;
};

}  // namespace vornask
