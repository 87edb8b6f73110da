// A storage in a directory that goes with the test.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "pki/VlFileStorage.h"

namespace vornask {

class TTemporaryStorage {
 public:
  TTemporaryStorage() {
    std::string name = std::filesystem::temp_directory_path() / "storage.XXXXXX";
    path_ = mkdtemp(name.data());
  }
  ~TTemporaryStorage() { std::filesystem::remove_all(path_); }
  TTemporaryStorage(const TTemporaryStorage&) = delete;
  TTemporaryStorage& operator=(const TTemporaryStorage&) = delete;

  const std::filesystem::path& GetPath() const { return path_; }
  // As another process would find it.
  TVlFileStorage& Open(std::string_view password = {}) {
    storage_ = std::make_unique<TVlFileStorage>(path_.string());
    storage_->SetPassword(password);
    return *storage_;
  }

 private:
  std::filesystem::path path_;
  std::unique_ptr<TVlFileStorage> storage_;
};

}  // namespace vornask
