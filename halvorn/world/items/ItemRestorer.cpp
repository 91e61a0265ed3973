/*
 * Brings collected items back one at a time, the latest first, and shows how far each has come. In
 * each frame the restorer looks for a newer unclaimed record, claims it, adds to its progress and
 * spawns the item when that reaches 1. The record is shared: it holds the progress, and its
 * claimer keeps two restorers off the same one. A WorldPercentText on the marker reads that
 * progress, while a line joins the restorer to the spot.
 */
#include "halvorn/world/items/ItemRestorer.h"

#include <algorithm>
#include <utility>

#include "engine/audio/AudioSource.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/effects/tints/PropertyBlockTint.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/world/items/ItemLinks.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ItemRestorer, FIELDS(markerPrefab, restoreTime, lineColour))
DESCRIBE(WorldPercentText, FIELDS(text, icon, iconColour, rendererColour, showPercent))

void ItemRestorer::Start() {
  item_ = GetComponent<WorldItem>();
  sound_ = GetComponent<AudioSource>();
}

std::shared_ptr<CollectedItemLink> ItemRestorer::FindLatest() const {
  std::shared_ptr<CollectedItemLink> latest;
  // Starts from the current record, so only something collected later can displace it: with one
  // from 50 in hand, 40 is passed over and 70 taken. Without one, -1 lets even a time of 0 count.
  float time = current_ ? current_->collectTime : -1;
  for (const auto& link : LevelAlertManager::Instance()->collectedItems) {
    if (link->claimer || !link->respawnPrefab || link->collectTime <= time) continue;
    time = link->collectTime;
    latest = link;
  }
  return latest;
}

void ItemRestorer::Update() {
  const bool works = Work();
  // Acts on a change alone; calling Play in each frame would start the sound over.
  if (!sound_ || sound_->isPlaying() == works) return;
  if (works)
    sound_->Play();
  else
    sound_->Stop();
}

bool ItemRestorer::Work() {
  if (!LevelAlertManager::Instance() || !LevelManager::CanAct()) return false;
  if (auto latest = FindLatest()) Claim(std::move(latest));
  if (!current_ || current_->claimer != Ref<Object>(this)) return false;
  if (item_) item_->Explain();  // he sees something come back, and the drum may be far off
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  const float rate = (difficulty ? difficulty->speedFactor : 1) * CheatCommands::promptFillFactor;
  // At a rate of 1 and a restoreTime of 60, each second adds 1/60; a rate of 2 cuts the wait to 30
  // s.
  const float progress = current_->progress + rate * Time::deltaTime / restoreTime;
  // Progress is held at 0.99 while the item would enclose the player, so it appears once he has
  // moved away.
  const bool waits = WorldItem::WouldEnclosePlayer(current_->position);
  current_->SetPromptValue(waits ? std::min(progress, 0.99f) : progress);
  if (current_->progress >= 1) Restore();
  // Restore has emptied current_ by now, so the sound stops in the same frame.
  return bool(current_);
}

void ItemRestorer::Claim(std::shared_ptr<CollectedItemLink> link) {
  if (current_) current_->Dismiss();
  current_ = std::move(link);
  current_->claimer = this;
  const auto item = current_->respawnPrefab->GetComponent<WorldItem>();
  if (current_->hudIcon && item) current_->hudIcon->ShowName(item->GetLocalizedName());
  if (!current_->markerObject) {
    const auto marker = Instantiate(markerPrefab, current_->containerAimPoint,
                                    Quaternion::Euler(current_->eulerAngles));
    const auto text = marker ? marker->GetComponent<WorldPercentText>() : nullptr;
    if (text) text->Show(current_, item ? item->icon : nullptr);
    current_->markerObject = text;
  }
  UpdateLine();
}

void ItemRestorer::Restore() {
  // Taken out first: the local pointer keeps the record alive, while UpdateLine below finds
  // nothing current and hides the line.
  const auto link = std::exchange(current_, nullptr);
  link->HidePrompt();
  LevelAlertManager::SpawnFromRecord(*link, false);
  SoundLibrary::PlayRestored(gameObject);
  UpdateLine();
}

void ItemRestorer::UpdateLine() {
  if (!line_) line_ = ItemLine::Spawn(transform, lineColour);
  if (!line_) return;
  line_->gameObject->SetActive(bool(current_));
  if (!current_) return;
  const Vector3 start = item_ && item_->containerSwitch
                            ? item_->containerSwitch->GetAimTransform()->Position()
                            : transform->Position();
  ItemLine::Place(*line_, start, current_->containerAimPoint);
}

void ItemRestorer::OnDestroy() {
  if (current_ && LevelManager::CanAct()) current_->Dismiss();
}

void WorldPercentText::Show(std::weak_ptr<CollectedItemLink> link, Ref<Sprite> what) {
  // Held weakly, so the sign doesn't keep the record alive; once that is gone, Update leaves the
  // text as it is.
  link_ = std::move(link);
  icon = what;
  sign_ = GetComponent<MapIconView>();
  if (!sign_ || !sign_->GetTint()) return;
  if (icon) sign_->SetIcon(icon->texture, iconColour);
  sign_->GetTint()->ShowExtras();
  sign_->GetTint()->SetExtrasColor(rendererColour);
}

void WorldPercentText::Update() {
  const auto link = link_.lock();
  if (!link || !showPercent) return;
  const int percent = TextFormat::PercentDone(link->progress);
  // Goes on only when the number has changed; shownPercent_ starts at -1, so a first 0 is shown as
  // well.
  if (std::exchange(shownPercent_, percent) == percent) return;
  const std::string shown = Text(percent, " %");
  if (text) text->text = shown;
  if (sign_) sign_->ShowText(shown);
}

}  // namespace halvorn
