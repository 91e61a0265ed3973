#pragma once

#include <memory>
#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/level/layout/LayoutParameters.h"

namespace halvorn {

class FloorDefinition;
struct ContentRoller;

/// Builds the rooms of a level and their doors without a run around it, and puts the player into
/// one, to see whether rooms go together. Needs a LevelManager beside it.
///
///   OpenRoom basin     in the developer's console: that room alone, to walk through and fight in
///   OpenRooms 12       a level of the seed 12
class LevelPreview : public Behaviour {
 public:
  int seed = 1;
  LayoutKind kind = LayoutKind::Standard;
  Ref<FloorDefinition> floor;
  std::string paletteKey;  ///< the colours of the place; empty for the usual ones
  bool showPlan = false;   ///< in the log

  /// The first whose name has these letters in it.
  static void OpenRoom(const std::string& name);
  static void OpenRooms(int seed);

 protected:
  void Start() override;

 private:
  // One after the other, while time stands still.
  Routine PlaceRooms();
  bool IsPlacing() { return placing_; }
  void PlaceDoors();
  void PlacePlayer();
  static void Open();

  bool placing_ = true;
  std::shared_ptr<ContentRoller> choice_;

  TYPE(LevelPreview, Behaviour)
};

}  // namespace halvorn
