// A sequence of entries, some of which count, that finds the place of an entry and the entry at a
// place in logarithmic time. Entries are members of the objects in the sequence and know where they
// stand, so that neighbours are found at once.
#pragma once

#include <algorithm>
#include <cstdint>

namespace vornask {

struct TTreeNode;

struct TTreeEntry {
  TTreeNode* Parent = nullptr;  // null while it is in no sequence
  std::int32_t Count = 0;       // 1 if it counts; of a node, those below it
  std::uint8_t Place = 0;       // in the parent
};

struct TTreeNode : TTreeEntry {
  static constexpr int kMaxSize = 64;

  int Size = 0;
  TTreeEntry* Entries[kMaxSize];  // nodes, or on the lowest level those of the sequence
};

class TCountedTree {
 public:
  TCountedTree() = default;
  ~TCountedTree() {
    Clear();
    delete root_;
  }
  TCountedTree(const TCountedTree&) = delete;
  TCountedTree& operator=(const TCountedTree&) = delete;

  // In front of another entry or, for null, at the end. Its Count has been set.
  void Insert(TTreeEntry* entry, TTreeEntry* before);
  void Remove(TTreeEntry* entry);
  void SetCount(TTreeEntry* entry, std::int32_t count);
  void Clear();

  // Null at the ends. With `isCounted`, those that don't count are passed over.
  TTreeEntry* First(bool isCounted = false) const {
    return root_->Size ? End(root_, height_, 1, isCounted) : nullptr;
  }
  TTreeEntry* Last(bool isCounted = false) const {
    return root_->Size ? End(root_, height_, -1, isCounted) : nullptr;
  }
  TTreeEntry* Next(const TTreeEntry* entry, bool isCounted = false) const {
    if (entry->Place + 1 < entry->Parent->Size) {  // most often it is the one beside it
      TTreeEntry* next = entry->Parent->Entries[entry->Place + 1];
      if (!isCounted || next->Count > 0) return next;
    }
    return Neighbour(entry, 1, isCounted);
  }
  TTreeEntry* Prior(const TTreeEntry* entry, bool isCounted = false) const {
    return Neighbour(entry, -1, isCounted);
  }

  std::int32_t Count() const { return root_->Count; }
  std::int32_t CountBefore(const TTreeEntry* entry) const;
  TTreeEntry* Find(std::int32_t countBefore) const;  // that counts; null beyond the end

  // The first entry that fulfils the condition, as all behind it do; or null.
  template <class F>
  TTreeEntry* FindFirst(F isFulfilled) const {
    TTreeEntry* entry = root_;
    for (int level = height_; entry && level > 0; --level) {
      auto* node = static_cast<TTreeNode*>(entry);
      TTreeEntry** const end = node->Entries + node->Size;
      TTreeEntry** const found = std::partition_point(node->Entries, end, [&](TTreeEntry* child) {
        return !isFulfilled(End(child, level - 1, -1, false));
      });
      entry = found == end ? nullptr : *found;
    }
    return entry;
  }

 private:
  // `step` is 1 forward and -1 back; entries are on level 0.
  static TTreeEntry* Neighbour(const TTreeEntry* entry, int step, bool isCounted);
  static TTreeEntry* End(TTreeEntry* entry, int level, int step, bool isCounted);

  TTreeNode* LastLeaf() const;
  void Split(TTreeNode* node, int place);
  static void DeleteBelow(TTreeNode* node, int level);

  TTreeNode* root_ = new TTreeNode;
  int height_ = 1;  // the root's level
};

}  // namespace vornask
