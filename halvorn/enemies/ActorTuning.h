#pragma once

#include "engine/base/Color.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// What holds for all that fight, in the scene that is played.
class ActorTuning : public SingletonBehaviour<ActorTuning> {
 public:
  float reactionDelay = 0.4f;    ///< seconds from seeing somebody to the first shot
  Color alertColor{0.2f, 1, 1};  ///< of their marks on the map while they are after somebody
  bool showMarkers = false;      ///< hangs one on whoever begins to fight in the air
  Ref<GameObject> markerPrefab;

  /// Seconds; 0 without such a component.
  static float ReactionDelay();
  /// How quickly machines react, charge and fire, as the player and the floor have it; 1 is usual.
  static float Haste();
  /// The same as he has chosen it, whatever the floor.
  static float Pace();
  /// The same as the floor has it, whatever he has chosen.
  static float FloorPace();
  /// How hard machines hit the player on this floor; it grows without end.
  static float Strength();
  static float StrengthFor(float skill);  ///< of those who have that much
  /// Share of the player's hit points that they take on this floor before he has a moment's rest.
  static float MostHurt();
  /// 0 to 1; how much those foresee of somebody's way on this floor that don't by themselves.
  static float Foresight();

 private:
  TYPE(ActorTuning, SingletonBehaviour<ActorTuning>)
};

}  // namespace halvorn
