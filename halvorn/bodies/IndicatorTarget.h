#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Renderer;
class Sprite;
}  // namespace engine

namespace halvorn {

class HomingPhysicsObject;
class OffscreenIndicatorEntry;
class RoomArea;
class StunnableBody;

/// When something is marked, beside what the settings say.
enum class MarkerKind {
  Usual,
  KeptInView,   ///< also where it can be seen
  OnlyOutside,  ///< only while it can't
};

/// Lets the HUD mark its object, so that the player finds it. Beside a StunnableBody it marks that
/// body, wherever it is; else a thing that stays in the room it began in.
class IndicatorTarget : public Behaviour {
 public:
  Ref<StunnableBody> body;  ///< none for the one beside it
  Ref<Sprite> icon;         ///< none for that of the body
  float iconScale = 1;
  bool option = false;  ///< its body is no part of any room
  bool hidden = false;
  MarkerKind markerKind{};

  // Frames round what is seen of it.
  std::vector<Ref<Renderer>> renderers;  ///< each gets one; none for one round all that it is
  float boxSize = 1;
  Ref<Transform> anchor;  ///< frames are coloured while this can be seen; none for the renderers
  bool pulse = false;
  float pulseFrequency = 1;  ///< radians a second
  float pulseAmplitude = 1;
  float pulseValue = 1;  ///< added to boxSize while it can be seen; changes while it pulses

  Ref<Transform> markerTransform;  ///< where its mark points; none for where it is aimed at
  bool persistent = false;         ///< stays marked while the player is out of play

  Ref<OffscreenIndicatorEntry> entry;  ///< shows it now; may be none

  /// All that have no body.
  static const std::vector<Ref<IndicatorTarget>>& FreeStanding() { return *freeStanding_; }

  /// Adds a frame round that, or takes it away.
  void SetFramed(Ref<Renderer> renderer, bool framed);
  Ref<Transform> MarkerTransform() const;
  Ref<RoomArea> GetRoom() const { return room_; }  ///< none for bodies
  Ref<Transform> GetAnchor(std::size_t renderer) const;
  Ref<Sprite> Icon() const;
  bool IsAlive() const;
  bool IsFighting() const;      ///< against the player
  bool Warns() const;           ///< and is about to strike him
  bool IsAwake() const;         ///< its body has somebody to fight
  bool IsTargetActive() const;  ///< something in the level keeps its body from acting

 protected:
  void Awake() override;
  void OnEnable() override;
  void Start() override;
  void OnDisable() override;

 private:
  static inline Static<std::vector<Ref<IndicatorTarget>>> freeStanding_;

  Ref<RoomArea> room_;
  Ref<HomingPhysicsObject> mine_;  ///< may be none

  TYPE(IndicatorTarget, Behaviour)
};

}  // namespace halvorn
