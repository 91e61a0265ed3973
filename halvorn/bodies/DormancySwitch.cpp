/*
 * Puts an object to sleep and wakes it, in one of three depths: the flag alone, the whole object,
 * or its parts. For the last, Sleep notes the running scripts in putAway_, switches children off,
 * makes the body kinematic and then disables the scripts. Wake undoes this in the same order and
 * enables the scripts it finds noted. SwitchPart edits that list in between, so that a choice made
 * during sleep holds after waking.
 */
#include "halvorn/bodies/DormancySwitch.h"

#include <algorithm>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

ENUM(BodyKind, None, Prop, Machine, Switch, GreatMachine, AtStart, Sealed)
DESCRIBE(DormancySwitch,
         FIELDS(nameKey, nameIsLiteral, nameKeyOverride, descriptionFallback, kind, icon,
                dormancyDisabled, sleepFlagOnly, deactivateWholeObject, stayPutWhileAsleep,
                roomBehaviours, keepBehaviours, extraBehaviours, keepChildren, body),
         CALLS(Sleep, Wake))

namespace {

template <class T>
bool Holds(const std::vector<Ref<T>>& list, const T* element) {
  return std::ranges::any_of(list, [&](const Ref<T>& it) { return it.Get() == element; });
}

/// The game's own components on an object. Colliders, renderers and the like are the engine's: they
/// stay as they are.
std::vector<Ref<Behaviour>> ScriptsOn(const GameObject& object) {
  std::vector<Ref<Behaviour>> scripts = object.GetComponents<Behaviour>();
  std::erase_if(scripts, [](const Ref<Behaviour> script) {
    // In the Itanium ABI, which GCC and Clang use on most platforms, a mangled nested name begins
    // with N, and 6 is the length of "engine".
    return std::string_view(script->Type().type->name()).starts_with("N6engine");  // engine::
  });
  return scripts;
}

/// Looks around even in its sleep, so that the body can wake by itself.
bool StaysAlert(const Behaviour* script) {
  // Asked before the cheat, so map icons stay on even while bodies are frozen.
  if (dynamic_cast<const MapIconView*>(script)) return true;
  if (CheatCommands::bodiesFrozen) return false;
  return dynamic_cast<const TargetTracker*>(script) || dynamic_cast<const StunnableBody*>(script);
}

}  // namespace

void DormancySwitch::Sleep() {
  if (dormancyDisabled || isAsleep) return;
  isAsleep = true;
  if (sleepFlagOnly) return;
  if (deactivateWholeObject) {
    gameObject->SetActive(false);
    return;
  }

  const std::vector<Ref<Behaviour>> scripts = ScriptsOn(*gameObject);
  putAway_.clear();  // before any of them switches another one off
  for (Behaviour& script : Alive(scripts))
    if (script.enabled() && PutsAway(script)) putAway_.push_back(&script);
  // Loops over a copy, so a child that leaves its parent while being switched off can't upset the
  // loop.
  for (Transform* child : std::vector(transform->Children())) {
    if (Holds(keepChildren, child->gameObject)) continue;
    child->gameObject->SetActive(false);
    if (!Holds(sleptChildren_, child->gameObject)) sleptChildren_.push_back(child->gameObject);
  }
  if (body) {
    savedKinematic_ = body->IsKinematic();
    body->SetKinematic(true);
  }
  for (Behaviour& script : Alive(scripts)) {
    // Told while still enabled, if it was; scripts that sleep leaves alone hear it, too.
    if (auto* listener = dynamic_cast<IDormancyListener*>(&script)) listener->OnSleep();
    if (PutsAway(script)) script.SetEnabled(false);
  }
  for (Behaviour& script : Alive(extraBehaviours)) script.SetEnabled(false);
}

void DormancySwitch::Wake() {
  if (dormancyDisabled || !isAsleep) return;
  isAsleep = false;
  if (sleepFlagOnly) return;
  if (deactivateWholeObject) {
    gameObject->SetActive(true);
    return;
  }

  for (GameObject& child : Alive(sleptChildren_))
    if (child.transform->Parent() == transform) child.SetActive(true);  // else it was only lent
  if (body) body->SetKinematic(savedKinematic_);
  const std::vector<Ref<Behaviour>> scripts = ScriptsOn(*gameObject);
  for (Behaviour& script : Alive(scripts)) {
    if (auto* listener = dynamic_cast<IDormancyListener*>(&script)) listener->OnWake();
    // The list decides here, not PutsAway, whose answer may have changed with the cheat since.
    // std::erase returns how many it removed, so this both asks and clears the entry.
    if (std::erase(putAway_, Ref(&script)))
      script.SetEnabled(true);
    else if (auto* part = dynamic_cast<StunPart*>(&script); part && !script.enabled())
      part->FallStill();
  }
  for (Behaviour& script : Alive(extraBehaviours)) script.SetEnabled(true);
}

void DormancySwitch::SwitchPart(Behaviour& script, bool on) {
  // Removed first, so that switching on twice leaves one entry, and switching off during sleep
  // keeps Wake from enabling it.
  std::erase(putAway_, Ref(&script));
  const bool waits = on && isAsleep && PutsAway(script);
  waits ? putAway_.push_back(&script) : script.SetEnabled(on);
}

bool DormancySwitch::PutsAway(const Behaviour& script) const {
  // In these two modes Sleep disables no single script, so SwitchPart has nothing to wait for and
  // acts at once.
  if (sleepFlagOnly || deactivateWholeObject) return false;
  return script.gameObject == gameObject && !Holds(keepBehaviours, &script) && !StaysAlert(&script);
}

bool DormancySwitch::HasPutAway(const Behaviour& script) const { return Holds(putAway_, &script); }

bool DormancySwitch::IsListedId() const {
  return kind == BodyKind::Prop || kind == BodyKind::Machine;
}

std::string DormancySwitch::GetLocalizedName() const {
  return nameKey.empty() || nameIsLiteral ? nameKey
                                          : Localizer::Translate(nameKey, Localizer::kThings);
}

std::string DormancySwitch::GetLocalizedDescription() const {
  return Localizer::DescribeThing(nameKey, descriptionFallback);
}

}  // namespace halvorn
