#pragma once

#include "halvorn/Engine.h"

namespace engine {
class GameObject;
}

namespace halvorn {

/// Part of a machine that may go on in the place of another of its kind, as whoever is called to
/// the player does.
class Successor {
 public:
  virtual ~Successor() = default;
  /// What that one has lost, this one hasn't either.
  virtual void TakeAfter(const GameObject& last) = 0;
};

}  // namespace halvorn
