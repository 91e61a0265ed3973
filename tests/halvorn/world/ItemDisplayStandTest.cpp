/*
 * Checks the stand that shows an item and gives it away once, and beside it the key and the
 * healing pickup. PopulateAll hands the level's offered items to its stands, ShowItem puts up a
 * model, Use gives the item and changes the stand's look, and ResetVisible takes that back. Make
 * builds a bare stand for tests of this logic; where input or the camera matters the whole prefab
 * is spawned. Outcomes are read from fields, captured sounds and the log.
 */
#include "halvorn/world/items/ItemDisplayStand.h"

#include <algorithm>
#include <utility>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/lighting/film/ContrastEffects.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "halvorn/world/items/UsablePickup.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class ItemStand : public Arena {
 protected:
  ItemStand() { world.Spawn("hud/hud"); }
  Ref<ItemDisplayStand> Make() {
    const auto stand = world.Create<ItemDisplayStand>();
    stand->modelParent = GameObject::Create("Model", stand->transform)->transform;
    return stand;
  }
  // Each call makes a new item with a prefab of its own, so two weapons can be told apart by
  // identity.
  static Ref<WeaponItem> Weapon() {
    auto* weapon = new WeaponItem;
    weapon->viewModelPrefab = GameObject::CreatePrefab("Tool");
    return weapon;
  }
};

TEST_F(ItemStand, OffersWhatTheMapHasPromised) {
  ContentRoller choice;
  choice.floorDefinition = new FloorDefinition;
  const Ref<WeaponItem> weapon = Weapon();
  const Ref<StatModifierDefinition> gadget = new StatModifierDefinition;
  choice.offeredItems = {weapon, gadget};
  level->levelChoice = &choice;
  const auto gift = Make(), first = Make(), second = Make(), third = Make();
  // The gift is left out of the list, so PopulateAll must pass it over. The others are filled in
  // the order of the list: with two items for three stands the last stays empty, and the log says
  // so.
  level->itemStands = {first, second, third};

  LogCapture log;
  ItemDisplayStand::PopulateAll();
  EXPECT_TRUE(gift->IsEmpty()) << "it isn't the level's";
  EXPECT_EQ(first->weapon, weapon);
  EXPECT_EQ(second->statItem, gadget);
  EXPECT_TRUE(third->IsEmpty());
  EXPECT_TRUE(log.Contains("3 stands for 2 items"));

  first->ShowItem(Weapon());
  world.Step();
  EXPECT_EQ(first->modelParent->ChildCount(), 1) << "one item at a time";
}

TEST_F(ItemStand, GivesItsItemOnce) {
  const auto stand = Make();
  const auto glow = world.Create("Glow");
  stand->hideOnUse = glow;
  const auto stone = world.Create<MeshRenderer>();
  const Ref<Material> bright = new Material, dark = new Material;
  stone->SetMaterial(bright);
  stand->materialRoot = stone->gameObject;
  stand->usedMaterial = dark;
  const auto ring = world.Create<MeshRenderer>();
  // The ring hangs below the root whose material is swapped, and still has to end up in its own
  // colour.
  ring->transform->SetParent(stone->transform);
  stand->colourRenderer = ring;
  stand->usedColour = Color::Red;
  stand->ShowItem(Weapon());
  world.Create<SoundEventManager>();
  world.Create<SoundLibrary>();
  const SoundCapture sounds;
  stand->Use();
  EXPECT_TRUE(stand->used);
  EXPECT_EQ(sounds.Events().at(0), "Pick_Up");
  float size = 1, leap = 0;
  // Follows the glow as it shrinks. The size is read before each step, so in the end it holds the
  // last one seen before the glow went out. Sizes of 1, 0.75, 0.5 and 0.25 would pass; a glow that
  // simply vanished would leave 1 and fail.
  for (int frame = 0; frame < 20 && glow->activeSelf(); ++frame) {
    const float last = std::exchange(size, glow->transform->LocalScale().x);
    leap = std::max(leap, last - size);
    world.Step();
  }
  EXPECT_FALSE(glow->activeSelf());
  EXPECT_LT(size, 0.3f);
  EXPECT_LT(leap, 0.3f);
  EXPECT_EQ(stone->sharedMaterials(), std::vector{dark});
  EXPECT_EQ(ring->material()->color(), Color::Red);
  // One call has to undo all that Use changed: material, flag, glow and the glow's size, which had
  // shrunk and would otherwise stay small.
  stand->ResetVisible();
  EXPECT_EQ(stone->sharedMaterials(), std::vector{bright});
  EXPECT_FALSE(stand->used);
  EXPECT_TRUE(glow->activeSelf());
  EXPECT_EQ(glow->transform->LocalScale(), Vector3::One);
}

TEST_F(ItemStand, StandsOutUntilItsItemIsTaken) {
  const auto stand = world.Spawn("devices/stand", {0, 0, 2})->GetComponent<ItemDisplayStand>();
  stand->ShowItem(Weapon());
  const auto standsOut = [&] {
    // Gives the effect a second to come or go. The camera carries the component just as long as
    // something stands out.
    world.Run(1);
    return Camera::main()->GetComponent<DepthContourEffect>() != nullptr;
  };
  EXPECT_TRUE(standsOut());
  stand->Use();
  EXPECT_FALSE(standsOut());
}

TEST_F(ItemStand, GivesWhatHeHeldAsHeWon) {
  const auto stand = world.Spawn("devices/stand", {0, 0, 2})->GetComponent<ItemDisplayStand>();
  stand->ShowItem(Weapon());
  Aim({0, 1.5f, 2});
  world.Run(0.3f);
  // The first round presses the key after the win, which must not take the item. The second has
  // held it since before the win and does. This order is needed because the item can be taken
  // once.
  for (const bool isHeld : {false, true}) {
    level->levelCleared = false;
    world.Run(0.3f);
    if (isHeld) InputEvents::SetAction("Interact");
    world.Run(0.6f);
    level->levelCleared = true;
    world.Step();
    InputEvents::SetAction("Interact");
    world.Run(1.5f);
    InputEvents::SetAction("Interact", 0);
    EXPECT_EQ(stand->used, isHeld);
  }
}

TEST_F(ItemStand, HasKeysAndHealingBesideIt) {
  const auto key = world.Spawn("props/key")->GetComponent<TimedTargetToggler>();
  key->Use();
  // The second use must add nothing, so the count stays at 1.
  key->Use();
  EXPECT_EQ(player->flaggedItemCount, 1);
  const auto healing = world.Spawn("props/health")->GetComponent<UsablePickup>();
  healing->Use();
  EXPECT_FALSE(healing->used) << "whoever is well leaves it for later";
  // One pickup is worth 3 points where there is room for them: 5 becomes 8.
  player->damageHandler->health = 5;
  world.Create<SoundEventManager>();
  const SoundCapture sounds;
  healing->Use();
  EXPECT_EQ(player->damageHandler->health, 8);
  EXPECT_EQ(std::ranges::count(sounds.Events(), "Healed"), 1) << "as a small drop says";
  LogCapture log;
  // A point of health reads as 10. With one point missing the notice says +10 and not +30. The
  // amounts in these three cases differ so that one log can hold them all.
  player->damageHandler->health = player->damageHandler->maxHealth - 1;
  world.Spawn("props/health")->GetComponent<UsablePickup>()->Use();
  EXPECT_TRUE(log.Contains("Notice: +10")) << "he had no room for more";
  player->damageHandler->health = 6.1f;
  world.Spawn("props/health")->GetComponent<UsablePickup>()->Use();
  EXPECT_TRUE(log.Contains("Notice: +30")) << "he read 60, and reads 90";
  // The notice is the difference between two readings, not the bare gain, which would be 13 here.
  // Likewise 6.1 reads as 60 above, and 9.1 as 90.
  player->damageHandler->health = player->damageHandler->maxHealth - 1.3f;
  world.Spawn("props/health")->GetComponent<UsablePickup>()->Use();
  EXPECT_TRUE(log.Contains("Notice: +15")) << "he read 15 less than all";
  world.Run(0.3f);
  // The search leaves out inactive children, so a glow that is switched off passes as well as one
  // that is destroyed.
  for (const auto& taken : {key->transform, healing->transform})
    for (const auto& part : taken->GetComponentsInChildren<MeshRenderer>())
      EXPECT_NE(part->Name(), "Glow") << taken->Name() << " shines on";
}

}  // namespace
}  // namespace halvorn
