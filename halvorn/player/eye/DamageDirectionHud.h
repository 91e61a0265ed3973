#pragma once

#include <vector>

#include "engine/base/Shapes.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/combat/damage/DamageInfo.h"

namespace engine {
class Texture;
}

namespace halvorn {

class PlayerEventHub;

/// Shows the player that he is hurt, and from where.
class DamageDirectionHud : public Behaviour {
 public:
  Ref<Texture> flashTexture, splatTexture, arrowTexture;

 private:
  TYPE(DamageDirectionHud, Behaviour)
};

}  // namespace halvorn
