// In a level, at the base, out of play; and how a level ends.

#include <algorithm>
#include <utility>

#include "engine/base/Log.h"
#include "engine/physics/CharacterController.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/ItemDisplayStand.h"

namespace halvorn {

// ---- Run and base ------------------------------------------------------------------------------

void PlayerCharacter::SetupForMode(bool run, bool force) {
  // runMode has to change before ApplyModeSettings, which picks its values by it. With force the
  // whole change is gone through even if the mode stays the same.
  if (run == runMode && !force) return;
  runMode = run;
  if (run)
    EnterRun();
  else
    EnterBase();
  ApplyModeSettings();
}

void PlayerCharacter::ApplyModeSettings() {
  if (!modeSettingsTarget) return;
  modeSettingsTarget->scattering = runMode ? runModeValueA : baseModeValueA;
  modeSettingsTarget->ambientIntensity = runMode ? runModeValueB : baseModeValueB;
}

void PlayerCharacter::SetPresenceObjectActive(bool active) {
  if (presenceObject) presenceObject->SetActive(active);
}

void PlayerCharacter::EnterRun() {
  motor->Controller()->stepOffset = GameSettings::Instance()->runModeStepOffset;
  // The character must be settled before SetTool below, which takes the tool from his definition.
  // If none was chosen, the first of the catalog serves.
  if (!characterDefinition) {
    const auto saves = SaveManager::Instance();
    const auto chosen = saves ? saves->FindRunDefinition() : nullptr;
    AssignProfile(chosen ? chosen : ContentCatalog::GetAll().front());
  }
  FirstEncounterTracker::MarkSeen("Run");
  SetPresenceObjectActive(false);
  loadout_.Take(*this);
  SetTool(characterDefinition->movementModifier);
  motor->SetProfileActive(PlayerState::kBase, false);
  if (const auto hud = HudManager::Instance()) hud->ShowCaptionGroupSlow();
  if (const auto marks = OffscreenIndicatorManager::Instance()) marks->UseInsetLayout();
  if (std::exchange(rerollStandsRequested, false)) RerollStands();
}

static void GiveHealth(PlayerCharacter& player, const ContentCatalog& character) {
  PlayerDamageHandler& body = *player.damageHandler;
  // The maximum is written over, so the bonuses of carried gadgets are added again: 100 points and
  // two gadgets of 10 give a maximum of 120, while health starts at 100.
  body.maxHealth = body.health = character.hitPoints;
  for (const WeaponController& holder : Alive(player.carriedItems))  // bought at the base before
    if (const auto gadget = holder.HeldGadget()) body.maxHealth += gadget->hitPointBonus;
}

void PlayerCharacter::EnterBase() {
  motor->Controller()->stepOffset = GameSettings::Instance()->baseModeStepOffset;
  if (const auto hud = HudManager::Instance()) hud->ClearCaptionGroup();
  if (const auto marks = OffscreenIndicatorManager::Instance()) marks->UseFullLayout();
  motor->SetProfileActive(PlayerState::kBase, true);
  // Comes before the models and the tool, because GetOwnSequence and toolHolder give what this
  // finds.
  RebuildItemSlots();
  for (const auto& slot : GetOwnSequence()) slot->SpawnHeldModel();
  if (toolHolder && toolHolder->HeldTool()) toolHolder->HeldTool()->ApplyToPlayer();
  DisableWeapons();
  if (const auto saves = SaveManager::Instance(); saves && !characterDefinition)
    GiveHealth(*this, *saves->FindLastCharacter());  // as whom he goes until he chooses
  hoverReplacesJump = true;                          // nobody jumps there
  keepDefaultJumpLimit = true;
}

/// What he has already shall not be offered to him.
void PlayerCharacter::RerollStands() {
  const auto reroll = [](ItemDisplayStand& stand) {
    stand.ResetVisible();
    stand.RollItem();
  };
  if (const auto anchor = PlayerStartAnchor::Instance())
    for (const auto& stand : anchor->GetComponentsInChildren<ItemDisplayStand>()) reroll(*stand);
  // Stands at the base are all rolled again, those of the level only if they hold one of his
  // starting items. This needs characterDefinition, which EnterRun has settled by then.
  const auto& own = characterDefinition->startingItems;
  const LevelManager& level = *LevelManager::Instance();
  for (ItemDisplayStand& stand : Alive(level.itemStands)) {
    // Kept from before the reroll, since ReplaceOffer needs the old item as well as the new.
    const Ref<ContentDefinition> before = stand.weapon;
    if (!before || !std::count(own.begin(), own.end(), stand.weapon)) continue;
    reroll(stand);
    if (level.levelChoice) level.levelChoice->ReplaceOffer(before, stand.GetShownItem());
  }
  if (const auto map = RunMapManager::Instance()) map->NoteOffer();
}

void PlayerCharacter::AssignProfile(Ref<ContentCatalog> character) {
  characterDefinition = character;
  GiveHealth(*this, *character);
  if (RunStatistics* run = RunInventory::CurrentStatistics()) {
    // While no time has passed, choosing one with 100 and then one with 80 leaves the single
    // sample 80. Later a sample is added only if the health differs from the last.
    if (run->elapsed == 0) run->healthSamples.clear();  // of whom he chose before
    const float health = damageHandler->health;         // from here on its line goes
    if (run->healthSamples.empty() || run->healthSamples.back().value != health)
      run->AddSample(health);
  }
  motor->speedScale = character->speedMultiplier;
}

void PlayerCharacter::HaltMotion() {
  EndPulls();
  hub->MotorThrottle.Set(Vector3::Zero);
  hub->Jump.Deactivate();
  hub->Stop.Send();
}

// True takes him out of play. That needs runMode, but coming back doesn't, so TearDownRunEnd can
// switch to the base first and call this afterwards.
void PlayerCharacter::SetActiveState(bool out) {
  if (out == outOfPlay) return;
  if (out && !runMode) return Log::Error("Who is in no level can't be taken out of it", this);
  if (out) {
    hub->LedgeClimb.Deactivate();
    HaltMotion();
  }
  // The rig state is switched off while he is out; rigState_ keeps its name, so that it can be
  // switched on again when he returns.
  if (rigState_ != PlayerState::kDefault) hub->Broadcast(rigState_, !out);
  hub->Broadcast(PlayerState::kOutOfPlay, out);
  if (const auto music = AudioStateController::Instance())
    out ? music->LeavePlay() : music->EnterPlay();
  if (out) {
    ReleaseTriggers();
    DisableWeapons();
  }
  // Has to change before EnableWeapons, which does nothing while outOfPlay is set.
  outOfPlay = out;
  if (!out) EnableWeapons();
  motor->gravityOff = flight_.IsHeldUp();
  const auto base = PlayerStartAnchor::Instance();
  const auto level = LevelManager::Instance();
  SetPresenceObjectActive(!out && base && base->showsPresence && level && level->timeRunning);
  RefreshCrosshairHidden();
}

// The old state is switched off before the new one goes on, except kDefault, for which no off is
// sent.
void PlayerCharacter::SetRigState(std::string_view name) {
  if (name == rigState_) return;
  if (rigState_ != PlayerState::kDefault) hub->Broadcast(rigState_, false);
  rigState_ = name;
  hub->Broadcast(rigState_, true);
}

// ---- The end of a level ------------------------------------------------------------------------

void PlayerCharacter::TearDownRunEnd() {
  if (IsDead()) damageHandler->ResetHealth();
  // Has to see what he brought from the level, before AssignDefaultSlotItems writes over the slots
  // and DropCarriedItems empties the list.
  RemoveSpentConsumables();
  if (LevelManager::Instance()->levelCleared) {
    damageHandler->Rest();
    if (const auto saves = SaveManager::Instance())
      saves->MarkRunInProgress();  // what he took after the last machine fell is his, too
  }
  RunResultsPresenter::MovePlayerToStandPoint();
  AssignDefaultSlotItems();
  SetupForMode(false, true);
  SetActiveState(false);
  // SetActiveState may just have turned the weapons on again, as it calls EnableWeapons when he
  // comes back into play.
  DisableWeapons();
  if (const auto music = AudioStateController::Instance()) {
    music->PlayEndMusic();
    music->StopAndPause();
  }
  DropCarriedItems();
  SetControlSuspended(false);
  flaggedItemCount = 0;
  ReturnedToBase.Raise();
  if (const auto hud = HudManager::Instance()) hud->ShowHud(0.5f);  // it went with the picture
  pendingOutcome = true;
  // The new player comes a frame later, so whoever called this still has the old one until then.
  StartCoroutine(BeginAnew());
}

Routine PlayerCharacter::BeginAnew() {
  co_await NextFrame();
  const auto level = LevelManager::Instance();
  // A level that is gone counts as not cleared, and then neither character nor health is carried
  // over.
  Replace(level && level->levelCleared);
}

void PlayerCharacter::PutDown(bool keepsCharacter) {
  // Spent items are looked for before the drop, since an emptied carriedItems would hide them.
  RemoveSpentConsumables();
  DropCarriedItems();
  Replace(keepsCharacter);
}

/// A new player takes his place. Only who goes on keeps his character and his wounds.
void PlayerCharacter::Replace(bool goesOn) {
  // Character and health are copied because the old player is destroyed at once. After that only
  // the copies and Instance() are used, which must give the new player as soon as Instantiate
  // returns.
  const auto last = Instance();
  const auto character = last->characterDefinition;
  const float health = last->damageHandler->health;
  DestroyImmediate(last->gameObject);
  // Levels come and go; he belongs to the scene of the base.
  if (const auto anchor = PlayerStartAnchor::Instance())
    SceneManager::SetActiveScene(anchor->gameObject->GetScene());
  Instantiate(GameSettings::Instance()->playerPrefab);
  Instance()->runMode = false;
  Instance()->RefreshCrosshairHidden();
  if (!goesOn || !character) return;
  Instance()->AssignProfile(character);
  // Comes after AssignProfile, which sets health to the full hitPoints: with 35 of 100 left, he
  // would otherwise go on with 100.
  Instance()->damageHandler->health = health;
}

}  // namespace halvorn
