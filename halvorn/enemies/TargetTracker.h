#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class InverseKinematics;
}

namespace halvorn {

class MapIconView;
class PlayerCharacter;
class PropertyBlockTint;

/// The eyes of whatever fights: looks for the player, or for other bodies in his room, and keeps
/// whom it has found until he hasn't been seen for a while.
class TargetTracker : public StunPart {
 public:
  int trackerKind = 0;               ///< 0 stays, 1 moves; the level counts no others
  float checkInterval = 0.5f;        ///< seconds from one look at its target to the next
  Ref<Transform> eye;                ///< where it looks from; none for its own place
  float forgetTime = 10;             ///< seconds out of sight until it gives up
  float sightRange = 50;             ///< metres; nearer than this the player is seen
  float viewAngle = 110;             ///< degrees to each side of straight ahead
  bool alwaysSeesPlayer = false;     ///< wherever he is, through walls too
  bool ignoresPlayerHiding = false;  ///< also sees him while he is hidden
  bool roomScan = false;     ///< is after the nearest body in the player's room; after him if alone
  float repickInterval = 1;  ///< seconds; how often it chooses anew then
  bool reportsPlayer = false;     ///< its current target is always the player
  Ref<InverseKinematics> lookIk;  ///< turned towards the target; those beside and below it follow
  bool followersOff = false;      ///< those don't

  // How it stands.
  Ref<GameObject> target;      ///< whom it is after; may be none
  bool lineClear = false;      ///< nothing at all is between them
  bool hasSight = false;       ///< nothing that stays is between them; what is loose may be
  Ref<StunnableBody> ownBody;  ///< of the actor it belongs to

  Ref<GameObject> CurrentTarget() const;
  bool HasTarget() const { return bool(target); }
  /// Whoever made himself heard is its target now, unless he is the player and safe.
  void SetTarget(Ref<StunnableBody> source);
  void ClearTarget() { target = {}; }
  void StopCounting();             ///< the level counts it no longer among those that are left
  Vector3 TargetPoint() const;     ///< what of its target it looks and aims at
  Vector3 TargetVelocity() const;  ///< over the ground, metres a second; of the player alone

 protected:
  void Start() override;
  void OnEnable() override;
  void Update() override;
  void OnDestroy() override;

 private:
  bool MayLook() const;
  void Acquire();
  bool SeesPlayer(const PlayerCharacter& player) const;
  void PickNearestBody();
  bool IsHidden(const GameObject& object) const;
  void CheckSight();
  void TurnHead();
  void TintMark();

  float nextCheckTime_ = 0, nextRepickTime_ = 0;  ///< game time
  float unseenTime_ = 0;   ///< seconds out of sight; none pass while it is held or stunned
  Ref<MapIconView> mark_;  ///< on the map; may be none
  Ref<PropertyBlockTint> tinted_;
  Color tint_;

  TYPE(TargetTracker, StunPart)
};

}  // namespace halvorn
