/*
 * Keeps a sequence in a tree whose lowest nodes hold the entries and whose nodes each carry the
 * sum of the counts below them. Changes go through Put, InsertAt and RemoveAt, which keep parents,
 * places and sums in step up to the root. Lookups use the sums to skip whole subtrees. The lowest
 * nodes are all on level 1, because the tree grows and shrinks in height only at the root.
 */
#include "memdata/CountedTree.h"

namespace vornask {
namespace {

constexpr int kMaxSize = TTreeNode::kMaxSize;

void Put(TTreeNode* node, int place, TTreeEntry* entry) {
  entry->Parent = node;
  entry->Place = static_cast<std::uint8_t>(place);
  node->Entries[static_cast<std::size_t>(place)] = entry;
}

void AddCount(TTreeEntry* entry, std::int32_t count) {
  for (; entry; entry = entry->Parent) entry->Count += count;
}

void InsertAt(TTreeNode* node, int place, TTreeEntry* entry) {
  // Goes from the back, so that no entry is overwritten before it has moved.
  for (int i = node->Size++; i > place; --i) Put(node, i, node->Entries[i - 1]);
  Put(node, place, entry);
  AddCount(node, entry->Count);
}

void RemoveAt(TTreeNode* node, int place) {
  // The sums need the entry's count and its slot, which the shift below overwrites.
  AddCount(node, -node->Entries[place]->Count);
  node->Entries[place]->Parent = nullptr;
  --node->Size;
  for (int i = place; i < node->Size; ++i) Put(node, i, node->Entries[i + 1]);
}

}  // namespace

// ---- Changing

void TCountedTree::Insert(TTreeEntry* entry, TTreeEntry* before) {
  TTreeNode* node = before ? before->Parent : LastLeaf();
  int place = before ? before->Place : node->Size;
  if (node->Size == kMaxSize) {
    Split(node, place);
    // After a split in the middle, 32 entries stay, so place 40 becomes place 8 of the new
    // sibling, while place 32 is still the end of the old node.
    if (place > node->Size) {
      place -= node->Size;
      node = static_cast<TTreeNode*>(node->Parent->Entries[node->Place + 1]);
    }
  }
  InsertAt(node, place, entry);
}

TTreeNode* TCountedTree::LastLeaf() const {
  TTreeNode* node = root_;
  for (int level = height_; level > 1; --level)
    node = static_cast<TTreeNode*>(node->Entries[node->Size - 1]);
  return node;
}

// Moves the upper half of a node to a new one behind it. Whoever appends leaves full nodes.
void TCountedTree::Split(TTreeNode* node, int place) {
  // The new root starts with the old one as its only child and so has room for the sibling.
  if (node == root_) {
    root_ = new TTreeNode;
    ++height_;
    InsertAt(root_, 0, node);
  } else if (node->Parent->Size == kMaxSize) {
    // Makes room for the sibling above first. This may move the node to another parent, which is
    // why node->Parent is read again at the end.
    Split(node->Parent, node->Place + 1);
  }
  auto* sibling = new TTreeNode;
  // When appending, 63 entries stay and one moves; otherwise the halves are 32 and 32.
  const int kept = place == kMaxSize ? kMaxSize - 1 : kMaxSize / 2;
  for (int i = kept; i < kMaxSize; ++i) {
    sibling->Count += node->Entries[i]->Count;
    Put(sibling, sibling->Size++, node->Entries[i]);
  }
  node->Size = kept;
  // Takes the moved counts from the node and those above it; InsertAt gives them back to those
  // above with the sibling.
  AddCount(node, -sibling->Count);
  InsertAt(node->Parent, node->Place + 1, sibling);
}

void TCountedTree::Remove(TTreeEntry* entry) {
  TTreeNode* node = entry->Parent;
  RemoveAt(node, entry->Place);
  // Only empty nodes are deleted, never merged, and one deletion can empty the parent in turn. End
  // relies on nodes below the root having at least one entry.
  while (node->Size == 0 && node != root_) {
    TTreeNode* const parent = node->Parent;
    RemoveAt(parent, node->Place);
    delete node;
    node = parent;
  }
  if (root_->Size == 0) height_ = 1;
}

void TCountedTree::SetCount(TTreeEntry* entry, std::int32_t count) {
  AddCount(entry, count - entry->Count);
}

void TCountedTree::Clear() {
  DeleteBelow(root_, height_);
  root_->Size = root_->Count = 0;
  height_ = 1;
}

void TCountedTree::DeleteBelow(TTreeNode* node, int level) {
  // Stops at level 1, whose entries are parts of other objects and not the tree's to delete.
  for (int i = 0; level > 1 && i < node->Size; ++i) {
    auto* child = static_cast<TTreeNode*>(node->Entries[i]);
    DeleteBelow(child, level - 1);
    delete child;
  }
}

// ---- Finding

TTreeEntry* TCountedTree::End(TTreeEntry* entry, int level, int step, bool isCounted) {
  // From here on some entry below counts, so the search for a place in each node is sure to end.
  if (isCounted && entry->Count == 0) return nullptr;
  for (; level > 0; --level) {
    const auto* node = static_cast<const TTreeNode*>(entry);
    int place = step > 0 ? 0 : node->Size - 1;
    while (isCounted && node->Entries[place]->Count == 0) place += step;
    entry = node->Entries[place];
  }
  return entry;
}

TTreeEntry* TCountedTree::Neighbour(const TTreeEntry* entry, int step, bool isCounted) {
  int level = 0;
  // Tries the siblings on the wanted side, then those of the parent and so on; level says how far
  // End has to go down again.
  for (const TTreeNode* node = entry->Parent; node; entry = node, node = node->Parent, ++level)
    for (int place = entry->Place + step; place >= 0 && place < node->Size; place += step)
      if (TTreeEntry* found = End(node->Entries[place], level, step, isCounted)) return found;
  return nullptr;
}

std::int32_t TCountedTree::CountBefore(const TTreeEntry* entry) const {
  std::int32_t count = 0;
  for (const TTreeNode* node = entry->Parent; node; entry = node, node = node->Parent)
    for (int place = 0; place < entry->Place; ++place) count += node->Entries[place]->Count;
  return count;
}

TTreeEntry* TCountedTree::Find(std::int32_t countBefore) const {
  if (countBefore < 0 || countBefore >= Count()) return nullptr;
  TTreeEntry* entry = root_;
  for (int level = height_; level > 0; --level) {
    TTreeEntry** next = static_cast<TTreeNode*>(entry)->Entries;
    // With counts 3, 0, 2 and countBefore 3, it passes the 3 and the 0 and goes into the third
    // child with 0 left. The check above ensures that a child is found.
    for (; (*next)->Count <= countBefore; ++next) countBefore -= (*next)->Count;
    entry = *next;
  }
  return entry;
}

}  // namespace vornask
