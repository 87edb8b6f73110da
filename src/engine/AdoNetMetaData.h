// The schema as the engine's collections tell it: tables, columns, keys as constraints and, since
// the engine knows no indexes, primary and unique keys as indexes.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "dataaccess/QXMetaData.h"

namespace vornask {

class TAdoNetConnection;

class TAdoNetMetaData final : public TQXMetaData {
 public:
  explicit TAdoNetMetaData(const TAdoNetConnection& connection) : connection_(connection) {}

  std::unique_ptr<TMemData> GetMetaData(std::string_view kind,
                                        const TStrValueStringList& restrictions) const override;

 protected:
  std::vector<TMetaDataKind> GetKinds() const override;

 private:
  const TAdoNetConnection& connection_;
};

}  // namespace vornask
