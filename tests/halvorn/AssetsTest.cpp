/*
 * Loads the game's content and checks that its pieces fit: that it reads without a word in the
 * log, that prefabs carry the components they need together, and that no language lacks a text.
 * Most tests walk over prefabs or loaded objects, skip those that a rule doesn't concern, and
 * count the rest. The count is compared at the end, as a loop that finds nothing would pass.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "engine/scene/TextAsset.h"
#include "engine/services/Localization.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/BodyProps.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/pickups/Pickups.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/profiles/TextDataSet.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/platform/texts/LocalizedText.h"
#include "halvorn/run/level/ContentCheck.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

TEST(Assets, AllOfThemCanBeRead) {
  engine::World world;
  engine::LogCapture log;
  EXPECT_GT(engine::Resources::LoadEverything(), 0);
  for (const auto& text : engine::Resources::LoadAll<engine::TextAsset>())
    if (text->text.starts_with(ParameterWords::kType)) TextDataSet().ReadFromAsset(*text);
  // Any line that was logged on the way becomes a failure of its own, with its text.
  for (const auto& line : log.Lines()) ADD_FAILURE() << line.text;
}

TEST(Assets, FitTogether) {
  engine::World world;
  engine::LogCapture log;
  // It reports through the log, so without the capture this test could not fail.
  CheckContent();
  for (const auto& line : log.Lines()) ADD_FAILURE() << line.text;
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
    // A range of zero excuses a gunner from having a weapon; all others need both the controller
    // and an item in it.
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
      // What has no such body, no name or no registry is none of this rule's business.
      if (!body || body->nameKey.empty() ||
          !machine->GetComponentInChildren<LiveActorRegistry>(true))
        continue;
      const auto eyes = machine->GetComponentInChildren<TargetTracker>(true);
      // The rule holds both ways: eyes of kind 1 or less fail on something that needn't be beaten,
      // and so do missing eyes or a kind of 2 on something that must be.
      EXPECT_EQ(eyes && eyes->trackerKind <= 1, LiveActorRegistry::HasToBeBeaten(*body))
          << machine->Name();
      ++count;
    }
  EXPECT_GT(count, 20);
}

/// Or it trembles whenever frames and steps don't coincide.
TEST(Assets, WhatForcesMoveIsSeenBetweenItsSteps) {
  engine::World world;
  engine::Resources::LoadEverything();
  int count = 0;
  for (const auto& object : engine::Resources::Loaded()) {
    const auto* top = dynamic_cast<const engine::Transform*>(object.Get());
    // Only tops are taken, as each looks through all below it; otherwise a body would be met once
    // for every transform above it.
    if (!top || top->Parent()) continue;
    for (const auto& body : top->GetComponentsInChildren<engine::Rigidbody>(true)) {
      if (body->IsKinematic() || !body->GetComponentInChildren<engine::Renderer>(true)) continue;
      EXPECT_TRUE(body->GetComponentInParent<engine::SmoothMotion>(true))
          << top->Name() << ", " << body->Name() << " trembles without a SmoothMotion";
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
    // The mean decides: bodies at 0.5 and 2 make 1.25 and pass, though one of them is low.
    EXPECT_GT(SceneObjectUtility::AveragePosition(bodies).y, 1) << thing->Name();
    ++count;
  }
  EXPECT_GT(count, 10);
}

/// Doubles paid nothing and were silent, and of Coffers and Crickets nobody saw what was left.
TEST(Assets, FindsTellThatTheyAreHitAndPay) {
  engine::World world;
  int count = 0;
  for (const auto& thing : engine::Resources::LoadAll<engine::GameObject>("props")) {
    const auto item = thing->GetComponent<WorldItem>();
    if (!item) continue;
    const auto pays = [](const auto& effect) {
      // The type of effect depends on auto, so the call needs the word template. bool turns the
      // reference into a plain yes or no.
      return bool(effect->template GetComponentInChildren<TokenPickup>(true));
    };
    // One effect that pays is enough, while the sound below is asked of every body.
    EXPECT_TRUE(std::ranges::any_of(item->collectEffectPrefabs, pays)) << thing->Name();
    EXPECT_TRUE(thing->GetComponentInChildren<BodyHealthBars>(true)) << thing->Name();
    for (const auto& body : thing->GetComponentsInChildren<DamageableBody>(true))
      EXPECT_TRUE(body->hurtSoundOnDamage) << thing->Name() << ", " << body->Name();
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
    // A group that is already set will do; the search is for bodies without one.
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
    // Collects all that a language lacks, so that one failure names everything.
    for (const std::string& term : source.Terms())
      if (!source.Has(term, languages[i])) missing += "\n  " + term;
    EXPECT_TRUE(missing.empty()) << languages[i] << " lacks what others have:" << missing;
  }
}

/// A word that has none stays English, and only the log tells.
TEST(Assets, LabelsAndCaptionsHaveTheirTextsInEveryLanguage) {
  engine::World world;
  engine::Resources::LoadEverything();
  int count = 0;
  for (const std::string& language : Localizer::Source().Languages()) {
    Localizer::SetLanguage(language);
    for (const auto& object : engine::Resources::Loaded()) {
      // The line itself isn't wanted: asking for it puts a missing term on the list that is
      // checked at the end.
      if (const auto* caption = dynamic_cast<const CaptionSequence*>(object.Get()))
        for (int i = 0; i < std::ssize(caption->lines); ++i) caption->GetLineText(i);
      const auto* text = dynamic_cast<const LocalizedText*>(object.Get());
      // Texts that are switched off or have no Label beside them are passed over.
      const auto label = text && text->enabled() ? text->GetComponent<engine::Label>() : nullptr;
      if (!label) continue;
      // Without a term of its own a text is looked up by what its label says. The result is
      // dropped here too.
      Localizer::Translate(text->term.empty() ? label->text : text->term, text->category,
                           label->text, true);
      // Once per language, so a label counts twice where there are two.
      ++count;
    }
  }
  EXPECT_GT(count, 100);
  EXPECT_THAT(*Localizer::MissingTerms, testing::IsEmpty());
}

}  // namespace halvorn
