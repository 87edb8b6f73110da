// A digest whose state is a plain value with Update and Finish, as THashAlgorithm.
#pragma once

#include "crypto/HashAlgorithm.h"
#include "crypto/Secret.h"

namespace vornask {

template <class State>
class TStateDigest : public THashAlgorithm {
 public:
  TStateDigest() = default;
  TStateDigest(const TStateDigest&) = default;
  // Wipes the raw bytes of the object, so a State must keep its data inside itself: what a pointer
  // leads to would stay in memory.
  ~TStateDigest() override { CleanseMemory(&state_, sizeof(state_)); }

  std::size_t GetHashSize() const override { return State::kHashSize; }
  void Initialize() override { state_ = State(); }
  void TransformBlock(TByteView data) override { state_.Update(data); }
  TBytes TransformFinalBlock(TByteView data) override {
    state_.Update(data);
    TBytes digest = state_.Finish();
    // Finish uses the state up; a fresh one lets the object take the next message.
    Initialize();
    return digest;
  }
  std::unique_ptr<THashAlgorithm> Clone() const override {
    return std::make_unique<TStateDigest>(*this);
  }

 private:
  State state_;
};

}  // namespace vornask
