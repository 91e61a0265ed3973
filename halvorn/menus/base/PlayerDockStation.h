#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// A seat with a lever, from which the player goes into play.
class PlayerDockStation : public SingletonBehaviour<PlayerDockStation> {
 public:
  /// Puts the player into play at the start anchor; held there for a moment if asked for.
  void Enter(bool hold);
  void Exit();
  void SetScreenVisible(bool visible);

 private:
  TYPE(PlayerDockStation, SingletonBehaviour<PlayerDockStation>)
};

}  // namespace halvorn
