/*
 * Plays one effect of a list, either as shots on a timer or as something that lasts until it is
 * stopped. Choose moves current_, Play copies it to played_, and what fires or ends goes by
 * played_, so the two may differ for a moment. Play calls Stop first, which drops the timer and
 * ends a lasting sound; switching the component off does the same.
 */
#include "halvorn/effects/showcase/EffectShowcaseManager.h"

#include <utility>

#include "engine/base/Text.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/effects/pools/EffectCommon.h"
#include "halvorn/effects/pools/EffectPool.h"
#include "halvorn/effects/pools/EffectSoundBank.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/effects/showcase/ShowcaseWords.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

RECORD(ShowcaseEffect, name, interval, projectile, muzzle, impact, ahead, emits, sound)
DESCRIBE(EffectShowcaseManager, FIELDS(effects, spawnPoints, shotEmitters),
         CALLS(Play, Stop, Next, Previous), MUST_HAVE(effects, spawnPoints))

void EffectShowcaseManager::Choose(int effect) {
  // Out of range changes nothing: Next on the last effect doesn't wrap round, nor does it restart
  // what runs.
  if (effect < 0 || effect >= std::ssize(effects)) return;
  current_ = effect;
  if (IsPlaying()) Play();  // with the button held
}
void EffectShowcaseManager::Next() { Choose(current_ + 1); }
void EffectShowcaseManager::Previous() { Choose(current_ - 1); }

void EffectShowcaseManager::Play() {
  Stop();
  if (current_ >= std::ssize(effects) || spawnPoints.empty()) return;
  played_ = current_;
  // 0 rounds repeat until the timer is dropped. The first shot doesn't wait for it but comes from
  // the call below.
  if (effects[played_].interval > 0)
    timerId_ = EffectCommon::Begin(effects[played_].interval, 0,
                                   Bind<&EffectShowcaseManager::FireEffect>(this));
  FireEffect();
}

void EffectShowcaseManager::Stop() {
  // played_ and not current_ names what ends, as Choose has already moved current_ when it
  // restarts. A second Stop finds -1 and plays nothing.
  const int ended = std::exchange(played_, -1);
  EffectCommon::Drop(timerId_);
  const auto bank = EffectSoundBank::Instance();
  if (ended >= 0 && effects[ended].interval <= 0 && bank)
    bank->PlaySustainEnd(effects[ended].sound, transform->Position());
}

void EffectShowcaseManager::FireEffect() {
  const ShowcaseEffect& effect = effects[played_];
  const auto pool = EffectPool::Find();
  if (!pool) return;
  if (effect.interval > 0) return FireShot(effect);
  for (Transform& point : Alive(spawnPoints))
    pool->Spawn(effect.projectile, point.Position(), point.Rotation(), &point);
  if (const auto bank = EffectSoundBank::Instance())
    bank->PlaySustainStart(effect.sound, transform->Position(), transform);
}

void EffectShowcaseManager::FireShot(const ShowcaseEffect& effect) {
  const auto pool = EffectPool::Find();
  const auto point = spawnPoints[spawnIndex_];
  if (!point) return;
  // Each component lies between -1 and 1, so a shot strays by one degree at most about each axis.
  const Quaternion stray = Quaternion::Euler(Looks::Chance().onUnitSphere());
  pool->Spawn(effect.muzzle, point->Position(), point->Rotation(), point);
  // Without a projectile the turn isn't passed on, so the next shot tries the same spawn point.
  if (!pool->Spawn(effect.projectile, point->Position() + point->Forward() * effect.ahead,
                   stray * point->Rotation()))
    return;
  if (effect.emits && spawnIndex_ < std::ssize(shotEmitters) && shotEmitters[spawnIndex_])
    shotEmitters[spawnIndex_]->Emit(1);
  if (const auto bank = EffectSoundBank::Instance())
    bank->PlayShot(effect.sound, point->Position());
  // Three points give 0, 1, 2, 0. Play leaves the index alone, so a new burst goes on from the
  // next point.
  spawnIndex_ = (spawnIndex_ + 1) % static_cast<int>(spawnPoints.size());
}

void EffectShowcaseManager::SpawnImpact(int effect, Vector3 point) {
  // A beam's default index of -1 ends here. An effect without an impact prefab stays silent too.
  if (effect < 0 || effect >= std::ssize(effects) || !effects[effect].impact) return;
  if (const auto pool = EffectPool::Find()) pool->Spawn(effects[effect].impact, point);
  if (const auto bank = EffectSoundBank::Instance()) bank->PlayImpact(effects[effect].sound, point);
}

void EffectShowcaseManager::Update() {
  if (const int step = ChosenStep()) Choose(current_ + step);
}

void EffectShowcaseManager::OnGUI() {
  // effects[current_] below needs an entry to show.
  if (effects.empty()) return;
  const GUIHeight sheet(kSheet);
  // Above the way out, which reaches below it in a narrow window.
  const float left = sheet.Width() / 2 - 150, top = kSheet - 168;
  GUI::Box({left, top, 300, 116});
  GUI::Label({left, top + 8, 300, 30}, Say(effects[current_].name),
             {.fontSize = 25, .bold = true, .alignment = TextAnchor::UpperCenter});
  GUI::Label({left, top + 44, 300, 16},
             Text(current_ + 1, '/', effects.size(), "   ",
                  SayFor("hold the left mouse button, or F", "hold {0}")),
             {.fontSize = 11, .alignment = TextAnchor::UpperCenter});
  if (GUI::Button({left + 20, top + 72, 90, 30}, Say("Previous"))) Previous();
  if (GUI::Button({left + 190, top + 72, 90, 30}, Say("Next"))) Next();
}

}  // namespace halvorn
