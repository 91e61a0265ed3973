#pragma once

#include <string>

#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/objectives/RunModifierDefinition.h"

namespace halvorn {

class DormancySwitch;
class WorldItem;
struct DamageInfo;

/// An objective of one level: what it is about there, how far it is and what it earns. The
/// RunModifierDispatcher tells it what happens, and its definition knows what that means.
struct RunModifier {
  Ref<RunModifierDefinition> definition;
  std::string title, description;
  float reward = 0;
  int seed = 0;           ///< that its choice has drawn it from
  bool rejected = false;  ///< it doesn't fit the level after all

  // What it is about, if it is.
  ContentEntry pickedEntry;
  ActorTypeEntry pickedActorType;
  Ref<ContentDefinition> pickedItem;
  int targetCount = 0;

  // How far it is.
  int progress = 0, secondProgress = 0;
  float total = 0;           ///< hit points
  float lastEventTime = -1;  ///< game time; when something was broken last
  bool failed = false, completed = false;

  /// Makes its draws from the game's random sequence. What it has asked for before is `promised`.
  RunModifier(const ContentRoller& choice, Ref<RunModifierDefinition> definition,
              Ref<ContentDefinition> promised = {});

  bool IsPending() const { return !failed && !completed; }
  bool IsAchieved() const { return completed && !failed; }
  int EarnedReward() const { return IsAchieved() ? static_cast<int>(reward) : 0; }
  /// "2 / 5", for players; empty when there is nothing to count or it is decided.
  std::string ProgressText() const;

  /// Of the machine, find or item that it is about, as marks and maps show it; else none.
  Ref<Sprite> Sign() const;

  /// It is about this thing, whose name goes into its texts. None rejects it.
  void PickItem(Ref<ContentDefinition> item);
  void Complete();
  void Fail();
  void Settle(bool achieved) { achieved ? Complete() : Fail(); }

  // What happens in the level. Keys and damage count on when it is decided.
  void OnZoneEntered();
  /// A machine is destroyed: told without a source, and then once more with the weapon if it was
  /// one.
  void OnHit(const DormancySwitch& target, Ref<ContentDefinition> source);
  void OnWorldObjectReported(const WorldItem& item);
  void AddDamageTaken(const DamageInfo& damage);
  void AddDamageAbsorbed(float amount);
  void OnAlert();
  void OnKeyUsed();
  void OnCounter(int type);
  void OnTimePassed();
  void EvaluateAtLevelEnd();
};

}  // namespace halvorn
