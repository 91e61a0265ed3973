#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class ContentDefinition;
class SaveManager;
class StatModifierDefinition;
class WeaponItem;

/// All weapons and gadgets that the game can offer, and what is offered next.
class ItemPoolManager : public SingletonBehaviour<ItemPoolManager> {
 public:
  std::vector<Ref<ContentDefinition>> pool;

  void RebuildPools();
  Ref<ContentDefinition> Find(std::string_view id) const;  ///< none when there is no such item

  /// Whether the player still has to unlock it.
  static bool IsLocked(Ref<ContentDefinition> item);
  /// Whether he may buy it for a run: it is his, or he has done what it takes.
  static bool IsForSale(Ref<ContentDefinition> item);
  /// What is his already costs less: he only takes it along, for one run.
  static int PriceOf(Ref<ContentDefinition> item);
  /// Whether he may know its name: it is for sale, or he has it, as kits bring what isn't.
  static bool IsKnown(Ref<ContentDefinition> item);
  /// Before he has chosen who to be: most go as they went last time, who brings this along.
  static bool WillBring(const ContentDefinition& item);

  /// The cheapest thing that is for sale and not his yet; none when all of them are.
  Ref<ContentDefinition> FindCheapestOffer() const;
  /// A thing of his that he can pay to take along, another one on each floor; none when all is with
  /// him.
  Ref<ContentDefinition> FindCompanion() const;

  // One draw each. Strict ones leave out what the run holds already and what stands in the level,
  // as long as anything else is left.
  Ref<StatModifierDefinition> PickItem(bool statFlag, bool strict) const;
  Ref<WeaponItem> PickSecondaryItem(bool strict) const;

  /// Makes those his own whose condition is met now, and gives them.
  std::vector<Ref<ContentDefinition>> TakeGifts() const;

  /// Says in the log why an item should not have been offered.
  static bool VerifyOwned(Ref<ContentDefinition> item);

  /// Writes what the player carries into the record of his run.
  static void BuildOwnedRecords();

 protected:
  void Awake() override;
  void Start() override;

 private:
  template <class T, class Fits>
  Ref<T> Pick(bool strict, Fits fits) const;
  void RestoreRun(SaveManager& saves);

  TYPE(ItemPoolManager, SingletonBehaviour<ItemPoolManager>)
};

}  // namespace halvorn
