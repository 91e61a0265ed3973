#pragma once

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/platform/GameOptions.h"

namespace halvorn {

/// Owns what the player has reached and set.
class SaveManager : public SingletonBehaviour<SaveManager> {
 public:
  GameOptions options;

  /// What the player has set; the defaults while nobody keeps it.
  static const GameOptions& Options();

 protected:
  void Awake() override;

 private:
  void OnOptionsLoaded(const GameOptions* loaded);

  TYPE(SaveManager, SingletonBehaviour<SaveManager>)
};

}  // namespace halvorn
