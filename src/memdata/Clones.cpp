// Data sets that look at the records of another one.
#include <algorithm>
#include <utility>

#include "foundation/Exceptions.h"
#include "memdata/MemData.h"

namespace vornask {

void TMemData::SetStore(std::shared_ptr<TDataStore> store) {
  // The old store may live on with other data sets, so it must not keep a pointer to this one's
  // position.
  std::erase(Store().Positions, &position_);
  ShareStore(std::move(store));
  Store().Positions.push_back(&position_);
  position_ = {nullptr, true, !Store().FirstItem};
}

void TMemData::AssignSourceData(TMemData& source) {
  Close();
  Assert(source.GetActive(), "Only an open data set can have a clone");
  SetStore(source.SharedStore());
  source_ = &source;
  source.dependents_.push_back(this);
  active_ = true;
}

void TMemData::ReleaseSourceData() {
  std::erase(source_->dependents_, this);
  source_ = nullptr;
  SetStore(std::make_shared<TDataStore>());
}

void TMemData::BeforeClose() {
  // Works on a copy, because a clone that closes takes itself out of dependents_ in
  // ReleaseSourceData.
  const std::vector<TMemData*> clones = dependents_;
  for (auto clone = clones.rbegin(); clone != clones.rend(); ++clone) {
    // A hook may have closed others.
    if (std::ranges::find(dependents_, *clone) == dependents_.end()) continue;
    (*clone)->SourceClosedHook ? (*clone)->SourceClosedHook() : (*clone)->Close();
  }
  // TData::Close frees the store's records after this call, so a clone moves to an empty store of
  // its own first and its source keeps the records.
  if (source_) ReleaseSourceData();
}

void TMemData::HandOverData(TMemData& target) {
  while (Fetch()) {  // the target can't
  }
  target.AssignSourceData(*this);
  // Undoes the link on both sides but leaves the store shared, so the target keeps the records
  // when this data set takes a new store below.
  target.source_ = nullptr;
  std::erase(dependents_, &target);
  for (TMemData* clone : std::exchange(dependents_, {})) {
    clone->source_ = &target;
    target.dependents_.push_back(clone);
  }
  SetStore(std::make_shared<TDataStore>());
}

}  // namespace vornask
