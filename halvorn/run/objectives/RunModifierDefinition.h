#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Language.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

class CaptionSequence;
class ContentDefinition;
enum class WorldItemKind;
struct ContentRoller;

/// An objective that levels may set; `assets/objectives`. Its kinds follow, and what each takes to
/// be met stands in `RunModifier.cpp`. Texts may have a place for what the level has to offer.
class RunModifierDefinition : public Asset {
 public:
  std::string titleText, descriptionText;
  float rewardMultiplier = 1;       ///< of what the floor pays for an objective
  float weight = 1;                 ///< how likely it is beside the others
  int minimumLevel = 0;             ///< the first depth at which it is set
  bool repeatable = false;          ///< a level may have it twice
  bool completeAtLevelEnd = false;  ///< it is met unless something has failed it
  std::vector<Ref<RunModifierDefinition>> excludedDefinitions;  ///< never beside these
  std::vector<Ref<CaptionSequence>> captions;  ///< what may be said when it was met

  virtual float Weight() const { return weight; }
  virtual float Multiplier() const { return rewardMultiplier; }
  virtual std::string Title() const { return TitleFor(); }
  virtual std::string Description() const { return DescriptionFor(); }
  virtual bool IsAvailableFor(const ContentRoller& /*choice*/) const { return true; }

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
  TYPE(TimeLimitDefinition, RunModifierDefinition)
};

/// Something is done, or left alone.
class CounterEventDefinition : public RunModifierDefinition {
 public:
  enum Outcome { Fails, Completes };
  int counterType = 0;  ///< see RunInventory::IncrementCounter
  Outcome outcome = Fails;

  TYPE(CounterEventDefinition, RunModifierDefinition)
};

/// One of the things that the level offers is taken.
class ContactTargetDefinition : public RunModifierDefinition {
 public:
  Ref<ContentDefinition> target;  ///< none for whatever there is

  bool IsAvailableFor(const ContentRoller& choice) const override;

  TYPE(ContactTargetDefinition, RunModifierDefinition)
};

/// So much damage, taken or turned away.
class DamageTotalDefinition : public RunModifierDefinition {
 public:
  bool completeOnTotal = false;  ///< met when so much was turned away
  bool failOverTotal = false;    ///< failed when more was taken
  int threshold = 0;             ///< hit points

  std::string Title() const override;
  std::string Description() const override;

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
  bool counted = false;           ///< some of them are enough
  float countFraction = 0.5;      ///< of half of the level's machines
  Ref<ContentDefinition> weapon;  ///< only what it has destroyed counts; may be none
  std::vector<NamedRewardFactor> nameFactors;

  bool IsAvailableFor(const ContentRoller& choice) const override;
  float FactorOf(std::string_view name) const;

  TYPE(ActorTypeDefinition, RunModifierDefinition)
};

/// It is about the level as a whole.
class LevelEventDefinition : public RunModifierDefinition {
 public:
  enum Goal {
    LeaveNothing = 0,  ///< no world item is left
    NoAlert = 1,
    UseKeys = 3,  ///< at least `count` are taken and used
    FewKeys = 4,  ///< at most `count` are used
  };
  Goal mode = LeaveNothing;
  int count = 0;

  std::string Title() const override;
  std::string Description() const override;
  bool IsAvailableFor(const ContentRoller& choice) const override;
  bool IsAboutKeys() const { return mode == UseKeys || mode == FewKeys; }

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
  std::string Title() const override;
  std::string Description() const override;
  float EntryMultiplier(WorldItemKind type) const;

  TYPE(ContentEntryDefinition, RunModifierDefinition)
};

/// What the player holds when he enters the level he shall still hold when it is won.
class HeldItemGoalDefinition : public RunModifierDefinition {
 public:
  std::vector<Ref<ContentDefinition>> items;  ///< one that he has at that time

  bool IsAvailableFor(const ContentRoller& choice) const override;
  /// Those that stand in the first place of the run's loadout: one at most.
  std::vector<Ref<ContentDefinition>> Candidates() const;

  TYPE(HeldItemGoalDefinition, RunModifierDefinition)
};

}  // namespace halvorn
