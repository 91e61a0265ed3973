#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyBase.h"

namespace halvorn {

/// A piece of the floor that gives way, once, with the machines that stand on it.
class SinkingPart : public Behaviour {
 public:
  float floorHeight = 0;                     ///< metres, local; there it stops
  float speed = 0;                           ///< metres a second
  std::vector<Ref<GameObject>> hideObjects;  ///< gone when it has arrived
  Ref<Transform> colliderRoot;               ///< nothing touches what hangs on it then; may be none
  std::string landSound;                     ///< an event; may be empty
  float landShake = 0;                       ///< of the player's view

  void StartSinking(float metresPerSecond);

 protected:
  void FixedUpdate() override;

 private:
  void TakeAlong();

  bool sinking_ = false;
  std::vector<Ref<Transform>> standing_;  ///< on it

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
  std::vector<Vector3> Angles() const;

  std::vector<Vector3> fromAngles_, toAngles_;  ///< degrees, of each hinge
  float timer_ = 0;                             ///< seconds
  float wobble_ = 0;                            ///< degrees, now
  bool tweening_ = false;

  TYPE(HingeTween, Behaviour)
};

/// Points flown through one after the other. They are laid out before whoever begins.
class TetherPath : public Behaviour {
 public:
  std::vector<Ref<Transform>> points;

  Ref<Transform> LastPoint() const { return points.empty() ? nullptr : points.back(); }

  TYPE(TetherPath, Behaviour)
};

/// The serpent's arena: where it flies, dives, comes out and hangs, and what gives way.
class TetherTarget : public EnemyTarget {
 public:
  std::vector<Ref<Transform>> phaseTwoPoints;
  std::vector<Ref<Transform>> phaseOnePoints;  ///< others come out of them, too
  Ref<Transform> launchPoint;                  ///< where it comes out
  float ringMin = 15, ringMax = 20;            ///< metres from where it is to the next point
  Ref<TetherPath> path;
  std::vector<Ref<Transform>> segmentAnchors;  ///< one for each segment
  std::vector<Ref<GameObject>> shownObjects;   ///< there from its first moment
  std::vector<Ref<SinkingPart>> sinkingParts;
  Ref<Transform> heightReference;          ///< whoever stands higher gets things dropped on him
  Ref<Transform> dropParent;               ///< holds them
  Ref<Transform> areaMin, areaMax;         ///< corners of the open floor
  float frontAngle = 91, sideAngle = 140;  ///< degrees from where it looks: first, second choice
  float sinkSpeed = 5;                     ///< metres a second

  /// The next point to fly to in that phase; if none fits, the nearest that isn't here.
  Ref<Transform> SelectPoint(const Transform& origin, int mode) const;
  bool IsInArea(const Transform& place) const;
  void ShowObjects();
  void StartSinking();  ///< once

 private:
  Ref<Transform> AheadOf(const Transform& origin) const;

  bool sinkingStarted_ = false;

  TYPE(TetherTarget, EnemyTarget)
};

}  // namespace halvorn
