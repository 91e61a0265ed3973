#pragma once

#include <string>

#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/objectives/RunModifierDefinition.h"

namespace halvorn {

class DormancySwitch;
class WorldItem;
struct DamageInfo;

/// An objective of one level: what it is about there, how far it is and what it earns. The
/// RunModifierDispatcher tells it what happens.
struct RunModifier {
  Ref<RunModifierDefinition> definition;
  std::string title, description;
  float reward = 0;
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

  /// Makes its draws from the game's random sequence.
  RunModifier(const ContentRoller& choice, Ref<RunModifierDefinition> definition);

  bool IsPending() const { return !failed && !completed; }
  bool IsAchieved() const { return completed && !failed; }
  int EarnedReward() const { return IsAchieved() ? static_cast<int>(reward) : 0; }
  /// "2 / 5", for players; empty when there is nothing to count or it is decided.
  std::string ProgressText() const;

  void Complete();
  void Fail();

  // What happens in the level. Keys and damage count on when it is decided.
  void OnZoneEntered();
  void OnHit(const DormancySwitch& target, Ref<ContentDefinition> source);
  void OnActorRemoved(const DormancySwitch& target);
  void OnWorldObjectReported(const WorldItem& item);
  void AddDamageTaken(const DamageInfo& damage);
  void AddDamageAbsorbed(float amount);
  void OnAlert();
  void OnKeyUsed();
  void OnCounter(int type);
  void OnTimePassed();
  void EvaluateAtLevelEnd();

 private:
  template <class Kind>
  const Kind* As() const;
  void Settle(bool achieved) { achieved ? Complete() : Fail(); }
  void CountKey(int& counter);

  void Pick(const ContentRoller& choice);
  void PickEntry(const ContentEntryDefinition& about, const ContentRoller& choice);
  void PickActorType(const ActorTypeDefinition& about, const ContentRoller& choice);
  void PickItem(const std::vector<Ref<ContentDefinition>>& items);
  void RoundReward(const ContentRoller& choice);
};

}  // namespace halvorn
