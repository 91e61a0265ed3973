/*
 * Throws an object forwards in its first physics step and sends it a kill message when its fuse
 * has burnt down. Each enabling starts both anew, so it can be used again from a pool. The owner
 * arrives as a message and is named in the kill.
 */
#include "halvorn/combat/projectiles/ShellCasing.h"

#include <utility>

#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/HealthComponent.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(ShellCasing, FIELDS(fuseTime, launchForce, spinScale))

void ShellCasing::OnEnable() {
  NamedHandlerRegistry::Register<void(Ref<Transform>)>(transform, MessageNames::kOwner,
                                                       Bind<&ShellCasing::SetOwner>(this));
  isThrown_ = false;
  TimerScheduler::Schedule(fuseTime, Bind<&ShellCasing::BurnDown>(this), &fuse_);
}

void ShellCasing::OnDisable() {
  // One that is turned off early must not burn down later, when it may already be in use again.
  fuse_.Cancel();
  NamedHandlerRegistry::Unregister<void(Ref<Transform>)>(transform, MessageNames::kOwner,
                                                         Bind<&ShellCasing::SetOwner>(this));
}

/// Whoever takes it from the pool places it only then.
void ShellCasing::FixedUpdate() {
  // The flag is set in the same step, so the impulse is given once for each enabling. Without a
  // body the throw is dropped, not put off.
  if (std::exchange(isThrown_, true)) return;
  const auto body = GetComponent<Rigidbody>();
  if (!body) return;
  if (launchForce != 0) body->AddForce(transform->Forward() * launchForce, ForceMode::Impulse);
  if (spinScale != 0)
    body->AddTorque(
        Looks::Chance().rotation().EulerAngles() * (spinScale * TimeScaleUtility::kStep),
        ForceMode::Impulse);
}

/// Whole again, as it was the first time.
void ShellCasing::OnSpawned() {
  if (const auto health = GetComponent<HealthComponent>()) health->ResetHealth();
}

void ShellCasing::BurnDown() {
  // With an owner the list holds this object first, then him; without one both entries are empty.
  const std::vector<Ref<Transform>> killers{owner_ ? transform : nullptr, owner_};
  gameObject->SendMessage(MessageNames::kKill, killers);
}

}  // namespace halvorn
