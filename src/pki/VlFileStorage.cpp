#include "pki/VlFileStorage.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>
#include <utility>

#include "foundation/Deadline.h"
#include "foundation/Stream.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

namespace fs = std::filesystem;
using enum TItemKind;

// The program may change its directory later on.
const std::string kStartDirectory = [] {
  std::error_code unknown;
  return fs::current_path(unknown).string();
}();

// Gives errors of the file system the type that a stream's have.
template <class Operation>
void OnFiles(const Operation& operation) {
  try {
    operation();
  } catch (const fs::filesystem_error& error) {
    throw EStreamError(error.what());
  }
}

void WriteItemFile(const std::string& fileName, TItemKind kind, TByteView bytes) {
  WriteFileAtomically(fileName, bytes, IsSecret(kind) ? 0600 : 0644);
}

// Lets programs change the keys and users of a folder one after the other, where its file system
// has locks. Other items go without: whoever can read the folder could hold up all TLS clients that
// keep revocation lists there.
class TSecretsLock {
 public:
  TSecretsLock(const std::string& path, TItemKind kind)
      : folder_(IsSecret(kind) ? ::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1) {
    // Some programs lock a folder for as long as they run, so that nobody clears it away.
    const TDeadline end = TDeadline::After(std::chrono::minutes(1));
    while (::flock(folder_, LOCK_EX | LOCK_NB) == -1 && errno == EWOULDBLOCK && !end.HasPassed())
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  ~TSecretsLock() {
    ::flock(folder_, LOCK_UN);  // a process that was forked meanwhile has the folder open, too
    ::close(folder_);
  }
  TSecretsLock(const TSecretsLock&) = delete;
  TSecretsLock& operator=(const TSecretsLock&) = delete;

 private:
  int folder_;
};

// Item files that are written but don't count yet: all of them will, or none.
class TNewFiles {
 public:
  TNewFiles() = default;
  TNewFiles(const TNewFiles&) = delete;
  TNewFiles& operator=(const TNewFiles&) = delete;
  ~TNewFiles() {
    std::error_code ignored;
    for (const std::string& fileName : fileNames_)
      for (const char* suffix : {kNew, kOld}) fs::remove(fileName + suffix, ignored);
  }

  void Add(const std::string& fileName, TItemKind kind, TByteView bytes) {
    WriteItemFile(fileName + kNew, kind, bytes);
    fileNames_.push_back(fileName);
  }
  void Commit() {
    std::size_t replaced = 0;
    try {
      for (; replaced < fileNames_.size(); ++replaced) {
        const std::string& fileName = fileNames_[replaced];
        fs::copy_file(fileName, fileName + kOld, fs::copy_options::overwrite_existing);
        fs::rename(fileName + kNew, fileName);
      }
    } catch (const fs::filesystem_error&) {
      std::error_code ignored;
      while (replaced-- > 0) fs::rename(fileNames_[replaced] + kOld, fileNames_[replaced], ignored);
      throw;
    }
  }

 private:
  // They say what opens a file that an interruption leaves, and nobody's own copy is called so.
  static constexpr const char *kNew = ".new-password", *kOld = ".old-password";
  std::vector<std::string> fileNames_;
};

}  // namespace

void TVlFileStorage::SetPath(std::string_view path) {
  path_ = Trim(path);
  Invalidate();
}

void TVlFileStorage::SetExtension(TItemKind kind, std::string_view extension) {
  extensions_[static_cast<std::size_t>(kind)] = Trim(extension);
  Invalidate();
}

void TVlFileStorage::AssignTo(TVlFileStorage& target) const {
  const std::scoped_lock guard(lock_, target.lock_);
  target.path_ = path_;
  target.extensions_ = extensions_;
  target.protection_ = protection_;
  target.SetReadOnly(GetReadOnly());
  target.Invalidate();
}

std::string TVlFileStorage::GetFullPath() const {
  return path_.starts_with('.') && !kStartDirectory.empty() ? kStartDirectory + "/" + path_ : path_;
}

std::string TVlFileStorage::GetItemFileName(TItemKind kind, std::string_view name) const {
  if (name.empty()) throw EVlError(TVlErrorCode::seNullName);
  // Names come from files of others, too. None may lead out of the directory.
  if (name.find_first_of("/\0", 0, 2) != name.npos)
    throw EVlError(TVlErrorCode::seInvalidInputArgs);
  return GetFullPath() + "/" + std::string(name) + "." + GetExtension(kind);
}

std::vector<std::string> TVlFileStorage::InternalGetNames(TItemKind kind) {
  std::vector<std::string> names;
  std::error_code missing;
  const std::string extension = "." + GetExtension(kind);
  OnFiles([&] {
    for (const auto& file : fs::directory_iterator(GetFullPath(), missing)) {
      std::error_code unreadable;
      if (file.path().extension() == extension && !file.is_directory(unreadable))
        names.push_back(file.path().stem().string());
    }
  });
  return names;
}

TSecretBytes TVlFileStorage::InternalLoad(TItemKind kind, std::string_view name) {
  TSecretBytes bytes;
  try {
    TFileStream stream(GetItemFileName(kind, name), TFileMode::fmOpenRead);
    bytes.resize(static_cast<std::size_t>(stream.GetSize()));
    stream.ReadBuffer(bytes);
  } catch (const EStreamError&) {
    bytes.clear();
  }
  if (bytes.empty()) RaiseItemNotFound(kind, name);
  constexpr std::size_t kMinSize = 5;
  if (bytes.size() < kMinSize) throw EVlError(TVlErrorCode::seWrongDataFormat);
  return bytes;
}

void TVlFileStorage::InternalSave(TItemKind kind, std::string_view name,
                                  const std::function<TSecretBytes()>& write, bool mayReplace) {
  const std::string fileName = GetItemFileName(kind, name);
  const TSecretBytes bytes = write();
  OnFiles([&] {
    fs::create_directories(GetFullPath());
    const TSecretsLock secretsLock(GetFullPath(), kind);
    if (!mayReplace && fs::exists(fileName))
      throw EVlError::CreateFmt(TVlErrorCode::seObjectAlreadyExists, name);
    WriteItemFile(fileName, kind, bytes);
  });
}

void TVlFileStorage::InternalDelete(TItemKind kind, std::string_view name) {
  const TSecretsLock secretsLock(GetFullPath(), kind);
  OnFiles([&] { fs::remove(GetItemFileName(kind, name)); });
}

void TVlFileStorage::InternalRename(TItemKind kind, std::string_view name, std::string_view newName,
                                    bool mustExist) {
  const std::string fileName = GetItemFileName(kind, name);
  const std::string newFileName = GetItemFileName(kind, newName);
  const TSecretsLock secretsLock(GetFullPath(), kind);
  OnFiles([&] {
    if (!fs::exists(fileName)) {
      if (mustExist) RaiseItemNotFound(kind, name);
      return;
    }
    if (fs::exists(newFileName))
      throw EVlError::CreateFmt(TVlErrorCode::seObjectAlreadyExists, newName);
    fs::rename(fileName, newFileName);
  });
}

void TVlFileStorage::InternalDeleteStorage() {
  const TSecretsLock secretsLock(GetFullPath(), ikKey);
  std::error_code ignored;
  for (const TItemKind kind : {ikKey, ikUser, ikCertificate, ikCRL})
    for (const std::string& name : InternalGetNames(kind))
      fs::remove(GetItemFileName(kind, name), ignored);
  fs::remove(GetFullPath(), ignored);  // stays if others keep files there
}

void TVlFileStorage::ChangePassword(const std::string& newPassword) {
  const std::lock_guard guard(lock_);
  CheckReadOnly();
  if (newPassword == protection_.Password) return;
  TItemProtection newProtection = protection_;
  newProtection.Password = newPassword;

  const TSecretsLock secretsLock(GetFullPath(), ikKey);
  TNewFiles files;
  // The files, not the lists: another process may have changed them since.
  const auto rewrite = [&](TItemKind kind, auto item) {
    for (const std::string& name : InternalGetNames(kind)) {
      const TSecretBytes file = InternalLoad(kind, name);
      try {
        ReadItem(file, name, protection_, item);
      } catch (const EVlError&) {  // an interrupted change may have come as far as this file
        ReadItem(file, name, newProtection, item);
      }
      files.Add(GetItemFileName(kind, name), kind, WriteItem(*item, name, newProtection));
    }
  };
  rewrite(ikKey, std::shared_ptr<const TVlKey>());
  rewrite(ikUser, std::shared_ptr<const TVlUser>());
  OnFiles([&] { files.Commit(); });
  protection_ = std::move(newProtection);
}

}  // namespace vornask
