#pragma once

#include <vector>

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ContentDefinition;
class PlayerCharacter;
class WeaponController;
struct RunRecord;

/// What the player comes into a level with: in a new run his character's things, later what the
/// run's record has kept.
class Loadout {
 public:
  void Take(PlayerCharacter& player);

  /// A hand or the pocket, and what will be in it; may be none.
  struct Place {
    Ref<WeaponController> holder;
    Ref<ContentDefinition> item;
  };
  /// Where his things will lie in his next level: first what he came out of the last one with, then
  /// what he has bought since, then the rest of the run's things in the order in which he got them,
  /// unless he has left them aside.
  static std::vector<Place> Foresee(const PlayerCharacter& player, const RunRecord& run);
  /// Whether he will have a thing of his with him. Else it is put away.
  static bool WillHold(const Ref<ContentDefinition>& item);

 private:
  bool taken_ = false;  ///< from the record; only once
};

}  // namespace halvorn
