// What all JSON values have in common. A value owns what lies in it and knows its parent; a tree is
// used by one thread at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <string>
#include <string_view>
#include <utility>

#include "json/JSONTags.h"
#include "json/JSONWriter.h"

namespace vornask {

class TJSONValue;
using TJSONValuePtr = std::unique_ptr<TJSONValue>;

class TJSONValue {
 public:
  virtual ~TJSONValue() = default;
  static void operator delete(TJSONValue* value, std::destroying_delete_t);

  virtual TJSONTag GetTag() const = 0;
  // The content of a string or a number, and the JSON text of anything else.
  virtual std::string AsString() const;
  virtual void Write(TCustomJSONWriter& writer) const = 0;

  // A copy without a parent, which keeps path and context.
  TJSONValuePtr Clone() const;
  // Takes over the content of a value of the same class; JSONException for another. Objects and
  // arrays keep their members, and each takes over that of its counterpart, if there is one.
  virtual void Assign(const TJSONValue& source) = 0;
  // By kind alone; objects and arrays also compare names, kinds and order of what lies in them.
  virtual bool IsEqual(const TJSONValue& other) const { return GetTag() == other.GetTag(); }

  // What lies in the value: members, elements, the scope of code.
  virtual std::size_t GetCount() const { return 0; }
  virtual TJSONValue& GetItem(std::size_t index) const;
  virtual std::string GetItemName(std::size_t index) const;  // of an element, its index
  // The first value, at any depth, that has this name or path, in any case; null if there is none.
  TJSONValue* FindValue(std::string_view name) const;

  TJSONValue* GetParent() const { return parent_; }
  // The names on the way from the root, "a.list.0", behind the root's own path if it has one.
  std::string GetPath() const;
  void SetPath(std::string path) { Tree().Path = std::move(path); }  // of a root
  // Whatever the owner of the tree keeps with it.
  void* GetContext() const;
  void SetContext(void* context) { Tree().Context = context; }

 protected:
  TJSONValue() = default;
  TJSONValue(const TJSONValue&) {}  // the place in a tree isn't copied
  TJSONValue& operator=(const TJSONValue&) { return *this; }

  virtual TJSONValuePtr Copy() const = 0;
  static TJSONValuePtr CopyOf(const TJSONValue& value) { return value.Copy(); }
  void Adopt(TJSONValue& child, std::size_t index) {
    child.parent_ = this;
    child.index_ = index;
    child.tree_.reset();
  }
  std::size_t IndexOf(const TJSONValue& child) const;

 private:
  // A value lies in memory of its own or in that of a document, which goes with one of its values.
  friend class TJSONBlocks;
  enum TMemory : std::uint8_t { Own, OfDocument, WithDocument };

  struct TTree {
    std::string Path;
    void* Context = nullptr;
  };

  const TJSONValue& Root() const;
  TTree& Tree();
  TJSONValue* FindBelow(std::string& path, std::string_view name) const;

  TJSONValue* parent_ = nullptr;
  std::uint64_t index_ : 62 = 0;  // in the parent, or some way behind that: see IndexOf
  std::uint64_t memory_ : 2 = Own;
  std::unique_ptr<TTree> tree_;  // of a root that has any of it
};

[[noreturn]] void RaiseClassError(TJSONTag tag);

template <class T>
const T& CheckedCast(const TJSONValue& value) {
  const auto* same = dynamic_cast<const T*>(&value);
  if (!same) RaiseClassError(value.GetTag());
  return *same;
}

// What classes do alike: class TName : public TJSONValueOf<TName, TJSONTag::jtName>.
template <class Derived, TJSONTag Tag, class Base = TJSONValue>
class TJSONValueOf : public Base {
 public:
  using Base::Base;
  TJSONTag GetTag() const override { return Tag; }
  void Assign(const TJSONValue& source) override {
    static_cast<Derived&>(*this) = CheckedCast<Derived>(source);
  }

 protected:
  TJSONValuePtr Copy() const override {
    return std::make_unique<Derived>(static_cast<const Derived&>(*this));
  }
};

}  // namespace vornask
