// Other programs as the peers of our connections.
#pragma once

#include <sys/types.h>

#include <string>
#include <vector>

#include "OpenSSLServer.h"

namespace vornask {

bool HasProgram(const std::string& name);

// Runs as long as the object lives.
class TPeerProgram {
 public:
  explicit TPeerProgram(std::vector<std::string> command);
  ~TPeerProgram();
  TPeerProgram(const TPeerProgram&) = delete;

  void Write(const std::string& text);  // to its standard input
  void EndInput();
  // The first line with the text that it writes, to either output; empty if it ends without one.
  std::string WaitForLine(const std::string& text);
  int WaitForEnd();  // its exit status
  const std::string& GetOutput() const { return output_; }

 private:
  bool ReadMore();

  pid_t process_ = 0;
  int input_ = -1, outputPipe_ = -1;
  std::string output_;
};

// The certificate and its key in files, as programs take them.
class TCertificateFiles {
 public:
  explicit TCertificateFiles(const TTestCertificate& certificate);
  ~TCertificateFiles();
  TCertificateFiles(const TCertificateFiles&) = delete;

  std::string GetCertificate() const { return folder_ + "/certificate.pem"; }
  std::string GetKey() const { return folder_ + "/key.pem"; }

 private:
  std::string folder_;
};

// A server by another hand on a free port of this machine. `options` are those of s_server.
class TOpenSSLServerProgram {
 public:
  TOpenSSLServerProgram(const TCertificateFiles& files, std::vector<std::string> options);
  int GetPort() const { return port_; }  // 0: it doesn't run
  TPeerProgram& GetProgram() { return program_; }

 private:
  TPeerProgram program_;
  int port_ = 0;
};

// The number behind the text in a line.
int NumberBehind(const std::string& text, const std::string& line);

}  // namespace vornask
