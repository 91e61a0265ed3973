#pragma once

#include "engine/base/Curve.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Image;
class Label;
class RectTransform;
}  // namespace engine

namespace halvorn {

class PlayerDamageHandler;

/// The player's health: a ring round its number. What was just lost stays visible for a moment, and
/// who can bear more has a larger ring.
class HudValueBar : public Behaviour {
 public:
  Ref<RectTransform> disc;  ///< holds it all
  Ref<Image> valueRing;
  Ref<Image> trailRing;  ///< what was lost; lies below the other
  Ref<Image> overRing;   ///< there while he has more than his maximum
  Ref<Label> number;
  Gradient gradient;                       ///< the ring's colour by what is left
  float baseSize = 100, widthPerUnit = 4;  ///< of the disc: canvas units, and more for each point
  float largestSize = 176;                 ///< and never more: his hands' panels stand beside it
  float step = 0.5f;                       ///< points; less isn't shown, unless it is 0
  float rangeOverride = 0;                 ///< a full ring, if not his maximum
  float trailDelay = 0.4f;                 ///< seconds until what was lost begins to go
  float trailSpeed = 0.5f;                 ///< rings per second

  /// Points of a full ring.
  float Range() const;

 protected:
  void Update() override;

 private:
  void Show(float points, bool isHalted);

  Ref<PlayerDamageHandler> health_;
  // As last shown.
  float points_ = -1, fraction_ = -1;
  bool isHalted_ = false;
  float range_ = 0;
  float trailTime_ = 0;  ///< game time from which on the trail moves

  TYPE(HudValueBar, Behaviour)
};

}  // namespace halvorn
