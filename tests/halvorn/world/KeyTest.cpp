/*
 * Takes keys and checks what follows: the player's count, the calls wired to the key, and what the
 * game tells him about sealed ways. Mostly a key is taken as in play, by aiming at it and holding
 * Interact for 2 s; where only the result matters, Use is called on its toggler. The tests that
 * hold the button spawn the HUD and step the world before they place a key.
 */
#include <gtest/gtest.h>

#include "engine/ui/Label.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {

class Key : public Arena {};

TEST_F(Key, CanBeTakenFromAnySide) {
  world.Spawn("hud/hud");
  world.Step();
  // Ahead of him, at his side, and right at his feet.
  for (const Vector3 place : {Vector3(0, 0, 2.5f), Vector3(1, 0, 0), Vector3(0, 0, 0)}) {
    // Compared with the count before, because the keys of earlier rounds stay counted.
    const int before = player->flaggedItemCount;
    const auto key = world.Spawn("props/key", player->transform->Position() + place);
    Aim(key->transform->Position() + Vector3::Up * 0.5f);
    Hold("Interact", 2);
    EXPECT_EQ(player->flaggedItemCount, before + 1) << place.x << " " << place.z;
    // Gone before the next round, so that its key is the only one he can aim at.
    Object::Destroy(key);
    world.Step();
  }
}

/// As assets/README.md shows it.
TEST_F(Key, OpensADoorOfItsOwnOnceItIsTaken) {
  world.Spawn("hud/hud");
  world.Step();
  const auto door = world.Create();
  const auto key =
      world.Spawn("props/key", player->transform->Position() + Vector3::Forward * 2.5f);
  WiredEvent::Call opens;
  opens.target = door;
  opens.operation = "SetActive";
  // The constant itself keeps its default, which acts as false here: taking the key calls
  // SetActive(false) on the door.
  opens.hasConstant = true;
  // This replaces whatever calls the prefab brought along.
  key->GetComponent<TimedTargetToggler>()->onTaken.calls = {opens};
  Aim(key->transform->Position() + Vector3::Up * 0.5f);
  // Far too short to take the key. The wired call must wait for the whole hold, not answer the
  // first touch.
  Hold("Interact", 0.1f);
  world.Step();
  EXPECT_TRUE(door->activeSelf()) << "he has only touched it";
  Hold("Interact", 2);
  EXPECT_FALSE(door->activeSelf());
}

/// Whoever breaks the Locks opens all ways at once, and may find keys afterwards.
TEST_F(Key, SpeaksOfSealedWaysOnlyWhileThereAreAny) {
  world.Spawn("hud/hud");
  const auto way = world.Spawn("modules/exit", {0, 0, 40})->GetComponent<InteractableDevice>();
  world.Step();
  for (const bool isSealed : {true, false}) {
    // ShowSpent is the state that counts as sealed, and ShowNormal the one that counts as open.
    isSealed ? way->ShowSpent() : way->ShowNormal();
    const Vector3 place = player->transform->Position() + Vector3::Forward * 2.5f;
    const auto key = world.Spawn("props/key", place);
    world.Step();
    EXPECT_EQ(key->GetComponent<IndicatorTarget>()->hidden, !isSealed) << "nor leads to one";
    Aim(key->transform->Position() + Vector3::Up * 0.5f);
    Hold("Interact", 2);
    // A key still counts when nothing is left to open, so the second round ends at 2.
    ASSERT_EQ(player->flaggedItemCount, isSealed ? 1 : 2);
    const auto labels = Object::FindObjectsOfType<Label>();
    const auto isSaid = [&](const char* text) {
      return std::ranges::count(labels, text, [](const auto& it) { return it->text; }) > 0;
    };
    EXPECT_EQ(isSaid("It opens a sealed way"), isSealed);
    EXPECT_EQ(isSaid("All sealed ways are open"), !isSealed);
    // Lets the message of this round vanish; the next round would otherwise still find it among
    // the labels.
    world.Run(4);
  }
}

/// Where Locks can be broken there may be fewer of them than sealed ways.
TEST_F(Key, IsLookedForOnlyWhileOneIsThere) {
  // With a lock and a key both in the world, the first hint has to name both ways.
  world.Spawn("props/lock", {0, 0, 40});
  const auto key = world.Spawn("props/key", {0, 0, 20});
  world.Step();
  EXPECT_EQ(InteractableDevice::HowToUnseal(), "Sealed. Find a key, or break the Locks");
  key->GetComponent<TimedTargetToggler>()->Use();
  EXPECT_EQ(InteractableDevice::HowToUnseal(), "Sealed. It takes a key") << "he has it";
  // As if the key had been spent. None is left to find and none is in his hand, so only the lock
  // remains.
  player->flaggedItemCount = 0;
  EXPECT_EQ(InteractableDevice::HowToUnseal(), "Sealed. Break the Locks");
}

}  // namespace halvorn
