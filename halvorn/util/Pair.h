/*
 * Holds two or three values together, compares them member by member and hashes them, so that they
 * can be keys in unordered containers. The std::hash versions at the end pass on GetHashCode.
 */
#pragma once

#include <cstdint>
#include <string>

#include "engine/base/Text.h"
#include "halvorn/Engine.h"

namespace halvorn {

template <class A, class B>
struct Pair {
  A first{};
  B second{};

  template <class Action>
  void Apply(Action action) const {
    action(first, second);
  }
  std::string ToString() const { return Text("(", first, ", ", second, ")"); }

  std::int32_t GetHashCode() const {
    // Unsigned, because the products may overflow: that wraps around here, but would be undefined
    // for signed numbers. Where an int hashes to itself, (1, 2) gives 392 * 23 + 2 = 9018 and (2,
    // 1) gives 9040, so the order counts.
    const auto hash = 17u * 23 + static_cast<std::uint32_t>(std::hash<A>()(first));
    return static_cast<std::int32_t>(hash * 23 +
                                     static_cast<std::uint32_t>(std::hash<B>()(second)));
  }
  bool operator==(const Pair&) const = default;
};

template <class A, class B, class C>
struct Triple {
  A first{};
  B second{};
  C third{};

  template <class Action>
  void Apply(Action action) const {
    action(first, second, third);
  }
  std::int32_t GetHashCode() const {
    // Goes on from the pair's hash: (1, 2, 3) gives 9018 * 23 + 3 = 207417.
    const auto hash = static_cast<std::uint32_t>(Pair<A, B>{first, second}.GetHashCode());
    return static_cast<std::int32_t>(hash * 23 + static_cast<std::uint32_t>(std::hash<C>()(third)));
  }
  bool operator==(const Triple&) const = default;
};

// Lets the types be left out, as in Pair{1, 2.5f}.
template <class A, class B>
Pair(A, B) -> Pair<A, B>;
template <class A, class B, class C>
Triple(A, B, C) -> Triple<A, B, C>;

}  // namespace halvorn

template <class A, class B>
struct std::hash<halvorn::Pair<A, B>> {
  std::size_t operator()(const halvorn::Pair<A, B>& pair) const { return pair.GetHashCode(); }
};
template <class A, class B, class C>
struct std::hash<halvorn::Triple<A, B, C>> {
  std::size_t operator()(const halvorn::Triple<A, B, C>& triple) const {
    return triple.GetHashCode();
  }
};
