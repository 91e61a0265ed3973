#pragma once

#include <string>
#include <vector>

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/effects/movers/TurningParts.h"

namespace halvorn {

class SimpleRotator;

/// On items of the kind Illusion: covers the map of the level while any of them is awake.
class SpriteEffectItem : public StunPart, public IStunPartListener {
 public:
  void SetStunned(bool stunned) override;

 protected:
  void Update() override;
  void OnDestroy() override;

 private:
  bool IsAnyAwake() const;

  TurningParts turning_;
  bool started_ = false, isStunned_ = false;

  TYPE(SpriteEffectItem, StunPart)
};

/// On items of the kind Marker: something stays where another item was collected.
class MarkerProp : public Behaviour {
 public:
  Ref<GameObject> markerPrefab;

  Ref<GameObject> PlaceMarker(Vector3 position) const;

  TYPE(MarkerProp, Behaviour)
};

/// Vanishes every few seconds and appears at another of its places.
class HoppingProp : public StunPart, public IStunPartListener {
 public:
  Ref<GameObject> hopObject;
  std::vector<Ref<Transform>> hopPoints;
  float hopInterval = 4;   ///< seconds
  float scaleTime = 0.3f;  ///< seconds to shrink, and to grow again
  std::string hopSound;
  bool randomSpin = false;  ///< turns about another axis each time

  void SetStunned(bool stunned) override;

 protected:
  void Start() override;
  void Update() override;

 private:
  void Hop();
  void ChoosePlace();
  bool IsFree(int place) const;

  Ref<SimpleRotator> spinner_;
  float hopTimer_ = 0;
  int pointIndex_ = 0;
  std::vector<Ref<Transform>> parts_;
  bool moved_ = false;
  bool active_ = true;

  TYPE(HoppingProp, StunPart)
};

}  // namespace halvorn
