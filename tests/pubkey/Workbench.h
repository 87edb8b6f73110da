// A folder for the time of a test, in which other programs work on the same files.
#pragma once

#include <stdlib.h>
#include <sys/stat.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "KeyFiles.h"

namespace vornask::test {

inline bool HasProgram(const std::string& name) {
  return std::system(("command -v " + name + " >/dev/null").c_str()) == 0;
}

class TWorkbench {
 public:
  TWorkbench() {
    std::string pattern = (std::filesystem::temp_directory_path() / "keys-XXXXXX").string();
    folder_ = ::mkdtemp(pattern.data());
  }
  ~TWorkbench() { std::filesystem::remove_all(folder_); }
  TWorkbench(const TWorkbench&) = delete;
  TWorkbench& operator=(const TWorkbench&) = delete;

  std::string Path(const std::string& name) const { return folder_ + "/" + name; }
  TBytes Read(const std::string& name) const { return ReadFile(Path(name)); }
  void Write(const std::string& name, TByteView bytes) const {
    std::ofstream(Path(name), std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()),
               static_cast<std::streamsize>(bytes.size()));
    ::chmod(Path(name).c_str(), 0600);  // ssh-keygen takes no key that others could read
  }
  // Runs a command of the shell in the folder. True when it succeeds; else its output is shown.
  testing::AssertionResult Run(const std::string& command) const {
    if (std::system(("cd " + folder_ + " && (" + command + ") >output 2>&1 </dev/null").c_str()) ==
        0)
      return testing::AssertionSuccess();
    const TBytes output = Read("output");
    return testing::AssertionFailure() << command << "\n"
                                       << std::string(output.begin(), output.end());
  }

 private:
  std::string folder_;
};

}  // namespace vornask::test
