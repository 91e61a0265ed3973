#pragma once

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A screen of the menus. Only one at a time gets the player's input.
class MenuPage : public Behaviour {
 public:
  /// Whether no page lies over the play.
  static bool IsAtRoot() { return !*current_; }

  virtual void Open();
  virtual void Close();

 private:
  static inline Static<Ref<MenuPage>> current_;
  Ref<MenuPage> previous_;  ///< comes back when this one closes

  TYPE(MenuPage, Behaviour)
};

}  // namespace halvorn
