// A storage with a file for each item, name and extension being those of the item and its kind.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "pki/VlStorage.h"

namespace vornask {

class TVlFileStorage final : public TVlStorage {
 public:
  // A path that starts with a dot is below the working directory as of the program's start. The
  // directory is made when something is saved.
  explicit TVlFileStorage(std::string_view path = ".") { SetPath(path); }

  const std::string& GetPath() const { return path_; }
  std::string GetFullPath() const;
  void SetPath(std::string_view path);  // forgets all items as Invalidate does, as the next does
  void SetExtension(TItemKind kind, std::string_view extension);  // key, usr, crt and crl
  const std::string& GetExtension(TItemKind kind) const {
    return extensions_[static_cast<std::size_t>(kind)];
  }
  std::string GetItemFileName(TItemKind kind, std::string_view name) const;

  // With which keys and users are encrypted. ChangePassword writes them anew; called again, it ends
  // a change that was interrupted.
  const std::string& GetPassword() const { return protection_.Password; }
  TVlSymmetricAlgorithm GetAlgorithm() const { return protection_.Algorithm; }
  bool GetStoreUserPassword() const { return protection_.StoreUserPassword; }
  void SetPassword(std::string_view password) { protection_.Password = password; }
  void SetAlgorithm(TVlSymmetricAlgorithm algorithm) { protection_.Algorithm = algorithm; }
  void SetStoreUserPassword(bool value) { protection_.StoreUserPassword = value; }
  void ChangePassword(const std::string& newPassword);

  // Gives another storage these settings: it then shows the same items.
  void AssignTo(TVlFileStorage& target) const;

 private:
  std::vector<std::string> InternalGetNames(TItemKind kind) override;
  TSecretBytes InternalLoad(TItemKind kind, std::string_view name) override;
  void InternalSave(TItemKind kind, std::string_view name,
                    const std::function<TSecretBytes()>& write, bool mayReplace) override;
  void InternalDelete(TItemKind kind, std::string_view name) override;
  void InternalRename(TItemKind kind, std::string_view name, std::string_view newName,
                      bool mustExist) override;
  void InternalDeleteStorage() override;

  std::string path_;
  std::array<std::string, 4> extensions_ = {"key", "usr", "crt", "crl"};
};

}  // namespace vornask
