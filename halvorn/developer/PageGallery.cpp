/*
 * Walks through the HUD, the captions, the menus and the results in one coroutine, with made-up
 * contents so that each page has something to show. A page stays for secondsPerPage, and captions,
 * pause page, menu and item panel are put away before the next step. FillHud runs before the first
 * wait and FillRun right before the results open. It needs a scene in which the level, the player
 * and the HUD exist.
 */
#include "halvorn/developer/PageGallery.h"

#include <cmath>

#include "engine/base/Text.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/results/RunStatsScreen.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(PageGallery, FIELDS(secondsPerPage))

void PageGallery::Start() { StartCoroutine(Show()); }

Routine PageGallery::Show() {
  // A frame for the other components of the scene to start; the singletons below are used without
  // a check.
  co_await NextFrame();
  choice_ =
      std::make_shared<ContentRoller>(3, 2, Resources::Load<FloorDefinition>("levels/floor-2"),
                                      Resources::Load<RewardDefinition>("levels/orchard"));
  // Only a bare pointer is handed over; choice_ keeps the object alive while the gallery runs.
  LevelManager::Instance()->levelChoice = choice_.get();
  FillHud();
  // Real time, because a wait in game time would never end if a page stopped the clock.
  co_await RealSeconds(secondsPerPage);
  const auto captions = OverlayCaptionPanel::Instance();
  captions->queuedImage = Resources::Load<Sprite>("great/ball/sign");
  for (const char* caption : {"introduction-dash", "met-ball"}) {
    // A reference into the profile, while `before` is a copy. Writing the copy back right after
    // ShowOverlay, and not after the wait, takes out whatever the call has added.
    auto& told = SaveManager::Instance()->profile.seenEncounterNames;
    const std::vector<std::string> before = told;
    captions->ShowOverlay(Resources::Load<CaptionSequence>(Text("captions/", caption)),
                          std::string_view(caption) == "met-ball", true);
    told = before;  // or nobody would tell it when it counts
    co_await RealSeconds(secondsPerPage);
  }
  captions->ResetPanels();
  const auto hud = HudManager::Instance();
  hud->SetMenuInputBlocking();
  co_await RealSeconds(secondsPerPage);
  // The pause page has to go before the menu opens, or the two would lie over each other.
  hud->pausePage.Close();
  MenuScreenSet::Instance()->Open();
  co_await RealSeconds(secondsPerPage);
  MenuScreenSet::Instance()->Back();
  hud->itemInfoPanel->ShowItem(Resources::Load<WeaponItem>("weapons/cicada"), 1, {});
  co_await RealSeconds(secondsPerPage);
  hud->itemInfoPanel->Back();
  // Before the page opens, so that the numbers are there when it does.
  FillRun();
  RunStatsScreen::Instance()->Open();
  co_await RealSeconds(secondsPerPage);
}

void PageGallery::FillHud() {
  const auto hud = HudManager::Instance();
  const auto player = PlayerCharacter::Instance();
  const char* const kWeapons[] = {"weapons/flock", "weapons/heron", "weapons/finch"};
  for (int i = 0; i < 3; ++i)
    player->GetEquipSlot(i)->Equip(Resources::Load<WeaponItem>(kWeapons[i]));
  // Slots count from 0, so this is the heron in the middle.
  player->GetEquipSlot(1)->SetAmmo(2);
  hud->gadgetPanel->ShowFull();
  hud->gadgetPanel->SetNameText("LURE");
  hud->gadgetPanel->SetValueTextWithSuffix(2, 3);
  for (int i = 0; i < 2; ++i) {
    const auto panel = hud->itemSlotPanels.at(i);
    panel->ShowFull();
    panel->SetCountText(static_cast<float>(i + 1), 1);
  }
  hud->SpawnUiElement("The way to the lift is open", false, 60, false);
  hud->SpawnTextPrompt()->SetText("Open");
  hud->SpawnMarkerUnderParent()->SetText("Pull the lever");
  hud->SpawnPlainPrompt()->SetText("Barred until the alarm ends");
  // The three entries show 0.1, 0.4 and 0.7, so that different fillings can be compared.
  for (int i = 0; i < 3; ++i)
    LevelStatusHud::Instance()->AddEntry()->GetComponent<HudIconWidget>()->SetValue(0.3f * i +
                                                                                    0.1f);
  player->flaggedItemCount = 2;
}

void PageGallery::FillRun() {
  RunRecord* run = SaveManager::CurrentRun();
  // Without a current run nothing is filled in, and the results open with what they have.
  if (!run) return;
  run->floor = 4;
  run->playTime = 1125;
  // Cleared before anything is set, so that no numbers of an earlier run mix with these.
  run->statistics = {};
  run->statistics.lastAttacker = "Crested Marksman";
  run->statistics.advice = "Fires five shots, and its line keeps following you. Hide.";
  run->statistics.AddToCounter(640);
  for (int i = 0; i < 40; ++i) {
    // Moved on first: the event times are copied from it, and AddSample is given no time of its
    // own. The last step is at 39 * 28 = 1092, a little before the playTime of 1125.
    run->statistics.elapsed = static_cast<float>(i) * 28;
    // Leaves out 1, 4, 7 and so on up to 37, so 27 of the 40 steps have an event, with uneven
    // gaps.
    if (i % 3 != 1) run->statistics.eventTimes.push_back(run->statistics.elapsed);
    // A wave around 6 that stays between 2 and 10.
    run->statistics.AddSample(Mathf::Max(6 + 4 * std::sin(static_cast<float>(i) * 0.7f), 0.0f));
  }
}

}  // namespace halvorn
