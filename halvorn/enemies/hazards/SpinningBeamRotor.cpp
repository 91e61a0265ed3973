/*
 * Spins a rotor with beams on it while the player can be found, and silences it for a while after
 * it has raised an alarm. Update first raises an alarm that is due, then eases the spin, and only
 * then decides on the state, so the rotor slows down smoothly even while it is stunned. RandomSpin
 * picks a new spin, ChangeSpin makes it the goal, and UpdateSpin approaches it frame by frame.
 * SetBeams and SetRunning act on a change alone and may be called from any state.
 */
#include "halvorn/enemies/hazards/SpinningBeamRotor.h"

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"

namespace halvorn {

DESCRIBE(SpinningBeamRotor,
         FIELDS(rotor, triggerRadius, beamDelay, spinSpeed, turnInterval, spinChangeTime, levelSpin,
                pulseAmount, pulsePeriod, alertDelay, alertCooldown, startSound, stopSound),
         CALLS(RequestAlert), MUST_HAVE(rotor, spinSpeed))

void SpinningBeamRotor::Awake() {
  HummingPart::Awake();
  bodies_ = GetComponentsInChildren<DamageableBody>();
  beams_ = GetComponentsInChildren<BeamEmitter>();
  animators_ = GetComponentsInChildren<Animator>();
}

/// Level, or about any axis across its own.
Vector3 SpinningBeamRotor::RandomSpin() const {
  const float pace = ActorTuning::Pace();
  if (levelSpin) {  // never slower: whoever hops over slow beams comes down in them
    const float speed = spinSpeed * Mathf::Max(pace, 1.f);
    return {0, Random::value() < 0.5f ? -speed : speed, 0};
  }
  // The angle picks an axis in the plane of x and y; the vector's length is the speed, whatever
  // the angle.
  const float angle = Random::Range(-2 * Mathf::kPi, 2 * Mathf::kPi);
  return Vector3(std::cos(angle), std::sin(angle), 0) * spinSpeed * pace;
}

void SpinningBeamRotor::ChangeSpin(Vector3 to) {
  spinTo_ = to;
  // The rate follows from the distance, so each change takes the same time: from -40 to 40 degrees
  // a second within 1 second is a rate of 80.
  spinRate_ = (to - spin_).Magnitude() / std::max(spinChangeTime, 0.01f);
}

/// Nobody is to be found; or a Tether keeps its lights from giving him away.
bool SpinningBeamRotor::Rests() const {
  const auto alerts = LevelAlertManager::Instance();
  const auto isTripwire = [](const auto& beam) { return beam && beam->IsLinked(); };
  return IsPlayerHidden() ||
         (alerts && alerts->hasKindThreeItems && std::ranges::any_of(beams_, isTripwire));
}

void SpinningBeamRotor::Update() {
  if (!rotor || Time::timeScale == 0) return;
  // Zero stands for no alarm pending.
  if (alertAt_ != 0 && Time::time > alertAt_) AlertNow();
  UpdateSpin();
  if (state_ == State::Stunned) return;

  const auto player = PlayerCharacter::Instance();
  const bool rests = Rests();
  const bool isNear = !rests && Vector3::Distance(player->transform->Position(),
                                                  transform->Position()) < triggerRadius;
  if (Time::time < quietUntil_) {
    // The switching off is done once, on the first frame of the quiet time.
    if (std::exchange(state_, State::Quiet) == State::Quiet) return;
    SetBeams(false);
    SetRunning(false);
    for (DamageableBody& body : Alive(bodies_)) body.invulnerable = true;
  } else if (state_ == State::Quiet) {
    // It passes through Asleep, so it starts again on a later frame, and only if he is near.
    state_ = State::Asleep;
    for (DamageableBody& body : Alive(bodies_)) body.invulnerable = false;
  } else if (state_ == State::Asleep && isNear) {
    state_ = State::Running;
    timer_ = 0;
    ChangeSpin(RandomSpin());
    SetRunning(true);
  } else if (state_ == State::Running) {
    if (!rests) return UpdateBeams();  // however far he is: it is seen from there
    state_ = State::Asleep;
    SetBeams(false);
    SetRunning(false);
    ChangeSpin({});
  }
}

/// It falls asleep with its room.
void SpinningBeamRotor::FallStill() {
  SetBeams(false);
  SetRunning(false);
  // Quiet and Stunned are kept, since their own ends still have to undo what they have set.
  if (state_ == State::Running) state_ = State::Asleep;
}

void SpinningBeamRotor::UpdateSpin() {
  spin_ = Vector3::MoveTowards(spin_, spinTo_, spinRate_ * Time::deltaTime);
  rotor->transform->Rotate(spin_ * Time::deltaTime);
}

void SpinningBeamRotor::UpdateBeams() {
  // One timer serves both the beams' delay and the turns, so turnInterval mustn't be shorter than
  // beamDelay, or it would start over before the beams come on. Once they are on, its restart
  // doesn't touch them.
  timer_ += Time::deltaTime;
  if (!beamsOn_ && timer_ > beamDelay) SetBeams(true);
  if (timer_ > turnInterval) {
    timer_ = 0;
    ChangeSpin(RandomSpin());
  }
  if (pulseAmount <= 0 || pulsePeriod <= 0) return;
  pulseTimer_ += Time::deltaTime;
  // Runs from 0 to 1 and back in each period: with an amount of 10 degrees and a period of 1
  // second, the spread is 5 after a quarter of a second and 10 after half.
  const float wave = 0.5f - 0.5f * std::cos(2 * Mathf::kPi * pulseTimer_ / pulsePeriod);
  for (BeamEmitter& beam : Alive(beams_)) beam.spreadAngle = wave * pulseAmount;
}

void SpinningBeamRotor::SetStunned(bool stunned) {
  state_ = stunned ? State::Stunned : State::Asleep;
  if (!stunned) return;
  ChangeSpin({});
  SetBeams(false);
  SetRunning(false);
  // The stun may have met it while it was quiet and protected. If the quiet time isn't over when
  // the stun ends, the next Update protects it again.
  for (DamageableBody& body : Alive(bodies_)) body.invulnerable = false;
}

void SpinningBeamRotor::SetBeams(bool on) {
  if (std::exchange(beamsOn_, on) == on) return;
  for (BeamEmitter& beam : Alive(beams_)) on ? beam.SwitchOn() : beam.SwitchOff();
}

void SpinningBeamRotor::SetRunning(bool running) {
  if (std::exchange(running_, running) == running) return;
  for (Animator& animator : Alive(animators_)) animator.SetBool("Running", running);
  SoundEventManager::PostEvent(running ? startSound : stopSound, gameObject);
}

void SpinningBeamRotor::RequestAlert() {
  // Further requests don't put off an alarm that is already pending.
  if (alertAt_ == 0) alertAt_ = Time::time + alertDelay;
}

void SpinningBeamRotor::AlertNow() {
  alertAt_ = 0;
  const auto alerts = LevelAlertManager::Instance();
  // Only an alarm that was really raised earns it the quiet time; otherwise it goes on as before.
  if (alerts && alerts->TriggerAlert(transform->Position(), gameObject))
    quietUntil_ = Time::time + alertCooldown;
}

}  // namespace halvorn
