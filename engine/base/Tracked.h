#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <stdexcept>
#include <type_traits>
#include <typeinfo>
#include <vector>

namespace engine {

/// Thrown by `->` on a reference to nothing or to something that was destroyed.
struct MissingReference : std::runtime_error {
  explicit MissingReference(const std::string& what, const std::type_info* type = nullptr,
                            const void* place = nullptr)
      : runtime_error(what), type(type), place(place) {}
  const std::type_info* type;  ///< what it should refer to
  const void* place;           ///< where it lay; only its address is of use
};

class Tracked;

/// Identity of one tracked object. It stays the same, and comparable, after the object's death.
struct Handle {
  std::uint32_t slot = 0, generation = 0;
  auto operator<=>(const Handle&) const = default;
  explicit operator bool() const { return slot != 0; }
};

/// Where handles find their objects. Main thread only.
class Slots {
 public:
  static Handle Take(Tracked* target);
  static void Release(Handle handle);
  static Tracked* Find(Handle handle) {
    const Slot& slot = all_[handle.slot];
    return slot.generation == handle.generation ? slot.target : nullptr;
  }
  /// Whether its object has died; "none" has not.
  static bool IsLost(Handle handle) { return all_[handle.slot].generation != handle.generation; }
  /// The last one in memory that begins before that place; it may be a part of it.
  static Tracked* Before(const void* place);

 private:
  struct Slot {
    Tracked* target;
    std::uint32_t generation;
  };
  static Slot none_;
  static Slot* all_;
};

/// Base of everything that is referred to or called back from elsewhere.
class Tracked {
 public:
  Tracked() : handle_(Slots::Take(this)) {}
  Tracked(const Tracked&) : Tracked() {}  // a copy is somebody else
  Tracked& operator=(const Tracked&) { return *this; }
  virtual ~Tracked() { Expire(); }

  Handle Id() const { return handle_; }

 protected:
  /// References test as none from here on, although the memory is still there.
  void Expire() {
    if (Slots::Find(handle_) == this) Slots::Release(handle_);
  }

 private:
  Handle handle_;
};

[[noreturn]] void ThrowMissing(const void* place, Handle handle, const std::type_info& type);

/// A reference that knows when its target has been destroyed. Everything that is kept is kept as
/// one of these; T* and T& live within one call. T may also be an interface of a tracked class.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* target) : handle_(target ? IdOf(target) : Handle{}) {}
  template <class U>
  requires(!std::is_same_v<T, U> && std::is_convertible_v<U*, T*>) Ref(const Ref<U>& other)
      : handle_(other.Id()) {}

  /// From an identity; its object must be a T.
  static Ref From(Handle handle) {
    Ref ref;
    ref.handle_ = handle;
    return ref;
  }

  T* Get() const {
    Tracked* target = Slots::Find(handle_);
    if constexpr (std::is_base_of_v<Tracked, T>) {
      return static_cast<T*>(target);
    } else {
      return dynamic_cast<T*>(target);
    }
  }
  explicit operator bool() const { return Slots::Find(handle_) != nullptr; }
  T* operator->() const {
    if (T* target = Get()) [[likely]]
      return target;
    ThrowMissing(this, handle_, typeid(T));
  }
  T& operator*() const { return *operator->(); }

  Handle Id() const { return handle_; }
  /// Whether it referred to something that has been destroyed since.
  bool IsLost() const { return Slots::IsLost(handle_); }

  friend bool operator==(Ref a, Ref b) { return a.handle_ == b.handle_; }
  friend bool operator==(Ref a, std::nullptr_t) { return !a; }  // also once it was destroyed
  friend auto operator<=>(Ref a, Ref b) { return a.handle_ <=> b.handle_; }

 private:
  static Handle IdOf(const T* target) {
    if constexpr (std::is_base_of_v<Tracked, T>) {
      return target->Tracked::Id();  // T may have an Id of its own
    } else {
      return dynamic_cast<const Tracked&>(*target).Id();
    }
  }

  Handle handle_;
};

/// The living entries of a list of references, as T&. The list may grow during the walk.
template <class T>
class Alive {
 public:
  explicit Alive(const std::vector<Ref<T>>& list) : list_(list) {}
  explicit Alive(std::vector<Ref<T>>&&) = delete;  // would be gone before the walk begins

  class Iterator {
   public:
    Iterator(const std::vector<Ref<T>>& list, std::size_t index) : list_(list), index_(index) {
      Settle();
    }
    T& operator*() const { return *target_; }
    Iterator& operator++() {
      ++index_;
      Settle();
      return *this;
    }
    bool operator==(std::nullptr_t) const { return !target_; }

   private:
    void Settle() {
      for (target_ = nullptr; index_ < list_.size(); ++index_)
        if ((target_ = list_[index_].Get())) return;
    }
    const std::vector<Ref<T>>& list_;
    std::size_t index_;
    T* target_ = nullptr;
  };

  Iterator begin() const { return {list_, 0}; }
  std::nullptr_t end() const { return nullptr; }

 private:
  const std::vector<Ref<T>>& list_;
};

}  // namespace engine

template <>
struct std::hash<engine::Handle> {
  std::size_t operator()(engine::Handle handle) const {
    return (std::uint64_t(handle.generation) << 32 | handle.slot) * 0x9E3779B97F4A7C15ull;
  }
};
template <class T>
struct std::hash<engine::Ref<T>> {
  std::size_t operator()(engine::Ref<T> ref) const { return std::hash<engine::Handle>()(ref.Id()); }
};
