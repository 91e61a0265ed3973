#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "engine/scene/TextAsset.h"
#include "engine/services/Localization.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/profiles/TextDataSet.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/texts/LocalizedText.h"
#include "halvorn/run/DeedSettings.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

TEST(Assets, AllOfThemCanBeRead) {
  engine::World world;
  engine::LogCapture log;
  EXPECT_GT(engine::Resources::LoadEverything(), 0);
  for (const auto& text : engine::Resources::LoadAll<engine::TextAsset>())
    if (text->text.starts_with(ParameterWords::kType)) TextDataSet().ReadFromAsset(*text);
  for (const auto& line : log.Lines()) ADD_FAILURE() << line.text;
}

/// They are names in a text, and a wrong one hides a weapon for good.
TEST(Assets, ItemsHaveAKindAPriceAndADeedThatExists) {
  engine::World world;
  const auto registry = ItemRegistry::Instance();
  std::vector<engine::Ref<ContentDefinition>> items(registry->weapons.begin(),
                                                    registry->weapons.end());
  items.insert(items.end(), registry->statItems.begin(), registry->statItems.end());
  EXPECT_GT(items.size(), 20u);
  for (const auto& item : items) {
    EXPECT_TRUE(GameSettings::Instance()->FindEntry(item->kind))
        << item->Path() << " is of the kind " << item->kind;
    EXPECT_GT(item->unlockPrice, 0) << item->Path() << " would be sold for nothing";
    const std::string& deed = item->requiredDiscovery;
    EXPECT_TRUE(deed.empty() || DeedSettings::Instance()->Find(deed))
        << item->Path() << " asks for " << deed;
  }
  for (const auto& kit : registry->characters)
    EXPECT_TRUE(kit->unlockKey.empty() || DeedSettings::Instance()->Find(kit->unlockKey))
        << kit->Path() << " asks for " << kit->unlockKey;
}

/// Or nobody could ever do them, and nobody is told of a great machine that has fallen.
TEST(Assets, DeedsAskForWhatIsCounted) {
  engine::World world;
  const auto roster =
      engine::Resources::Load<engine::GameObject>("levels/roster")->GetComponent<ItemRoster>();
  std::set<std::string> counted = {"Runs", "Floor", "Keys"};
  for (const auto* list : {&roster->actorListA, &roster->actorListB, &roster->actorListC})
    for (const auto& machine : *list) counted.insert(machine->actorBody->GetNameKey());
  const auto& captions = CaptionSettings::Instance()->unlockCaptions;
  for (const auto& thing : roster->AllItems()) {
    counted.insert(thing->nameKey);
    EXPECT_EQ(std::ranges::count(captions, thing->nameKey, &UnlockCaption::unlockKey),
              thing->IsGreatMachine())
        << thing->nameKey;
  }
  for (const Deed& deed : DeedSettings::Instance()->deeds)
    for (const DeedWay& way : deed.ways)
      EXPECT_TRUE(counted.contains(way.what)) << deed.name << " asks for " << way.what;
}

/// A weapon that lacks one of these does nothing, and says nothing.
TEST(Assets, WeaponsAreSeenAndTheirShotsFly) {
  engine::World world;
  for (const auto& weapon : ItemRegistry::Instance()->weapons) {
    const auto& shot = weapon->projectilePrefab;
    const bool flies = weapon->projectileSpeed > 0 || weapon->projectileSpeedMax > 0;
    EXPECT_TRUE(flies || weapon->beam || !shot || !shot->GetComponent<Projectile>())
        << weapon->Path() << " has no projectileSpeed";
    const auto& model = weapon->viewModelPrefab;
    EXPECT_TRUE(model && model->GetComponentInChildren<ItemViewModel>(true))
        << weapon->Path() << " isn't seen in his hand: its viewModelPrefab needs an ItemViewModel";
  }
}

/// One that lacks any of these stands there, and says nothing.
TEST(Assets, GunnersHaveEyesAMuzzleAndAWeapon) {
  engine::World world;
  int count = 0;
  for (const auto& machine : engine::Resources::LoadAll<engine::GameObject>("enemies")) {
    const auto gunner = machine->GetComponent<EnemyGunner>();
    if (!gunner) continue;
    const auto weapon = machine->GetComponent<WeaponController>();
    EXPECT_TRUE(gunner->muzzle) << machine->Name() << " has no muzzle";
    EXPECT_TRUE(machine->GetComponent<TargetTracker>()) << machine->Name() << " has no eyes";
    EXPECT_TRUE(gunner->range == 0 || (weapon && weapon->heldItem))
        << machine->Name() << " has no WeaponController with a heldItem";
    ++count;
  }
  EXPECT_GE(count, 4);
}

/// What shows how many are left, and leads to the last, knows them by their eyes.
TEST(Assets, MachinesHaveEyesIfTheyHaveToBeBeaten) {
  engine::World world;
  int count = 0;
  for (const char* folder : {"enemies", "great"})
    for (const auto& machine : engine::Resources::LoadAll<engine::GameObject>(folder)) {
      const auto body = machine->GetComponentInChildren<StunnableBody>(true);
      if (!body || body->nameKey.empty() ||
          !machine->GetComponentInChildren<LiveActorRegistry>(true))
        continue;
      const auto eyes = machine->GetComponentInChildren<TargetTracker>(true);
      EXPECT_EQ(eyes && eyes->trackerKind <= 1, LiveActorRegistry::HasToBeBeaten(*body))
          << machine->Name();
      ++count;
    }
  EXPECT_GT(count, 20);
}

/// Machines that a wish is about have to be found, and what is new to him is told of.
TEST(Assets, WhatLevelsHoldIsOnTheMapAndToldOf) {
  engine::World world;
  const auto roster =
      engine::Resources::Load<engine::GameObject>("levels/roster")->GetComponent<ItemRoster>();
  for (const auto& thing : roster->AllItems()) {
    EXPECT_TRUE(thing->GetComponent<MapIconView>()) << thing->Name();
    EXPECT_FALSE(thing->firstEncounterSet.empty()) << thing->Name();
  }
  for (const auto* list : {&roster->actorListA, &roster->actorListB, &roster->actorListC})
    for (const auto& machine : *list) {
      const auto sign = machine->GetComponentInChildren<MapIconView>(true);
      EXPECT_TRUE(sign && sign->iconTexture) << machine->Name();
    }
}

/// The records list no others, and nobody can wish for them.
TEST(Assets, MachinesOfTheFloorsAreInTheRoster) {
  engine::World world;
  const auto roster =
      engine::Resources::Load<engine::GameObject>("levels/roster")->GetComponent<ItemRoster>();
  std::set<std::string> known;
  for (const auto* list : {&roster->actorListA, &roster->actorListB, &roster->actorListC})
    for (const auto& machine : *list) known.insert(machine->actorBody->GetNameKey());
  for (const auto& floor : engine::Resources::LoadAll<FloorDefinition>("levels"))
    for (const auto* list : {&floor->actorListB, &floor->actorListC})
      for (const auto& machine : *list)
        EXPECT_TRUE(known.contains(machine->actorBody->GetNameKey()))
            << machine->Name() << " is on " << floor->Name() << ", but not in levels/roster";
}

/// Or it trembles whenever frames and steps don't coincide.
TEST(Assets, WhatForcesMoveIsSeenBetweenItsSteps) {
  engine::World world;
  engine::Resources::LoadEverything();
  int count = 0;
  for (const auto& object : engine::Resources::Loaded()) {
    const auto* top = dynamic_cast<const engine::Transform*>(object.Get());
    if (!top || top->Parent()) continue;
    for (const auto& body : top->GetComponentsInChildren<engine::Rigidbody>(true)) {
      if (body->IsKinematic() || !body->GetComponentInChildren<engine::Renderer>(true)) continue;
      EXPECT_TRUE(body->GetComponentInParent<engine::SmoothMotion>(true))
          << top->Name() << ", " << body->Name();
      ++count;
    }
  }
  EXPECT_GT(count, 20);
}

/// It spills them where its bodies are, and from within a floor they would sink through it.
TEST(Assets, ThingsThrowTheirCoinsFromAboveTheFloor) {
  engine::World world;
  int count = 0;
  for (const auto& thing : engine::Resources::LoadAll<engine::GameObject>("props")) {
    if (!thing->GetComponent<WorldItem>()) continue;
    const auto bodies = thing->GetComponentsInChildren<DamageableBody>(true);
    EXPECT_GT(SceneObjectUtility::AveragePosition(bodies).y, 1) << thing->Name();
    ++count;
  }
  EXPECT_GT(count, 10);
}

/// It looks for that below it, and one above it is another's.
TEST(Assets, WhatFlashesWhenItIsHitHasSomethingToFlash) {
  engine::World world;
  engine::Resources::LoadEverything();
  int count = 0;
  for (const auto& object : engine::Resources::Loaded()) {
    const auto* body = dynamic_cast<const DamageableBody*>(object.Get());
    if (!body || !body->flashOnHit) continue;
    EXPECT_TRUE(body->tintGroup || body->GetComponentInChildren<TintGroup>(true))
        << body->transform->Root()->Name() << ", " << body->Name();
    ++count;
  }
  EXPECT_GT(count, 20);
}

/// Tells whoever begins a language all that it lacks.
TEST(Assets, LanguagesHaveTheSameTexts) {
  engine::World world;
  const engine::LanguageSource& source = Localizer::Source();
  const std::vector<std::string>& languages = source.Languages();
  EXPECT_GT(languages.size(), 1u);
  for (std::size_t i = 1; i < languages.size(); ++i) {  // the first one's stand in code and scenes
    std::string missing;
    for (const std::string& term : source.Terms())
      if (!source.Has(term, languages[i])) missing += "\n  " + term;
    EXPECT_TRUE(missing.empty()) << languages[i] << " lacks what others have:" << missing;
  }
}

/// A word that has none stays English, and only the log tells.
TEST(Assets, LabelsHaveTheirTextsInEveryLanguage) {
  engine::World world;
  engine::Resources::LoadEverything();
  int count = 0;
  for (const std::string& language : Localizer::Source().Languages()) {
    Localizer::SetLanguage(language);
    for (const auto& object : engine::Resources::Loaded()) {
      const auto* text = dynamic_cast<const LocalizedText*>(object.Get());
      const auto label = text && text->enabled() ? text->GetComponent<engine::Label>() : nullptr;
      if (!label) continue;
      Localizer::Translate(text->term.empty() ? label->text : text->term, text->category,
                           label->text, true);
      ++count;
    }
  }
  EXPECT_GT(count, 100);
  EXPECT_THAT(*Localizer::MissingTerms, testing::IsEmpty());
}

}  // namespace halvorn
