#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Language.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"
#include "halvorn/run/FindKind.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

class CaptionSequence;
class ContentDefinition;
class DormancySwitch;
class WorldItem;
enum class WorldItemKind;
struct ContentRoller;
struct RunModifier;

/// An objective that levels may set; `assets/objectives`. Its kinds follow, and each has its rules
/// in its own section of `RunModifierDefinition.cpp`. Texts may have a place for what the level has
/// to offer.
///
/// How far one has come with it in a level is in a RunModifier, which hands on what happens there.
class RunModifierDefinition : public Asset, public IWeighted {
 public:
  std::string titleText, descriptionText;
  float rewardMultiplier = 1;       ///< of what the floor pays for an objective
  float weight = 1;                 ///< how likely it is beside the others
  int minimumLevel = 0;             ///< the first depth at which it is set
  bool repeatable = false;          ///< a level may have it twice
  bool completeAtLevelEnd = false;  ///< it is met unless something has failed it
  std::vector<Ref<RunModifierDefinition>> excludedDefinitions;  ///< never beside these
  std::vector<Ref<CaptionSequence>> captions;  ///< what may be said when it was met

  float Weight() const override { return weight; }
  virtual float Multiplier() const { return rewardMultiplier; }
  virtual std::string Title() const { return TitleFor(); }
  virtual std::string Description() const { return DescriptionFor(); }
  virtual bool IsAvailableFor(const ContentRoller& /*choice*/) const { return true; }
  /// Nothing that he does completes it, so it needs `completeAtLevelEnd`.
  virtual bool OnlyForbids() const { return false; }

  /// Says what it is about in this level, or rejects that. May draw from the game's sequence.
  virtual void Pick(RunModifier& /*goal*/, const ContentRoller& /*choice*/) const {}
  /// Gives it its title and description, in the player's language.
  virtual void Write(RunModifier& goal, const ContentRoller& choice) const;
  virtual float RewardFactor() const { return Multiplier(); }  ///< of what the floor pays
  /// "2 / 5", while it is open.
  virtual std::string Progress(const RunModifier& /*goal*/) const { return {}; }

  // What happens in the level, while it is open; keys and damage also later.
  virtual void OnZoneEntered(RunModifier& /*goal*/) const {}  ///< the player has left the base
  virtual void OnTimePassed(RunModifier& /*goal*/) const {}
  virtual void OnRemoved(RunModifier& /*goal*/, const DormancySwitch& /*machine*/) const {}
  virtual void OnRemovedBy(RunModifier& /*goal*/, const DormancySwitch& /*machine*/,
                           Ref<ContentDefinition> /*weapon*/) const {}
  virtual void OnItem(RunModifier& /*goal*/, const WorldItem& /*broken*/) const {}
  virtual void OnDamageTaken(RunModifier& /*goal*/, float /*amount*/) const {}
  virtual void OnDamageAbsorbed(RunModifier& /*goal*/, float /*amount*/) const {}
  virtual void OnAlert(RunModifier& /*goal*/) const {}
  virtual void OnKeyUsed(RunModifier& /*goal*/) const {}
  virtual void OnCounter(RunModifier& /*goal*/, int /*type*/) const {}
  /// The level is won: whether this one is met, if nothing has decided it.
  virtual bool Judge(const RunModifier& /*goal*/) const { return completeAtLevelEnd; }

  /// The same with something in its places.
  template <class... Parts>
  std::string TitleFor(const Parts&... parts) const {
    return ToUpper(Fill(titleText, parts...));
  }
  template <class... Parts>
  std::string DescriptionFor(const Parts&... parts) const {
    return Fill(descriptionText, parts...);
  }

 private:
  template <class... Parts>
  static std::string Fill(const std::string& text, const Parts&... parts) {
    return text.empty() ? "" : Format(Translate(text), parts...);
  }
  static std::string Translate(const std::string& text);

  TYPE(RunModifierDefinition, Asset)
};

/// To be done in the time that the level gives.
class TimeLimitDefinition : public RunModifierDefinition {
 public:
  void Write(RunModifier& goal, const ContentRoller& choice) const override;
  float RewardFactor() const override { return 1; }  ///< its multiplier only says where it stands
  std::string Progress(const RunModifier& goal) const override;
  void OnTimePassed(RunModifier& goal) const override;
  bool Judge(const RunModifier& goal) const override;

  TYPE(TimeLimitDefinition, RunModifierDefinition)
};

/// Something is done, or left alone.
class CounterEventDefinition : public RunModifierDefinition {
 public:
  enum Outcome { Fails, Completes };
  FindKind::Kind counterType = FindKind::Key;  ///< what is found or used
  Outcome outcome = Fails;

  bool OnlyForbids() const override { return outcome == Fails; }
  void OnCounter(RunModifier& goal, int type) const override;

  TYPE(CounterEventDefinition, RunModifierDefinition)
};

/// One of the things that the level offers is taken.
class ContactTargetDefinition : public RunModifierDefinition {
 public:
  Ref<ContentDefinition> target;  ///< none for whatever there is

  bool IsAvailableFor(const ContentRoller& choice) const override;
  void Pick(RunModifier& goal, const ContentRoller& choice) const override;
  void OnCounter(RunModifier& goal, int type) const override;
  bool Judge(const RunModifier& goal) const override;

  TYPE(ContactTargetDefinition, RunModifierDefinition)
};

/// So much damage, taken or turned away.
class DamageTotalDefinition : public RunModifierDefinition {
 public:
  bool completeOnTotal = false;  ///< met when so much was turned away
  bool failOverTotal = false;    ///< failed when more was taken
  int threshold = 0;             ///< hit points; to be lost, more where machines hit harder
  /// Set only for who has one of these, or finds it there; none for everybody.
  std::vector<Ref<ContentDefinition>> helpers;

  bool IsAvailableFor(const ContentRoller& choice) const override;
  bool OnlyForbids() const override { return !completeOnTotal; }
  void Pick(RunModifier& goal, const ContentRoller& choice) const override;
  void Write(RunModifier& goal, const ContentRoller& choice) const override;
  std::string Progress(const RunModifier& goal) const override;
  void OnDamageTaken(RunModifier& goal, float amount) const override;
  void OnDamageAbsorbed(RunModifier& goal, float amount) const override;

  TYPE(DamageTotalDefinition, RunModifierDefinition)
};

struct NamedRewardFactor {
  std::string name;  ///< of a machine, in the base language
  float factor = 1;
};

/// It is about one kind of machines.
class ActorTypeDefinition : public RunModifierDefinition {
 public:
  enum Goal { Eliminate, Spare };
  Goal mode = Spare;
  bool counted = false;       ///< some of them are enough
  float countFraction = 0.5;  ///< of half of the level's machines
  /// Only what it has destroyed counts, one by one; may be none. Set for who carries it alone.
  Ref<ContentDefinition> weapon;
  std::vector<NamedRewardFactor> nameFactors;

  bool IsAvailableFor(const ContentRoller& choice) const override;
  bool OnlyForbids() const override { return mode == Spare && !weapon; }
  float FactorOf(std::string_view name) const;
  void Pick(RunModifier& goal, const ContentRoller& choice) const override;
  void Write(RunModifier& goal, const ContentRoller& choice) const override;
  std::string Progress(const RunModifier& goal) const override;
  void OnTimePassed(RunModifier& goal) const override;
  void OnRemoved(RunModifier& goal, const DormancySwitch& machine) const override;
  void OnRemovedBy(RunModifier& goal, const DormancySwitch& machine,
                   Ref<ContentDefinition> by) const override;
  bool Judge(const RunModifier& goal) const override;

 private:
  bool IsCounted() const { return counted || weapon; }
  bool IsHuntOver(const RunModifier& goal) const;
  bool AreTooFewLeft(const RunModifier& goal) const;

  TYPE(ActorTypeDefinition, RunModifierDefinition)
};

/// It is about the level as a whole.
class LevelEventDefinition : public RunModifierDefinition {
 public:
  enum Goal {
    LeaveNothing = 0,  ///< no world item is left
    NoAlert = 1,
    UseKeys = 3,  ///< at least `count` are taken and used; this and the next need a lock
    FewKeys = 4,  ///< at most `count` are used
  };
  Goal mode = LeaveNothing;
  int count = 0;

  std::string Title() const override;
  std::string Description() const override;
  bool IsAvailableFor(const ContentRoller& choice) const override;
  bool OnlyForbids() const override { return mode == NoAlert || mode == FewKeys; }
  bool IsAboutKeys() const { return mode == UseKeys || mode == FewKeys; }
  std::string Progress(const RunModifier& goal) const override;
  void OnItem(RunModifier& goal, const WorldItem& broken) const override;
  void OnAlert(RunModifier& goal) const override;
  void OnKeyUsed(RunModifier& goal) const override;
  void OnCounter(RunModifier& goal, int type) const override;
  bool Judge(const RunModifier& goal) const override;

 private:
  void CheckKeys(RunModifier& goal) const;

  TYPE(LevelEventDefinition, RunModifierDefinition)
};

struct TypedRewardFactor {
  WorldItemKind type{};
  float factor = 1;
};

/// It is about world items, mostly those of one kind.
class ContentEntryDefinition : public RunModifierDefinition {
 public:
  enum Goal { Clear = 0, Spare = 1, First = 3 };  ///< the last: one of them before all others
  Goal mode = Spare;
  bool counted = false;     ///< so many of all are left at the end
  float countFraction = 0;  ///< of those in the level
  bool comboMode = false;   ///< any two, one soon after the other
  float comboWindow = 0;    ///< seconds
  std::vector<TypedRewardFactor> typeFactors;

  bool IsAboutOneKind() const { return !counted && !comboMode; }
  bool OnlyForbids() const override { return mode == Spare && IsAboutOneKind(); }
  std::string Title() const override;
  std::string Description() const override;
  /// For one kind it has yet to be picked; then EntryMultiplier takes its place.
  float RewardFactor() const override { return IsAboutOneKind() ? 1 : Multiplier(); }
  float EntryMultiplier(WorldItemKind type) const;
  void Pick(RunModifier& goal, const ContentRoller& choice) const override;
  void Write(RunModifier& goal, const ContentRoller& choice) const override;
  std::string Progress(const RunModifier& goal) const override;
  void OnItem(RunModifier& goal, const WorldItem& broken) const override;
  void OnTimePassed(RunModifier& goal) const override;
  bool Judge(const RunModifier& goal) const override;

 private:
  bool IsCleared(const RunModifier& goal) const;
  bool AreEnoughLeft(const RunModifier& goal) const;

  TYPE(ContentEntryDefinition, RunModifierDefinition)
};

/// What the player holds when he enters the level he shall still hold when it is won.
class HeldItemGoalDefinition : public RunModifierDefinition {
 public:
  /// One that he has at that time; empty for those that somebody sets out with.
  std::vector<Ref<ContentDefinition>> items;

  bool IsAvailableFor(const ContentRoller& choice) const override;
  /// Those that stand in the first place of the run's loadout: one at most.
  std::vector<Ref<ContentDefinition>> Candidates() const;
  void Pick(RunModifier& goal, const ContentRoller& choice) const override;
  std::string Progress(const RunModifier& goal) const override;
  void OnZoneEntered(RunModifier& goal) const override;
  bool Judge(const RunModifier& goal) const override;

  TYPE(HeldItemGoalDefinition, RunModifierDefinition)
};

}  // namespace halvorn
