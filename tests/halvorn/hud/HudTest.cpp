/*
 * Drives the player's display in a small running world and checks what can be read on it: notices,
 * prompts, health, the bars of things and great machines, weapon panels, and the list of things to
 * find. A test changes the game's state or calls a panel, lets the world run for a while, and then
 * reads texts, alphas, scales and fill amounts. Nearly all of these change over time, so the
 * length of each run is part of the check: it lies just before or just after the moment when
 * something has to happen.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <algorithm>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/hud/panels/HudTextLabel.h"
#include "halvorn/hud/panels/HudValueBar.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/hud/prompts/PromptTextAccessor.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Hud : public Arena {
 protected:
  // The one step lets the display live through a frame before a test touches it.
  Hud() {
    hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
    world.Step();
  }
  // activeSelf asks a child for its own flag, so the count doesn't drop because a parent is
  // hidden. Prompts hang below the same parent and are counted along with the notices.
  int Shown() const {
    int count = 0;
    for (const Transform* notice : hud->noticeParent->Children())
      count += notice->gameObject->activeSelf();
    return count;
  }

  Ref<HudManager> hud;
};

TEST_F(Hud, NoticesGoByThemselvesAndLeavePromptsAlone) {
  const auto lever = world.Create<PromptTextAccessor>();
  lever->ShowTextPrompt()->SetText("Pull");
  hud->SpawnUiElement("one", false, 1, false);
  for (int i = 0; i < 2; ++i) hud->SpawnUiElement("two", false, 3, false);  // seen once
  // The prompt, "one" and a single "two" make three: a text that is already there is not added a
  // second time.
  EXPECT_EQ(Shown(), 3);
  world.Run(1.5f);
  // "one" was given 1 s and has gone, "two" has 3 s and stays beside the prompt.
  EXPECT_EQ(Shown(), 2);
  // The true sends the notices before it away. What is left after the fade is the prompt and
  // "three".
  EXPECT_EQ(hud->SpawnUiElement("three", true, 1, false)->text, "three");
  world.Run(0.3f);  // the others go softly
  EXPECT_EQ(Shown(), 2);
  EXPECT_TRUE(lever->HasText());

  PauseController::Instance()->SetNormalTimeScale(0.2f);
  hud->SpawnUiElement("four", true, 1, false);
  world.Run(0.2f);
  // "three" is still fading here, so it counts beside the prompt and "four".
  EXPECT_EQ(Shown(), 3);
  world.Run(1);
  EXPECT_EQ(Shown(), 1) << "nobody reads more slowly in slow motion";
}

TEST_F(Hud, NoticesGoByThemselvesWhileAllIsHidden) {
  // With their parent switched off the notices still have to grow old: after 1.5 s "one" is over,
  // and the two calls for "two" have again made only one.
  hud->noticeParent->gameObject->SetActive(false);
  hud->SpawnUiElement("one", false, 1, false);
  for (int i = 0; i < 2; ++i) hud->SpawnUiElement("two", false, 3, false);
  world.Run(1.5f);
  hud->noticeParent->gameObject->SetActive(true);
  EXPECT_EQ(Shown(), 1);
}

/// The lift that took him back told what had happened where he fell.
TEST_F(Hud, TellsNothingLateOfWhatHappensAfterHisEnd) {
  // Here the parent stays active and only the alpha is 0. The notice must not wait for the display
  // to come back: its second is over before the 1.5 s are.
  hud->mainGroup->SetAlpha(0);
  hud->SpawnUiElement("one", false, 1, false);
  world.Run(1.5f);
  EXPECT_EQ(Shown(), 0);
}

TEST_F(Hud, AHeldPromptActsWhenItIsFull) {
  struct Lever : Tracked {
    int pulls = 0;
    void Pull() { ++pulls; }
  } lever;
  const auto accessor = world.Create<PromptTextAccessor>();
  const auto prompt = accessor->ShowHoldPrompt();
  prompt->SetAction(Bind<&Lever::Pull>(&lever));
  world.Step();
  InputEvents::Press(KeyCode::F);
  world.Run(1);
  // A hold takes more than 1 s and at most 1.3 s. Control is locked from early on, but the action
  // comes only at the end, and just once although the key stays down.
  EXPECT_EQ(lever.pulls, 0);
  EXPECT_TRUE(player->IsControlLocked());
  world.Run(0.3f);
  EXPECT_EQ(lever.pulls, 1) << "it hasn't closed: whoever goes on asks anew";
  InputEvents::Release(KeyCode::F);
  world.Run(0.1f);
  EXPECT_FALSE(player->IsControlLocked());
  EXPECT_FALSE(prompt->holdWord->activeSelf()) << "he has held it long enough";

  PauseController::Instance()->SetNormalTimeScale(0.2f);
  InputEvents::Press(KeyCode::F);
  // The same 1.3 s must be enough at a fifth of the speed, so the hold doesn't follow the slowed
  // clock.
  world.Run(1.3f);
  InputEvents::Release(KeyCode::F);
  EXPECT_EQ(lever.pulls, 2) << "no slow motion slows his hands";
  PauseController::Instance()->SetNormalTimeScale(1);

  accessor->ShowTextPrompt()->SetText("Pull");
  world.Step();
  // The new text prompt takes the place of the hold prompt, whose widget is destroyed by the next
  // step; the Ref then tests false.
  EXPECT_FALSE(prompt) << "there is one at a time";
  accessor->HidePrompt();
  // Hiding and showing within one frame must not hand out the widget that is about to go, or the
  // prompt would vanish a frame later.
  const Ref<PromptWidget> shown = accessor->ShowTextPrompt();
  EXPECT_TRUE(shown) << "in the same frame, too";
  world.Step();
  EXPECT_TRUE(accessor->HasText());
  EXPECT_LT(shown->group->Alpha(), 0.5f) << "a notice that stood there moves up first";
  world.Run(0.2f);
  accessor->HidePrompt();
  world.Run(0.1f);
  // After 0.1 s the old widget hasn't finished fading and is used again. That must also call off
  // its removal, which is why it is looked at once more 0.3 s later.
  EXPECT_EQ(accessor->ShowTextPrompt(), shown) << "it still fades";
  world.Run(0.3f);
  EXPECT_TRUE(shown);
  accessor->HidePrompt();
  world.Run(0.3f);
  EXPECT_FALSE(shown);
}

TEST_F(Hud, AHeldPromptLetsGoOfHimWhenItLeaves) {
  const auto accessor = world.Create<PromptTextAccessor>();
  accessor->ShowHoldPrompt();
  // The action is never let go in this test, so the lock can only end because the prompt leaves.
  InputEvents::SetAction("Interact");
  world.Run(0.5f);
  EXPECT_TRUE(player->IsControlLocked());
  accessor->HidePrompt();
  world.Run(0.5f);
  EXPECT_FALSE(player->IsControlLocked()) << "though he still holds the button";
}

/// It would stop his fall, or the lift would go on without him.
TEST_F(Hud, AHeldPromptHoldsOnlyWhoStandsFirm) {
  const auto prompt = world.Create<PromptTextAccessor>()->ShowHoldPrompt();
  player->motor->SetPosition({0, 5, 0});
  InputEvents::SetAction("Interact");
  world.Run(0.5f);
  // He was set down 5 m up with the button held. Had the prompt locked him at once, he would still
  // hang there; the lock comes after he has landed.
  EXPECT_LT(Position().y, 4);
  world.Run(1);
  EXPECT_TRUE(player->IsControlLocked());
  // Lets go, so that the hold on the lift starts afresh.
  InputEvents::SetAction("Interact", 0);

  world.Spawn("devices/lift", {0, 0, 20});
  player->motor->SetPosition({0, 0.5f, 18.5f});
  world.Run(0.3f);
  InputEvents::SetAction("Interact");
  world.Run(5);
  // Both must be true at once: the lift carries him up, and the hold makes progress all the same.
  EXPECT_GT(Position().y, 10);
  EXPECT_GT(prompt->Progress(), 0) << "he can use what he passes";
}

TEST_F(Hud, APromptNamesItsKeyFromTheFirstPictureOn) {
  const auto prompt = world.Create<PromptTextAccessor>()->ShowHoldPrompt();
  const auto key = prompt->GetComponentInChildren<BindingGlyph>();
  // No step has been made since the prompt was shown, so the glyph has to be filled in by then and
  // not in a later update.
  EXPECT_EQ(key->text->text, "F");
  EXPECT_FALSE(key->picture->gameObject->activeSelf());

  key->SetAction("Dash");  // LEFT SHIFT
  world.Run(0.1f);
  // Corner 2 is the upper right one and corner 0 the lower left. The right end of a long key name
  // must not pass the left end of the prompt's words.
  EXPECT_LE(RectTransform::Of(*key)->WorldCorners()[2].x,
            RectTransform::Of(*prompt->text)->WorldCorners()[0].x);
}

TEST_F(Hud, ForgetsAFadeWhenTheNextOneBegins) {
  hud->ShowCaptionGroupSlow();
  world.Run(0.5f);
  // The slow fade in is still under way. If it went on beside the fade out, both would write the
  // same alpha and it wouldn't end at exactly 0.
  hud->ClearCaptionGroup();
  world.Run(0.5f);
  EXPECT_EQ(hud->captionGroup->Alpha(), 0);
}

TEST_F(Hud, HealthLeavesATrail) {
  const auto bar = hud->GetComponentInChildren<HudValueBar>();
  const auto health = player->GetComponentInChildren<HealthComponent>();
  health->health = health->maxHealth = 10;
  world.Run(3);
  EXPECT_FLOAT_EQ(bar->valueRing->FillAmount(), 1);
  health->health = health->maxHealth * 0.77f;
  world.Step();
  // 7.7 of 10 is 77 %, which is shown as 75 %, a whole number of steps of 5 %.
  EXPECT_FLOAT_EQ(bar->valueRing->FillAmount(), 0.75f) << "by steps of half a point";
  EXPECT_EQ(bar->number->text, "75");
  world.Run(0.3f);
  // The trail first stands still, so that the loss can be seen, then runs down: 1 after 0.3 s,
  // about 0.9 after 0.6 s, and level with the value after 1.1 s.
  EXPECT_FLOAT_EQ(bar->trailRing->FillAmount(), 1);
  world.Run(0.3f);
  EXPECT_NEAR(bar->trailRing->FillAmount(), 0.9f, 0.03f);
  world.Run(0.5f);
  EXPECT_FLOAT_EQ(bar->trailRing->FillAmount(), 0.75f);
  health->health = 10;
  world.Run(0.2f);
  health->health = 5;
  world.Step();
  // He was back at full health for only 0.2 s. The trail must start from there and not from the 75
  // % before it.
  EXPECT_FLOAT_EQ(bar->trailRing->FillAmount(), 1) << "also of what he had only just won";
  health->maxHealth *= 2;
  world.Step();
  // 5 of 20 is a smaller share than 5 of 10, but no blow was struck, so the trail goes along at
  // once.
  EXPECT_FLOAT_EQ(bar->trailRing->FillAmount(), bar->valueRing->FillAmount()) << "nothing is lost";
  health->health = 0.1f;
  world.Step();
  // 0.1 of 20 is half a percent and would come to 0 in steps of 5 %. While he lives the lowest
  // step is shown instead.
  EXPECT_EQ(bar->number->text, "5") << "he lives";
  bar->step = 0;
  world.Step();
  // Without steps the same half percent reads 1, again so as not to read 0.
  EXPECT_EQ(bar->number->text, "1");
}

TEST_F(Hud, TheLastBlowEmptiesTheBarOfAThing) {
  const HudPopup& popup = *hud->popup;
  const auto horn = world.Spawn("props/horn", {0, 0, 20})->GetComponentInChildren<WorldItem>();
  const auto body = horn->contentBodies.at(0);
  body->TakeDamage(body->maxHealth * 0.4f);
  while (popup.group->Alpha() == 0) world.Step();
  // This is the first frame in which the popup can be seen at all; what it replaces has to be gone
  // by then.
  EXPECT_EQ(popup.replaced->Alpha(), 0) << "one would read both at once";
  world.Run(1);
  // A blow of 40 % leaves 60 % of the bar.
  EXPECT_NEAR(popup.first.bar->LocalScale().x, 0.6f, 0.01f);
  EXPECT_EQ(popup.group->Alpha(), 1);
  // More than the 60 % that are left, so this one breaks it. The bar has to be empty while the
  // popup can still be seen, and only then do the two groups change places.
  body->TakeDamage(body->maxHealth);
  world.Run(0.1f);
  EXPECT_EQ(popup.first.bar->LocalScale().x, 0);
  EXPECT_EQ(popup.replaced->Alpha(), 0) << "one would read both at once";
  world.Run(0.7f);
  EXPECT_EQ(popup.group->Alpha(), 0);
  EXPECT_EQ(popup.replaced->Alpha(), 1);
}

/// Oxpeckers peck on at the one that he has turned away from.
TEST_F(Hud, OfTwoThingsThatAreHitHeSeesTheOneHeLooksAt) {
  const auto horn = world.Spawn("props/horn", {-8, 0, 20})->GetComponentInChildren<WorldItem>();
  const auto moon = world.Spawn("props/moon", {8, 0, 20})->GetComponentInChildren<WorldItem>();
  const auto shown = [&](Vector3 aim) {
    Aim(aim);
    // The horn is hit first and last in both rounds. If the latest blow decided, the second round
    // would show the horn too, so "MOON" can only come from where he aims.
    for (const auto& item : {horn, moon, horn}) {
      item->mainBody->TakeDamage(0.1f);
      world.Run(0.1f);
    }
    return hud->popup->nameText->text;
  };
  EXPECT_EQ(shown({-8, 2, 20}), "HORN");
  EXPECT_EQ(shown({8, 2, 20}), "MOON");
}

TEST_F(Hud, TheBarOfTheFirstToFallRunsEmptyBeforeTheOtherTakesIt) {
  const auto pair = world.Spawn("great/ring/pair")->GetComponentsInChildren<EnemyBase>();
  HudPopup& popup = *hud->popup;
  for (const auto& machine : pair) popup.ShowIcon(machine);
  world.Run(1.5f);
  EXPECT_EQ(popup.first.bar->LocalScale().x, 1);
  pair[0]->Die();
  world.Run(1);
  // After 1 s the fallen one still holds the first place with an empty bar, and the other keeps
  // the second. Only then does the other move up, bar and target together, and the second place
  // closes.
  EXPECT_EQ(popup.first.bar->LocalScale().x, 0);
  EXPECT_TRUE(popup.second.root->activeSelf());
  world.Run(0.6f);
  EXPECT_EQ(popup.first.target, pair[1]);
  EXPECT_EQ(popup.first.bar->LocalScale().x, 1);
  EXPECT_FALSE(popup.second.root->activeSelf());
}

/// It stood over all that he did elsewhere, and its music played on.
TEST_F(Hud, AFightThatHeHasLeftMakesRoomUntilHeIsBack) {
  const auto music = world.Create<AudioStateController>();
  const auto machine = world.Spawn("great/ring/half-ring")->GetComponentInChildren<EnemyBase>();
  const auto body = machine->GetComponent<StunnableBody>();
  const HudPopup& popup = *hud->popup;
  world.Step();
  SoundCapture sounds;
  music->PlayLevelMusic();
  machine->Announce();
  world.Run(1.5f);
  EXPECT_EQ(popup.group->Alpha(), 1);
  body->Sleep();
  world.Run(0.1f);
  // The popup goes because the machine sleeps. Its bar must stay full meanwhile, as an empty one
  // would tell of a victory.
  EXPECT_EQ(popup.first.bar->LocalScale().x, 1) << "no blow beat it";
  world.Run(0.4f);
  EXPECT_EQ(popup.group->Alpha(), 0);
  // The popup must also forget its target, not just fade, or the place would stay taken.
  EXPECT_FALSE(popup.first.target) << "things that he breaks may be shown";
  body->Wake();
  world.Run(1.5f);
  EXPECT_EQ(popup.group->Alpha(), 1);
  EXPECT_EQ(popup.first.target, machine);
  body->Sleep();
  world.Run(0.5f);
  body->Wake();
  world.Step();
  player->damageHandler->TakeDamageDirect(100);
  world.Run(1.5f);
  std::vector<std::string> played = sounds.Events();
  std::erase_if(played, [](const std::string& event) { return !event.starts_with("Music_"); });
  // Level, then Duel when it is announced, and one more pair for the first sleep and waking. The
  // second sleep brings Level again. He dies one step after the second waking, and no further Duel
  // is heard before Over.
  EXPECT_THAT(played, testing::ElementsAre("Music_Level", "Music_Duel", "Music_Level", "Music_Duel",
                                           "Music_Level", "Music_Over"));
}

TEST_F(Hud, WeaponsShowWhatIsLeft) {
  const auto panel = hud->weaponPanel1;
  EXPECT_FALSE(panel->gameObject->activeSelf());
  panel->ShowFull();
  // Pairs each way to show the panel with the colour that its number must have faded to 0.2 s
  // later.
  const struct {
    void (WeaponHudPanel::*show)();
    Color text;
  } kLayouts[] = {{&WeaponHudPanel::ShowReady, hud->palette.text},
                  {&WeaponHudPanel::ShowRunningOut, hud->palette.lowText},
                  {&WeaponHudPanel::ShowEmpty, hud->palette.emptyText}};
  for (const auto& layout : kLayouts) {
    ((*panel).*layout.show)();
    world.Run(0.2f);  // softly
    EXPECT_EQ(panel->valueText->color, layout.text);
  }
  panel->ShowDimmed();
  world.Step();
  EXPECT_GT(panel->group->Alpha(), 0.6f) << "it would blink when it is used as soon as it is ready";
  panel->SetCountText(2.9f, 1.7f);
  // The count is cut down to whole pieces, 2.9 to "2". The linked value is a share and ends at 1,
  // though the 0.5 below is kept as it is.
  EXPECT_EQ(panel->valueText->text, "2");
  EXPECT_EQ(panel->GetLinkedValue(), 1);
  panel->ShowReadiness(0.5f);
  EXPECT_EQ(panel->valueText->text, "Charging");
  EXPECT_EQ(panel->GetLinkedValue(), 0.5f);
  panel->ShowReadiness(1);
  world.Run(0.2f);
  // Anything short of 1 is still charging; at 1 both the word and the usual text colour come back.
  EXPECT_EQ(panel->valueText->text, "Ready");
  EXPECT_EQ(panel->valueText->color, hud->palette.text);
}

TEST_F(Hud, GadgetsSwellOnceTheyAreReady) {
  WeaponController& slot = *player->slotContainer;
  slot.EquipSecondary(Resources::Load<StatModifierDefinition>("gadgets/wasp"));
  slot.hudPanel = hud->weaponPanel1;
  // Just short of a whole charge, so that it becomes ready by itself within the frames below. The
  // swelling is brief, hence the largest scale is kept and the last one must be 1 again.
  slot.ammo = 0.99f;
  float largest = 0;
  for (int frame = 0; frame < 120; ++frame) {
    world.Step();
    largest = std::max(largest, slot.hudPanel->transform->LocalScale().x);
  }
  EXPECT_GT(largest, 1.2f);
  EXPECT_NEAR(slot.hudPanel->transform->LocalScale().x, 1, 0.001f);
}

TEST_F(Hud, WhatWorksByItselfHasNoNumber) {
  WeaponController& slot = *player->slotContainer;
  slot.EquipSecondary(Resources::Load<StatModifierDefinition>("gadgets/toad"));
  slot.hudPanel = hud->weaponPanel1;
  slot.RefreshHud();
  EXPECT_FALSE(slot.hudPanel->valueText->text.empty());
  slot.EquipSecondary(Resources::Load<StatModifierDefinition>("gadgets/owl"));
  // The panel still held the number of the gadget before. Equipping has to clear it without a call
  // to RefreshHud().
  EXPECT_TRUE(slot.hudPanel->valueText->text.empty());
}

TEST_F(Hud, CountsWhatHeHasFoundTwice) {
  player->RebuildItemSlots();
  constexpr const char* kCases[][3] = {{"toad", "8<size=62%> / 8</size>", "× 8"},
                                       {"snail", "2", "Recharges"}};
  for (const auto& [name, shown, told] : kCases) {
    const auto gadget = Resources::Load<StatModifierDefinition>(Text("gadgets/", name));
    // Equipped and then acquired as well, which makes it two of the same. The panel and
    // GetAmmoText() word the result differently, so each has its own column.
    player->slotContainer->EquipSecondary(gadget);
    player->AcquireItem(gadget);
    EXPECT_EQ(hud->gadgetPanel->valueText->text, shown);
    EXPECT_EQ(player->slotContainer->GetAmmoText(), told);
  }
  WeaponController& hand = *player->GetEquipSlot(0);
  hand.Equip(Resources::Load<WeaponItem>("weapons/goldfinch"), 120);
  EXPECT_EQ(hand.GetAmmoText(), "× 120") << "not of 80";
  // Nothing is loaded but the 120 are still there, so a shot has to report reloading and not an
  // empty weapon.
  hand.loadedAmmo = 0;
  LogCapture log;
  hand.TryFire();
  EXPECT_TRUE(log.Contains("Notice: Goldfinch is reloading")) << "those 120 are all there are";
}

TEST_F(Hud, TellsHimToWaitUntilAWeaponIsReady) {
  WeaponController& hand = *player->GetEquipSlot(0);
  hand.Equip(Resources::Load<WeaponItem>("weapons/cicada"), 0);
  hand.TryFire();
  hand.SetAmmo(20);
  world.Run(0.9f);
  // The notice from the shot without ammunition stays for a while after the weapon has been
  // filled, and goes between 0.9 s and 1.3 s, when it can fire again.
  EXPECT_EQ(Shown(), 1) << "he has yet to read it";
  world.Run(0.4f);
  EXPECT_EQ(Shown(), 0) << "it fires again";
}

TEST_F(Hud, SpeaksAnotherLanguageAtOnce) {
  WeaponController& hand = *player->GetEquipSlot(0);
  hand.hudPanel = hud->weaponPanel1;
  hand.Equip(Resources::Load<WeaponItem>("weapons/finch"));
  world.Run(1);
  hand.RefreshHud();
  EXPECT_EQ(hand.hudPanel->valueText->text, "Ready");
  const auto line = world.Create<HudTextLabel>();
  line->text = line->gameObject->AddComponent<Label>();
  world.Step();
  line->ShowEntry("Hold {0} to get there sooner", false, "Confirm");
  EXPECT_EQ(line->text->text, "Hold RETURN to get there sooner");
  hud->popup->ShowIcon(world.Spawn("great/ring/half-ring")->GetComponentInChildren<EnemyBase>());
  EXPECT_EQ(hud->popup->nameText->text, "HALF RING");
  Localizer::SetLanguage("German");
  // No step and no refresh comes between the change of language and these checks. The label has to
  // translate both its sentence and the name of the key in it, RETURN to EINGABE.
  EXPECT_EQ(hud->popup->nameText->text, "HALBRING");
  EXPECT_EQ(hand.hudPanel->valueText->text, "Bereit");
  EXPECT_EQ(line->text->text, "EINGABE halten: schneller da");
  // The language is set through a static call and not on this world, so it is put back for the
  // tests that follow. All checks above are EXPECT, so a failure doesn't skip this line.
  Localizer::SetLanguage("English");
}

TEST_F(Hud, NamesTheButtonOfWhateverHeHoldsByNow) {
  const auto line = world.Create<HudTextLabel>();
  line->text = line->gameObject->AddComponent<Label>();
  world.Step();
  line->ShowEntry("Hold {0} to get there sooner", false, "Confirm");
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  // X is pressed only to make the pad the device in use. The line then names the pad's own button
  // for "Confirm", which is another one.
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "X")->id, 1);
  world.Run(0.1f);
  EXPECT_EQ(line->text->text, "Hold A to get there sooner");
}

TEST_F(Hud, ThingsToFindWaitForTheirPlace) {
  const auto status = LevelStatusHud::Instance();
  std::vector<Ref<HudIconWidget>> entries;
  const int shown = status->maxShownEntries;
  for (int i = 0; i < shown + 2; ++i)
    entries.push_back(status->AddEntry()->GetComponentInChildren<HudIconWidget>());
  world.Step();
  EXPECT_EQ(status->overflowText->text, "+2");
  // Places are counted from 0, so entries[shown] is the first one that has to wait, and it is the
  // one that moves up when entries[0] leaves.
  EXPECT_FALSE(entries[shown]->gameObject->activeSelf());
  entries[0]->Dismiss();
  status->ShowChildren();
  EXPECT_TRUE(entries[shown]->gameObject->activeSelf());
  EXPECT_EQ(status->overflowText->text, "+1");
  entries[shown]->Dismiss();  // taken in the same frame
  world.Run(0.5f);
  // It is dismissed in the frame in which it appeared and must still go. activeInHierarchy also
  // holds when the entry around the widget is switched off instead of the widget.
  EXPECT_FALSE(entries[shown]->gameObject->activeInHierarchy());
}

TEST_F(Hud, CountsMachinesThatMoveApartFromThoseThatStay) {
  world.Spawn("great/ring/half-ring", {0, 1, 90});  // "4" beside its sign would be four of it
  for (const char* machine : {"runner/runner", "runner/hatchling", "dart/wisp", "lid/lid"})
    world.Spawn(Text("enemies/", machine), {0, 1, 90});
  world.Run(0.2f);
  const auto status = LevelStatusHud::Instance();
  // The runner, the hatchling, the wisp and the half ring make four that move. The sign is the
  // runner's although the half ring was there first. The lid alone is counted as one that stays.
  EXPECT_EQ(status->countAText->text, "4");
  EXPECT_EQ(status->countASign->sprite, Resources::Load<Sprite>("enemies/runner/sign"));
  EXPECT_EQ(status->countBText->text, "1");
  EXPECT_EQ(status->countBSign->sprite, Resources::Load<Sprite>("enemies/lid/sign"));
}

TEST_F(Hud, GathersEqualThingsInOneRow) {
  const auto status = LevelStatusHud::Instance();
  std::vector<Ref<HudIconWidget>> icons;
  for (const char* name : {"Bell", "Coffer", "Bell", "Bell"}) {
    icons.push_back(status->AddEntry()->GetComponentInChildren<HudIconWidget>());
    icons.back()->ShowName(name);
  }
  // Lists the visible rows in the order in which the icons were made, each as its title followed
  // by its number. A thing that is there once has no number.
  const auto rows = [&] {
    status->ShowChildren();
    std::string told;
    for (const auto& icon : icons)
      if (icon->gameObject->activeSelf() && !icon->dismissed)
        told += icon->titleText->text + icon->valueText->text + " ";
    return told;
  };
  EXPECT_EQ(rows(), "Bell3 Coffer ");
  icons[0]->Dismiss();
  // The row passes to the next Bell, icons[2]. That one was made after the Coffer, so it is now
  // listed behind it.
  EXPECT_EQ(rows(), "Coffer Bell2 ");
  icons[2]->SetValue(0.4f);  // has begun to count: a row of its own
  EXPECT_EQ(rows(), "Coffer Comes back40 % Bell ");
}

/// The bar showed the whole sign as well, four units high, and was hardly seen.
TEST_F(Hud, CountsWithABarBelowTheName) {
  const auto icon = LevelStatusHud::Instance()->AddEntry()->GetComponentInChildren<HudIconWidget>();
  icon->SetTextures(new Sprite);
  icon->SetValue(0.4f);
  // The sprite belongs to the icon alone; a bar that took it over would draw the sign again
  // instead of a plain strip.
  EXPECT_FALSE(icon->fillImage->sprite);
  EXPECT_FLOAT_EQ(icon->fillImage->FillAmount(), 0.4f);
}

/// In a large display few have room for their names, and the others went on counting beside their
/// plates.
TEST_F(Hud, CountsWithinThePlateOfAThingWithoutItsName) {
  const auto status = LevelStatusHud::Instance();
  status->maxNamedEntries = 1;
  std::vector<Ref<HudIconWidget>> icons;
  for (const float value : {0.1f, 0.4f, 0.7f}) {
    icons.push_back(status->AddEntry()->GetComponentInChildren<HudIconWidget>());
    icons.back()->SetValue(value);
  }
  world.Run(1);
  for (const auto& icon : icons) {
    const RectTransform& plate = *RectTransform::Of(*icon);
    // The picture takes a square as wide as the plate is high. What is left of the width must hold
    // the number.
    EXPECT_GT(plate.Width() - plate.Height(), icon->valueText->PreferredSize().x);
  }
}

TEST_F(Hud, NamesOneThingAfterTheOtherWhereTheirNamesHaveNoRoom) {
  const auto status = LevelStatusHud::Instance();
  status->maxNamedEntries = 1;
  player->SetupForMode(true, true);
  std::vector<Ref<HudIconWidget>> icons;
  for (const char* name : {"Carousel", "Bell", "Coffer", "Sun"}) {
    icons.push_back(status->AddEntry()->GetComponentInChildren<HudIconWidget>());
    icons.back()->ShowName(name);
  }
  const auto place = [](const Ref<HudIconWidget>& icon) {
    const auto corners = RectTransform::Of(*icon)->WorldCorners();
    return Rect(Vector2(corners[0]), Vector2(corners[2] - corners[0]));
  };
  std::vector<std::string> told;
  // The 30 frames below 0 let the list settle and aren't judged; 1200 frames follow.
  for (int frame = -30; frame < 20 * 60; ++frame) {
    // Called anew in each frame, so the Carousel keeps counting while the names take turns; it
    // still gets its turn, as the last one.
    icons[0]->Show(9, 0.5f);  // also without its name
    world.Step();
    if (frame < 0) continue;
    for (const auto& icon : icons) {
      const std::string& name = icon->titleText->text;
      // A name counts as told once it is more than half opaque, and only when it differs from the
      // one before. Two names seen together would add themselves by turns and spoil the list.
      if (icon->titleText->color.a > 0.5f && (told.empty() || told.back() != name))
        told.push_back(name);
      // Compares each pair of plates in each frame, as they might touch only while one grows and
      // another shrinks.
      for (const auto& other : icons)
        ASSERT_TRUE(icon == other || !place(icon).Overlaps(place(other))) << frame;
    }
  }
  EXPECT_THAT(told, testing::ElementsAre("Bell", "Coffer", "Sun", "Carousel"));
}

}  // namespace
}  // namespace halvorn
