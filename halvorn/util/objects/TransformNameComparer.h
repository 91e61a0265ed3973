#pragma once

#include "engine/base/Language.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Puts transforms in the order of their names: for stops and rows that a designer has numbered.
struct TransformNameComparer {
  /// Below 0 when the first comes first, 0 when both are called the same.
  static int Compare(const Transform& a, const Transform& b) {
    return CompareWords(a.Name(), b.Name());
  }
  bool operator()(const Ref<Transform>& a, const Ref<Transform>& b) const {
    return Compare(*a, *b) < 0;
  }
};

}  // namespace halvorn
