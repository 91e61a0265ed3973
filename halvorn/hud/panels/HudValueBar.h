#pragma once

#include "engine/base/Curve.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Graphic;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

/// The player's health: a ring round its number. What was just lost stays visible for a moment.
class HudValueBar : public Behaviour {
 public:
  TYPE(HudValueBar, Behaviour)
};

}  // namespace halvorn
