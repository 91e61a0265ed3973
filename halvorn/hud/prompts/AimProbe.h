#pragma once

#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/WiredEvent.h"
#include "halvorn/hud/prompts/PromptTextAccessor.h"

namespace halvorn {

/// Makes a thing usable for a player who comes near and looks at it: shows a prompt, and turns the
/// interact button into events. Of several the one answers that he looks at most closely.
class AimProbe : public PromptTextAccessor {
 public:
  WiredEvent onShown;   ///< in each frame in which it can be used
  WiredEvent onUse;     ///< the button goes down
  WiredEvent onHold;    ///< and stays down, in each frame
  WiredEvent onIdle;    ///< or not
  WiredEvent onHidden;  ///< it can't be used any more

  float range = 7.5f;              ///< metres to the player
  float nearRange = 0;             ///< metres from which on he needn't look at it
  bool requireOnScreen = true;     ///< it must be in view, with no wall before it
  bool activeWhileHalted = false;  ///< also while nobody may act, such as before a level begins
  Ref<Collider> boundsCollider;    ///< any corner of it in view will do
  std::vector<Ref<Transform>> screenPoints;  ///< or else any of these; without them its own place

  // Its prompt; none leaves that to its events.
  bool showPromptA = false;  ///< with a text
  bool showPromptB = false;  ///< plain
  bool preferPromptB = false;
  std::string promptTerm;
  bool promptEndsWithUse = false;  ///< until he comes back

  Delegate<bool()> condition;  ///< what else must hold; none for nothing
  bool onlyTells = false;      ///< gives way to whatever can be used

  static constexpr float interactCooldown = 0.1f;  ///< real seconds; one press uses one thing

  bool IsActive() const { return active_; }
  bool ConditionHolds() const { return !condition.IsAlive() || condition(); }
  /// As if the player had gone away.
  void ClearHighlight();

 protected:
  void Start() override;
  void Update() override;
  void OnDisable() override { ClearHighlight(); }  ///< it may fall asleep while it is looked at

 private:
  bool CanBeUsed();
  bool IsLookedAtMost();
  bool IsInView() const;
  void UpdatePrompt();
  void ReadButton();

  bool active_ = false;
  float seenTime_ = -1;       ///< real time at which it was in view last
  bool used_ = false;         ///< since he came
  bool interacting_ = false;  ///< the button went down here and wasn't let go yet
  struct {
    std::string term, language, text;
  } told_;  ///< its prompt, as it was translated last
  static inline Static<float> nextInteractTime_;

  TYPE(AimProbe, PromptTextAccessor)
};

}  // namespace halvorn
