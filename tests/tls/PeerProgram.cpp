/*
 * Starts other programs with pipes at their standard input and output and collects what they
 * write, so that tests can wait for a certain line or for the end. Reading happens only inside the
 * waiting methods, which append to one growing text and search it from its start. A program that
 * can't be started is no error here: it looks like one that ended without a word. The certificate
 * folders must outlive the programs that read them.
 */
#include "PeerProgram.h"

#include <fcntl.h>
#include <openssl/pem.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <stdexcept>

extern char** environ;

namespace vornask {
namespace {

constexpr int kPatience = 60000;  // milliseconds; a busy machine starts some programs slowly

std::vector<std::string> operator+(std::vector<std::string> list,
                                   const std::vector<std::string>& more) {
  list.insert(list.end(), more.begin(), more.end());
  return list;
}

}  // namespace

bool HasProgram(const std::string& name) {
  return std::system(("command -v " + name + " >/dev/null").c_str()) == 0;
}

TPeerProgram::TPeerProgram(std::vector<std::string> command) {
  std::array<int, 2> in, out;
  // The child is to keep only the copies made by dup2, which lose this flag. If it inherited the
  // write end of its own input, it would never see that input end.
  if (::pipe2(in.data(), O_CLOEXEC) != 0 || ::pipe2(out.data(), O_CLOEXEC) != 0)
    throw std::runtime_error("pipe");
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, in[0], STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&actions, out[1], STDOUT_FILENO);
  posix_spawn_file_actions_adddup2(&actions, out[1], STDERR_FILENO);
  std::vector<char*> arguments;
  for (std::string& each : command) arguments.push_back(each.data());
  arguments.push_back(nullptr);
  // On failure process_ is 0, which tells the other methods there is nothing to kill or wait for.
  // The child's pipe ends are closed below in either case; while we held the write end, reading
  // would never report the end.
  if (::posix_spawnp(&process_, arguments[0], &actions, nullptr, arguments.data(), environ) != 0)
    process_ = 0;
  posix_spawn_file_actions_destroy(&actions);
  ::close(in[0]);
  ::close(out[1]);
  input_ = in[1];
  outputPipe_ = out[0];
}

TPeerProgram::~TPeerProgram() {
  EndInput();
  ::close(outputPipe_);
  // The check matters: kill with 0 would hit our own process group.
  if (process_ == 0) return;
  ::kill(process_, SIGKILL);
  ::waitpid(process_, nullptr, 0);
}

void TPeerProgram::Write(const std::string& text) {
  if (::write(input_, text.data(), text.size()) != static_cast<ssize_t>(text.size()))
    throw std::runtime_error("write");
}

void TPeerProgram::EndInput() {
  // The -1 lets the destructor call this again after a test has done so.
  if (input_ != -1) ::close(input_);
  input_ = -1;
}

bool TPeerProgram::ReadMore() {
  pollfd waited{outputPipe_, POLLIN, 0};
  // The limit holds for a single wait; a program that keeps writing can hold WaitForLine for
  // longer.
  if (::poll(&waited, 1, kPatience) <= 0) return false;
  std::array<char, 4096> text;
  const ssize_t count = ::read(outputPipe_, text.data(), text.size());
  if (count <= 0) return false;
  output_.append(text.data(), static_cast<std::size_t>(count));
  return true;
}

std::string TPeerProgram::WaitForLine(const std::string& text) {
  for (;;) {
    // Only complete lines count. With "a\nport 80\n" and "port " the text is found at 2, its line
    // ends at 9 and begins at 2. In the first line rfind gives npos, and npos + 1 is 0.
    const std::size_t found = output_.find(text);
    const std::size_t end = found == std::string::npos ? found : output_.find('\n', found);
    if (end != std::string::npos) {
      const std::size_t begin = output_.rfind('\n', found) + 1;
      return output_.substr(begin, end - begin);
    }
    if (!ReadMore()) return {};
  }
}

int TPeerProgram::WaitForEnd() {
  // Reading comes first, since a program blocked on a full pipe would never exit.
  while (ReadMore()) {
  }
  // WIFEXITED is false for -1, so a program that never ran gives -1, like one ended by a signal.
  int status = -1;
  if (process_ != 0) ::waitpid(process_, &status, 0);
  process_ = 0;
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

TCertificateFiles::TCertificateFiles(const TTestCertificate& certificate) {
  std::string pattern = (std::filesystem::temp_directory_path() / "tls-XXXXXX").string();
  folder_ = ::mkdtemp(pattern.data());
  const auto write = [](const std::string& name, const auto& content) {
    // Closed when the lambda returns, so the content is on disk before a program opens the file.
    const std::unique_ptr<BIO, TFreeWith<BIO_free>> file(BIO_new_file(name.c_str(), "w"));
    content(file.get());
  };
  write(GetCertificate(),
        [&](BIO* file) { PEM_write_bio_X509(file, certificate.Certificate.get()); });
  // No cipher and no password: the program must not stop to ask for one.
  write(GetKey(), [&](BIO* file) {
    PEM_write_bio_PrivateKey(file, certificate.Key.get(), nullptr, nullptr, 0, nullptr, nullptr);
  });
}

TCertificateFiles::~TCertificateFiles() { std::filesystem::remove_all(folder_); }

TOpenSSLServerProgram::TOpenSSLServerProgram(const TCertificateFiles& files,
                                             std::vector<std::string> options)
    : program_(std::vector<std::string>{"openssl", "s_server", "-accept", "127.0.0.1:0", "-cert",
                                        files.GetCertificate(), "-key", files.GetKey()} +
               options),
      port_(NumberBehind(":", program_.WaitForLine("ACCEPT 127.0.0.1:"))) {}

int NumberBehind(const std::string& text, const std::string& line) {
  const std::size_t found = line.find(text);
  return found == std::string::npos ? 0 : std::stoi(line.substr(found + text.size()));
}

}  // namespace vornask
