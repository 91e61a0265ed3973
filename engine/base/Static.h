#pragma once

#include <utility>

namespace engine {

/// Puts every Static back to its first value: a new game in the same process.
void ResetStatics();
void EnrolStatic(void* value, void (*reset)(void*));

/// A value with static storage that starts anew with every game:
/// `static inline Static<std::vector<Ref<Bell>>> all;`
template <class T>
class Static {
 public:
  Static() : Static(T()) {}
  explicit Static(T first) : first_(std::move(first)), value_(first_) { EnrolStatic(this, &Reset); }
  Static(const Static&) = delete;

  Static& operator=(T value) {
    value_ = std::move(value);
    return *this;
  }
  T& operator*() { return value_; }
  T* operator->() { return &value_; }
  operator T&() { return value_; }

 private:
  static void Reset(void* self) {
    auto* it = static_cast<Static*>(self);
    it->value_ = it->first_;
  }

  const T first_;
  T value_;
};

}  // namespace engine
