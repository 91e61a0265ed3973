#pragma once

#include <utility>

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

  Ref<IMenuPage> previousPage;  ///< comes back when this one closes

  /// Who gets the input; none before the first page.
  static Ref<IMenuPage> Current() { return *current_; }
  bool IsCurrent() const { return current_->Get() == this; }

 protected:
  /// For Open. The one that had the input hides, unless it is to stay behind this one.
  void TakeInput(bool hidePrevious = true) {
    const Ref<IMenuPage> before = std::exchange(*current_, this);
    if (std::exchange(*isGivingBack_, false) || !before || before.Get() == this) return;
    if (hidePrevious) before->Hide();
    if (!previousPage) previousPage = before;
  }
  /// For Close.
  void GiveInputBack() {
    const Ref<IMenuPage> before = std::exchange(previousPage, {});
    if (!before) return;
    isGivingBack_ = true;  // so that it doesn't come back here
    before->Open();
  }

  static inline Static<Ref<IMenuPage>> current_;

 private:
  static inline Static<bool> isGivingBack_{false};
};

}  // namespace halvorn
