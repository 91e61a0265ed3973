#pragma once

#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "halvorn/hud/prompts/PromptTextAccessor.h"

namespace engine {
class Animator;
class Image;
}  // namespace engine

namespace halvorn {

class AimProbe;
class DamageableBody;

/// A terminal that guards something. Whoever holds the button before it can't walk, and enters the
/// signs that the HUD shows; after the last stage what it guards is free. It guards a body again
/// once he is far away; a way to things stays open.
class ScriptedSequenceController : public PromptTextAccessor {
 public:
  float probeValue = 100;                  ///< metres from which on he needn't look at it
  std::vector<int> stageLengths{3, 4, 5};  ///< signs of each stage
  std::string successSoundEvent;
  std::string stageTrigger = "Stage";  ///< of its animator, as the next two
  std::string failTrigger = "Reset";   ///< not in the first stage
  std::string resetTrigger = "Reset";
  Ref<GameObject> slideObject;                ///< moves back when it is solved; may be none
  float slideFrom = -6.5f, slideTo = -30;     ///< metres, its z
  std::vector<Ref<Component>> hideOnSuccess;  ///< their objects go then
  std::vector<Ref<AimProbe>> guardedProbes;   ///< no use before: one could reach between the bars

  // For its AimProbe.
  void ShowPrompt();
  void Press();
  void Arrive();  ///< in each frame in which he is there
  void Leave();

  /// The player is free, and has to begin the stage again.
  void Disengage();
  bool IsSolved() const { return stage_ >= static_cast<int>(sequences_.size()); }
  int NextSign() const { return IsSolved() ? -1 : sequences_[stage_][symbolIndex_]; }
  /// Real time of the last frame in which anybody worked at any terminal; the HUD leaves those
  /// buttons alone meanwhile.
  static double LastEngageTime() { return *lastEngageTime_; }

 protected:
  void Awake() override;
  void Update() override;
  void OnDisable() override;

 private:
  using Row = std::vector<Ref<Image>>;

  bool IsWithinReach();
  void Work();
  void ReadSigns();
  void Enter(int sign);
  void CompleteStage();
  void Solve();
  void Fail();
  void Reset();
  void SetGuarded(bool guarded);
  void FadeRow(bool success);
  static void Release(Row& row);
  void UpdateLeavingRow();
  void SetTrigger(const std::string& name);
  void ShowGuarded(bool guarded);
  Routine Slide(float from, float to);
  Routine FinishAnimation();

  std::vector<std::vector<int>> sequences_;  ///< 0 to 3
  Row row_, fadingRow_;
  Row leavingRow_;       ///< he let the button go; it comes back when he holds it again
  float leaveTime_ = 0;  ///< real time
  Ref<AimProbe> probe_;
  Ref<Animator> animator_;
  Ref<DamageableBody> body_;
  RoutineHandle finish_;
  float nextInputTime_ = 0, fadeEndTime_ = 0;  ///< real time; 0 for none
  int stage_ = 0, symbolIndex_ = 0;
  bool engaged_ = false, inRange_ = false;
  bool hasLetGo_ = false;  ///< of who needn't hold the button, and has pressed it once more
  bool fadeAfterSuccess_ = false;

  static inline Static<double> lastEngageTime_{-1.0};

  TYPE(ScriptedSequenceController, PromptTextAccessor)
};

}  // namespace halvorn
