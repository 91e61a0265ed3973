#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyBase.h"

namespace halvorn {

/// A piece of the floor that gives way, once.
class SinkingPart : public Behaviour {
 public:
  float floorHeight = 0;                     ///< metres, local; there it stops
  float speed = 0;                           ///< metres a second
  std::vector<Ref<GameObject>> hideObjects;  ///< gone when it has arrived
  Ref<Transform> colliderRoot;               ///< nothing touches what hangs on it then; may be none

  void Sink(float metresPerSecond);

 protected:
  void FixedUpdate() override;

 private:
  bool sinking_ = false;

  TYPE(SinkingPart, Behaviour)
};

/// Turns hinges between three angles about their x axes; they never hold quite still.
class HingeTween : public Behaviour {
 public:
  std::vector<Ref<Transform>> hinges;
  float duration = 0.3f;                     ///< seconds
  float angleA = 0, angleB = 0, angleC = 0;  ///< degrees
  float wobbleAmplitude = 15;                ///< degrees
  float wobblePeriod = 1;                    ///< seconds

  void ToFirstAngle() { SetAngle(angleA); }
  void ToSecondAngle() { SetAngle(angleB); }
  void ToThirdAngle() { SetAngle(angleC); }
  void SetAngle(float degrees);
  void SetAngleNow(float degrees);

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  float from_ = 0, to_ = 0;  ///< degrees
  float elapsed_ = 0;

  TYPE(HingeTween, Behaviour)
};

/// The serpent's arena: where it flies, dives, comes out and hangs, and what gives way.
class TetherTarget : public EnemyTarget {
 public:
  // The points are the children of these.
  Ref<Transform> phaseOnePoints, phaseTwoPoints;
  Ref<Transform> path;            ///< flown in order
  Ref<Transform> segmentAnchors;  ///< one for each segment

  Ref<Transform> launchPoint;                 ///< where it comes out, upwards
  float ringMin = 15, ringMax = 20;           ///< metres from where it is to the next point
  float frontAngle = 91, sideAngle = 140;     ///< degrees from where it looks: first, second choice
  std::vector<Ref<GameObject>> shownObjects;  ///< there from its first moment
  std::vector<Ref<SinkingPart>> sinkingParts;
  float sinkSpeed = 5;              ///< metres a second
  Ref<Transform> heightReference;   ///< whoever stands higher gets things dropped on him
  Ref<Transform> areaMin, areaMax;  ///< corners of the open floor

  /// The next point to fly to in that phase: ahead, not too near, and with nothing between; if
  /// there is none, the nearest that isn't here.
  Ref<Transform> SelectPoint(const Transform& from, int phase) const;
  bool IsInArea(const Transform& place) const;
  void ShowObjects();
  void StartSinking();  ///< once

 private:
  bool sinkingStarted_ = false;

  TYPE(TetherTarget, EnemyTarget)
};

}  // namespace halvorn
