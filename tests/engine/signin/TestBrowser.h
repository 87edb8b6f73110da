// What stands in for the user's browser: an opener that only writes down the address it is given,
// and requests that a test makes itself.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <thread>

#include "../../net/LocalPeers.h"
#include "foundation/Format.h"
#include "http/VlHttpParser.h"

namespace vornask {

class TTestBrowser {
 public:
  TTestBrowser() {
    const std::filesystem::path opener = folder_ / "xdg-open";
    std::ofstream(opener)
        << "#!/bin/sh\ncd \"${0%/*}\"\nprintf %s \"$1\" > new && mv new address\n";
    std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
    setenv("PATH", (folder_.string() + ":" + path_).c_str(), 1);
  }
  ~TTestBrowser() {
    setenv("PATH", path_.c_str(), 1);
    std::filesystem::remove_all(folder_);
  }

  // What the browser was opened with, once for each time; empty when it wasn't.
  std::string WaitForAddress(std::chrono::seconds timeout = std::chrono::seconds(20)) const {
    const std::filesystem::path file = folder_ / "address";
    const TDeadline deadline = TDeadline::After(timeout);
    while (!std::filesystem::exists(file) && !deadline.HasPassed())
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    std::ifstream stream(file);
    std::string address(std::istreambuf_iterator<char>(stream), {});
    std::filesystem::remove(file);
    return address;
  }

 private:
  const std::string path_ = getenv("PATH");
  const std::filesystem::path folder_ = [] {
    std::string name = std::filesystem::temp_directory_path() / "browserXXXXXX";
    return std::filesystem::path(mkdtemp(name.data()));
  }();
};

// The value that a form or an address has for a name.
inline std::string GetParameter(std::string_view text, const std::string& name) {
  const std::size_t at = text.find(name + '=');
  if (at == std::string_view::npos) return {};
  text.remove_prefix(at + name.size() + 1);
  return UrlDecode(text.substr(0, text.find('&')));
}

// Sends a text to a port of this machine and reads until the end.
inline std::string Ask(int port, std::string_view text) {
  TQXVioTcp vio("127.0.0.1", port, TIPVersion::ivIPv4);
  vio.SetTimeout(20);
  vio.Connect(TDeadline::AfterSeconds(20));
  Send(vio, text);
  try {
    return Receive(vio, 100000);
  } catch (const SocketException&) {  // the other side closed without reading everything
    return {};
  }
}
inline std::string Get(int port, const std::string& target) {
  return Ask(port, Format("GET %s HTTP/1.1\r\nHost: localhost\r\n\r\n", target));
}

}  // namespace vornask
