#pragma once

#include "engine/base/Static.h"
#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What can get the player's input: a page of the menus, or the HUD below them all. One at a time
/// does; whichever opens remembers the one before and gives it back on closing.
class IMenuPage {
 public:
  virtual ~IMenuPage() = default;

  virtual void Open() = 0;
  virtual void Hide() = 0;   ///< another one takes over
  virtual void Close() = 0;  ///< for good, back to the one before
  virtual void Back() = 0;   ///< closes it, as the player does
  /// It waits for something, and nobody may act on the player's input.
  virtual bool IsSelectionLocked() const { return false; }

  /// Who gets it; none before the first page.
  static Ref<IMenuPage> Current() { return *current_; }

 protected:
  static inline Static<Ref<IMenuPage>> current_;
};

}  // namespace halvorn
