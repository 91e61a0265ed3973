#include "halvorn/enemies/TargetTracker.h"

#include "engine/animation/InverseKinematics.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(TargetTracker, FIELDS(trackerKind, checkInterval, eye, forgetTime, sightRange, viewAngle,
                               alwaysSeesPlayer, ignoresPlayerHiding, roomScan, repickInterval,
                               reportsPlayer, lookIk, followersOff))

Ref<GameObject> TargetTracker::CurrentTarget() const {
  if (!reportsPlayer) return target;
  const auto player = PlayerCharacter::Instance();
  return player ? player->gameObject : Ref<GameObject>();
}

void TargetTracker::SetTarget(Ref<StunnableBody> source) {
  if (source) target = source->gameObject;
}

}  // namespace halvorn
