#pragma once

#include <memory>
#include <utility>
#include <vector>

namespace engine {

/// A list, or something else that can be emptied, for the length of a block. It begins empty, in
/// memory that an earlier one has left, so that what is needed in each frame allocates nothing:
///
///   Scratch<std::vector<Light*>> close;
///   close->push_back(&lamp);
///
/// Only for the main thread.
template <class T>
class Scratch {
 public:
  Scratch() {
    if (Spare().empty()) {
      it_ = std::make_unique<T>();
    } else {
      it_ = std::move(Spare().back());
      Spare().pop_back();
    }
  }
  ~Scratch() {
    if constexpr (requires(T & it) { it.Clear(); })
      it_->Clear();
    else
      it_->clear();
    Spare().push_back(std::move(it_));
  }
  Scratch(const Scratch&) = delete;

  T& operator*() const { return *it_; }
  T* operator->() const { return it_.get(); }

 private:
  /// Several when one block is inside of another. They outlive everything that is still at work
  /// while the program ends.
  static std::vector<std::unique_ptr<T>>& Spare() {
    static auto* spare = new std::vector<std::unique_ptr<T>>;
    return *spare;
  }

  std::unique_ptr<T> it_;
};

}  // namespace engine
