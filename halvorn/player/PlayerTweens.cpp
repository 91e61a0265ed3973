// The tweens of TweenUtility that move the player.

#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

/// `target` is asked in every frame.
template <class Target>
static Routine MovePlayer(Ref<PlayerCharacter> player, Target target, TweenClock clock,
                          Delegate<void()> completed) {
  // The start is read once but the target anew, so at a progress of 0.5 he is halfway to where the
  // target is now, and a moving target bends his path.
  const Vector3 start = player->hub->Position.Get();
  for (; clock.IsRunning(); clock.Advance()) {
    player->hub->Position.Set(Vector3::Lerp(start, target(), clock.Progress()));
    co_await NextFrame();
  }
  // The loop ends without having set the full progress, so this puts him exactly on the target. It
  // comes before the callback, which thus finds him there.
  player->hub->Position.Set(target());
  if (completed.IsAlive()) completed();
}

Routine TweenUtility::PositionRoutine(Ref<PlayerCharacter> player, Ref<Transform> target,
                                      bool unscaled, float duration, Delegate<void()> completed,
                                      int easingType) {
  // The closure captures by value, since the routine goes on over many frames after this call has
  // returned and its parameters are gone.
  return MovePlayer(
      player, [=] { return target->Position(); }, TweenClock(duration, unscaled, easingType),
      completed);
}

Routine TweenUtility::PositionToPointRoutine(Ref<PlayerCharacter> player, Vector3 point,
                                             bool unscaled, float duration,
                                             Delegate<void()> completed, int easingType) {
  return MovePlayer(
      player, [=] { return point; }, TweenClock(duration, unscaled, easingType), completed);
}

Routine TweenUtility::RotateSlerpRoutine(Ref<PlayerCharacter> player, Quaternion rotation,
                                         bool unscaled, float duration, int easingType) {
  // Only the first two angles, pitch and yaw, reach the hub; any roll of the rotation is dropped.
  const auto look = [=](Quaternion view) {
    player->hub->Rotation.Set(Vector2(view.EulerAngles()));
  };
  const Quaternion start = player->cameraRig->CachedTransform()->Rotation();
  for (TweenClock clock(duration, unscaled, easingType); clock.IsRunning(); clock.Advance()) {
    // Blending whole rotations takes the short way round: from a yaw of 350 to one of 10 degrees
    // he turns by 20, not back by 340.
    look(Quaternion::Slerp(start, rotation, clock.Progress()));
    co_await NextFrame();
  }
  look(rotation);
}

}  // namespace halvorn
