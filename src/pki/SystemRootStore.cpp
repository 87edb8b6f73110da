#include "pki/SystemRootStore.h"

#include <algorithm>
#include <filesystem>

#include "foundation/Stream.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

namespace fs = std::filesystem;

constexpr const char* kDirectory = "/etc/ssl/certs";

// Files are called by a digest of the subject and a number that tells those of one digest apart:
// 4042bcee.0, 4042bcee.1
class TRootStore final : public TVlStorage {
 public:
  TRootStore() { SetReadOnly(true); }

 private:
  std::vector<std::string> InternalGetNames(TItemKind kind) override {
    std::vector<std::string> names;
    std::error_code missing;
    if (kind != TItemKind::ikCertificate) return names;
    for (const auto& file : fs::directory_iterator(kDirectory, missing)) {
      const std::string extension = file.path().extension().string();
      if (extension.size() > 1 && std::all_of(extension.begin() + 1, extension.end(), IsDigit))
        names.push_back(file.path().filename().string());
    }
    return names;
  }
  TSecretBytes InternalLoad(TItemKind, std::string_view name) override {
    const TBytes file = ReadWholeFile(std::string(kDirectory) + "/" + std::string(name));
    return {file.begin(), file.end()};
  }
  // Nothing gets here: the storage is read-only.
  void InternalSave(TItemKind, std::string_view, const std::function<TSecretBytes()>&,
                    bool) override {}
  void InternalDelete(TItemKind, std::string_view) override {}
  void InternalRename(TItemKind, std::string_view, std::string_view, bool) override {}
  void InternalDeleteStorage() override {}
};

}  // namespace

TVlStorage& SystemRootStore() {
  static TRootStore& store = *new TRootStore;  // connections may outlive all statics
  return store;
}

}  // namespace vornask
