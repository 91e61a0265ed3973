/*
 * Plays through choosing a kit at the dock and taking the choice back, and checks what returns:
 * coins, ownership, items and run mode. The fixture gives the player a finished run, a purse and a
 * falcon; SitDown, Choose and GoBack then drive the game by keys and stations while frames pass.
 * Afterwards the saved profile and the living player are compared with what was there before. An
 * unused kit is refunded, but a lost hit point or a spent shot makes it final.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/World.h"
#include "engine/input/InputEvents.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/hud/prompts/AnimatedHudElement.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/menus/kit/CollectionViewer.h"
#include "halvorn/menus/station/AnimatorBoolSwitch.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

// The Fencer costs 100 of these, so 400 later means paid for and 500 means given back.
constexpr int kPurse = 500;

/// Somebody in his second run, who sits down, chooses who to be, and thinks better of it.
class WayBack : public testing::Test, protected KeyPlayer {
 protected:
  WayBack() {
    BeginRun();
    world.Run(1);
    RunInventory::Instance()->record.runTally.runsPlayed = 1;
    Profile().currency = kPurse;
    // Acquired before any kit, so it has to survive each way back.
    Player().AcquireItem(Item("falcon"));  // bought at the counter
  }

  static std::vector<std::string> Held() {
    std::vector<std::string> names;
    // Empty holders and those with a tool are passed over. The names keep the order of the
    // sequence, so comparing two results compares the order as well.
    for (const auto& holder : Player().GetItemSequence())
      if (!holder->IsHoldingNothing() && !holder->HeldTool())
        names.push_back(holder->heldItem->Id());
    return names;
  }

  void SitDown() {
    // Holding has to be repeated in each frame until he sits. The limit of 60 frames keeps a dock
    // that never seats him from hanging the test; callers notice by asking for the viewer.
    for (int i = 0; i < 60 && !PlayerDockStation::Instance()->IsSeated(); ++i) {
      PlayerDockStation::Instance()->Hold();
      world.Step();
    }
    world.Run(3);
  }
  void Choose(const char* name) {
    SitDown();
    const auto viewer = CollectionViewer::Instance();
    // A failed assertion leaves only this helper, and the calling test goes on.
    ASSERT_TRUE(viewer->IsCurrent());
    const auto& kits = viewer->Kits();
    // The name must be that of a kit in the viewer, as the result is dereferenced below.
    const auto kit = std::ranges::find_if(kits, [&](const auto& it) { return it->Name() == name; });
    viewer->StepTo(static_cast<int>(kit - kits.begin()));
    // A kit he owns takes a short press, one he doesn't has to be held for 1.3 seconds to buy it.
    Hold(KeyCode::Return, (*kit)->IsOwned() ? 0.05f : 1.3f);
    // Buying alone doesn't choose: if the page is still open, a second, short press takes the kit.
    if (viewer->IsCurrent()) Hold(KeyCode::Return, 0.05f);
    world.Run(1);
  }
  void GoBack() {
    AnimatedHudElement::Instance()->Use();
    world.Run(3);
  }
};

using testing::ElementsAre;
using testing::UnorderedElementsAre;

TEST_F(WayBack, BeginsWhereWhoGoesWaits) {
  const auto place = PlayerDockStation::Instance()->screenContentRoot;
  EXPECT_TRUE(place->gameObject->activeInHierarchy());
  ASSERT_EQ(place->ChildCount(), 1);
  // Taken before he sits down, so that the last check concerns this very object and not another in
  // its place.
  const Ref<Transform> who = place->GetChild(0);
  SitDown();
  ASSERT_TRUE(CollectionViewer::Instance()->IsCurrent());
  EXPECT_TRUE(who) << "another one would greet him, too, as the one on the page does";
}

TEST_F(WayBack, SeesWhoHeWasLastTimeUntilHeChooses) {
  Profile().lastCharacter = "Fencer";
  const auto station = PlayerDockStation::Instance();
  station->SetScreenVisible(true);
  world.Step();
  EXPECT_EQ(station->screenContentRoot->GetChild(0)->gameObject->Name(), "Fencer(Clone)");
  Player().SetupForMode(false, true);
  EXPECT_EQ(Player().damageHandler->health, 22);
}

TEST_F(WayBack, SeesWhatAKitBringsBesideAllThatHeHasBought) {
  for (const char* bought : {"beetle", "kestrel", "owl", "magpie"})
    Player().AcquireItem(Item(bought));
  SitDown();
  const auto viewer = CollectionViewer::Instance();
  std::vector<std::string> pockets;
  // Only icons that are switched on count, second row before third, so the expected names stand in
  // the order of the rows.
  for (const auto& row : {viewer->secondRowIcons, viewer->thirdRowIcons})
    for (const auto& icon : row)
      if (icon->gameObject->activeSelf()) pockets.push_back(icon->label->text);
  EXPECT_THAT(pockets, ElementsAre("Empty", "Beetle", "Kestrel", "Owl", "Magpie", "Hen"));
}

TEST_F(WayBack, TakesAKitBackWholeAsOftenAsHeLikes) {
  const auto nobody = Held();
  // The second round shows that the first left nothing behind: the purse goes 500, 400, 500, 400,
  // 500, and the kit has to be bought again.
  for (int time = 0; time < 2; ++time) {
    Choose("Fencer");
    ASSERT_TRUE(Player().runMode);
    EXPECT_EQ(Profile().currency, kPurse - 100);
    EXPECT_GT(Held().size(), 1u);
    GoBack();
    EXPECT_FALSE(Player().runMode);
    EXPECT_TRUE(Player().inputHandler->inputAllowed);
    EXPECT_EQ(Profile().currency, kPurse);
    EXPECT_TRUE(PlayerDockStation::NeedsChoice());
    EXPECT_FALSE(Resources::Load<ContentCatalog>("characters/Fencer")->IsOwned());
    const auto& items = Profile().currentRun.items;
    ASSERT_EQ(items.size(), 1u) << "what he has bought at the counter is still his";
    EXPECT_EQ(items[0].itemId, "falcon");
  }
  Choose("Strider");
  // The falcon and the three things of this kit; anything left over from the Fencer would show up
  // as one too many.
  EXPECT_THAT(Held(), UnorderedElementsAre("falcon", "finch", "flock", "hen"));
  EXPECT_EQ(Player().HealthFraction(), 1);
  EXPECT_EQ(Profile().currentRun.statistics.healthSamples.at(0).value,
            Player().damageHandler->health)
      << "his line begins with his own";
}

TEST_F(WayBack, TakesAKitBackFromWhoHasRoomForMoreHitPoints) {
  Player().AcquireItem(Item("beetle"));
  Choose("Fencer");
  // Here he is below full health without having been hurt, so a fraction under 1 must not by
  // itself cost him the refund.
  ASSERT_LT(Player().HealthFraction(), 1);
  GoBack();
  EXPECT_EQ(Profile().currency, kPurse);
  Choose("Fencer");
  // One point less than the kit began with is enough to keep the 100 coins spent.
  Player().damageHandler->health -= 1;
  GoBack();
  EXPECT_EQ(Profile().currency, kPurse - 100) << "he has been hurt";
}

TEST_F(WayBack, GivesHisCoinsBackHoweverHeCameToTakeTheKit) {
  SitDown();
  const auto& kits = CollectionViewer::Instance()->Kits();
  const auto kit = std::ranges::find(kits, "Fencer", [](const auto& it) { return it->Name(); });
  CollectionViewer::Instance()->StepTo(static_cast<int>(kit - kits.begin()));
  Hold(KeyCode::Return, 1.3f);
  // Leaves the page after buying but before choosing, so the kit is his while the run still has
  // the former one.
  Hold(KeyCode::Escape, 0.05f);
  world.Run(1);
  EXPECT_EQ(Profile().currentRun.definitionId, "Strider") << "he was before";
  GoBack();
  EXPECT_EQ(Profile().currency, kPurse - 100) << "it is still his";
  SaveManager::Instance()->ReloadOptions();  // as if he had left the game
  world.Run(0.5f);
  // The kit is owned by now, so Choose presses only briefly and pays nothing, yet the way back
  // must return the 100 coins.
  Choose("Fencer");
  GoBack();
  EXPECT_EQ(Profile().currency, kPurse);
  EXPECT_FALSE(Resources::Load<ContentCatalog>("characters/Fencer")->IsOwned());
}

TEST_F(WayBack, EndsWhereHeGivesUpOnIt) {
  Choose("Fencer");
  LevelManager::Instance()->stage = LevelManager::Stage::Planned;
  AnimatedHudElement::Instance()->Use();
  // Far less than the three seconds GoBack waits, so the run ends while the way back is still
  // under way.
  world.Run(0.2f);
  Player().damageHandler->EndRunWithoutDeath();
  world.Run(3);
  EXPECT_TRUE(Player().runMode) << "he sat at the base again before he read that the run is over";
}

TEST_F(WayBack, LeavesHimAKitThatHeHasUsed) {
  Choose("Fencer");
  const auto before = Held();
  // Looks the holder up anew at each call, since he may have another one after going back and
  // sitting down again.
  const auto snail = [] {
    const auto all = Player().GetItemSequence();
    return *std::ranges::find(all, Item("snail"), [](const auto& it) { return it->heldItem; });
  };
  const float left = snail()->ammo - 1;
  snail()->SetAmmo(left);
  // The condition is kept as something to call, so each call below judges the state of that
  // moment.
  const auto canGoBack = AnimatedHudElement::Instance()->GetComponent<AimProbe>()->condition;
  EXPECT_TRUE(canGoBack());
  const auto alone = world.Create<PopupRequestQueue>();
  EXPECT_FALSE(canGoBack()) << "before a single level the counter is closed";
  // Destroyed at once, so that the queue no longer forbids the way back when GoBack follows.
  Object::DestroyImmediate(alone->gameObject);
  GoBack();
  EXPECT_TRUE(AnimatorBoolSwitch::Instance()->exitBlocker->enabled()) << "he would walk out";
  const auto station = PlayerDockStation::Instance();
  // The key goes down before the prompt appears and stays down, so holding must not count until it
  // is released.
  InputEvents::Press(KeyCode::F);
  station->ShowPrompt();
  station->Hold();
  world.Run(0.5f);
  EXPECT_EQ(station->Progress(), 0) << "he hasn't let go of the button yet";
  EXPECT_EQ(Object::FindObjectOfType<NoticeFader>()->Progress(), 0);
  InputEvents::Release(KeyCode::F);
  station->Withdraw();
  EXPECT_EQ(Profile().currency, kPurse - 100);
  EXPECT_FALSE(PlayerDockStation::NeedsChoice());
  // Sitting down is enough this time: the kit is still his, and he is in the run again without
  // choosing.
  SitDown();
  ASSERT_TRUE(Player().runMode);
  EXPECT_EQ(Held(), before);
  // The spent shot must stay spent: a refill would put the ammo at left + 1, well above the half
  // that recharging is allowed.
  EXPECT_LT(snail()->ammo, left + 0.5f) << "it recharges slowly";
}

}  // namespace
}  // namespace halvorn
