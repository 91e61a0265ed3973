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
class LevelPreview : public Behaviour {
 public:
  int seed = 1;
  LayoutKind kind = LayoutKind::Standard;
  Ref<FloorDefinition> floor;
  std::string paletteKey;  ///< the colours of the place; empty for the usual ones
  bool showPlan = false;   ///< in the log

 protected:
  void Start() override { StartCoroutine(Build()); }

 private:
  Routine Build();

  std::shared_ptr<ContentRoller> choice_;

  TYPE(LevelPreview, Behaviour)
};

}  // namespace halvorn
