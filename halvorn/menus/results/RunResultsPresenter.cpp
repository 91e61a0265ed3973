/*
 * Runs the board between levels: it raises and lowers it, shows one of its groups at a time,
 * writes what a choice offers and slides the map under a fixed point before the player.
 * ShowOutcome raises the board and CloseBoard sends it back; isShown_ records which of the two
 * came last. An offer comes in through BuildStatLines or ShowOnlyWay, is kept in choice_ and
 * written by WriteOffer, which Translate calls again when the language changes. The place of the
 * map follows from BoardOffset, whose negative is the local position of boardRoot.
 */
#include "halvorn/menus/results/RunResultsPresenter.h"

#include <algorithm>
#include <cmath>

#include "engine/animation/Animator.h"
#include "engine/base/Language.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/menus/results/TextStyleSettings.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/RewardItemView.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

RECORD(ModifierLine, title, value, ring, sign)
DESCRIBE(RunResultsPresenter,
         FIELDS(boardRoot, floorArcs, standPoint, viewReference, pointer, mapMarker, choicesGroup,
                levelResultsGroup, eventGroup, entryGroup, boardAnimator, choicePanelAnimator,
                slideEasing, detailsGroup, detailsLayout, levelLabel, rewardTitle, description,
                contentName, contentCount, totals, modifierLines, healingCount, machineCount,
                guardCount, contentIconTemplate, weaponIconTemplate))

namespace {

// Seconds. Only the group that comes in waits, so the one that goes has a head start of 0.05 of
// its 0.15.
constexpr float kFade = 0.15f, kFadeDelay = 0.05f;
constexpr Vector3 kFirstPoint{0, -3.25f, 0};  // before the first column is reached
constexpr Vector3 kBesideMap{20, 0, 0};
constexpr Vector3 kAboveMap{0, 15, 0};  // during the introduction
constexpr float kBelowNode = 0.75f;

}  // namespace

// ---- What it shows -----------------------------------------------------------------------------

void RunResultsPresenter::ShowOutcome(Outcome outcome) {
  // The sound belongs to the raising of the board. Another outcome while it is up finds isShown_
  // already set and stays silent until CloseBoard clears it.
  if (!std::exchange(isShown_, true))
    SoundEventManager::PostEventDelayed("Outcome", TextStyleSettings::Instance()->outcomeSoundDelay,
                                        boardAnimator->gameObject);
  boardAnimator->SetTrigger("Show");
  // Each comparison gives 0 or 1, so exactly one of these three groups is seen, at once and
  // without the fade that FadeTo makes.
  choicesGroup->SetAlpha(outcome == Outcome::Choices);
  levelResultsGroup->SetAlpha(outcome == Outcome::Level);
  eventGroup->SetAlpha(outcome == Outcome::Event);
  entryGroup->SetAlpha(0);
  detailsGroup->SetAlpha(0);  // until something is chosen
  // The pointer starts from the way the lift faces now; zero seconds sets it without a turn.
  RotatePointer(PlayerStartAnchor::Instance()->transform->EulerAngles().y, 0);
  // The board of a level counts what it pays, and what he has then.
  if (outcome != Outcome::Level) HudManager::Instance()->ShowCoins(1);
}

// Leads from whichever group is seen to the choices, and brings up the coins that ShowOutcome left
// out for a level.
void RunResultsPresenter::BeginRoutine() {
  FadeTo(choicesGroup);
  HudManager::Instance()->ShowCoins(1);
}

void RunResultsPresenter::CloseBoard() {
  boardAnimator->SetTrigger("Hide");
  // From here Translate leaves the offer alone and the next ShowOutcome sounds again. IsSeen still
  // holds as long as the animator is in transition.
  isShown_ = false;
  HudManager::Instance()->HideCoins(1);
  if (PresentationSequencer::IsSpecialLevelKind()) return;
  PlayerCharacter::Instance()->InvokeAfterDelay(0.5f);
}

bool RunResultsPresenter::IsSeen() const { return isShown_ || boardAnimator->IsInTransition(); }

void RunResultsPresenter::FadeTo(Ref<CanvasGroup> shown) {
  // All four groups get a fade, so the caller needn't know which one was seen before.
  for (const auto& group : {choicesGroup, levelResultsGroup, eventGroup, entryGroup}) {
    const bool isShown = group == shown;
    TweenUtility::FadeCanvasGroupDelayed(this, group, kFade, isShown ? kFadeDelay : 0, isShown);
  }
}

void RunResultsPresenter::ShowChoicePanel() {
  if (!std::exchange(isPanelShown_, true)) choicePanelAnimator->SetTrigger("Show");
}
// Goes by ShowOffer and not by BuildStatLines, so no caption is told. The flag is set without the
// "Show" trigger, because the panel goes straight to its chosen look; without the flag
// HideChoicePanel would do nothing later.
void RunResultsPresenter::ShowOnlyWay(Ref<ContentRoller> choice) {
  ShowOffer(choice);
  isPanelShown_ = true;
  KeepChosen();
}
// Leaves isPanelShown_ as it is, so HideChoicePanel can still put the panel away afterwards.
void RunResultsPresenter::KeepChosen() { choicePanelAnimator->SetTrigger("Choose"); }
void RunResultsPresenter::HideChoicePanel() {
  if (std::exchange(isPanelShown_, false)) choicePanelAnimator->SetTrigger("Hide");
}

/// In a ring beside its word; what there is none of isn't spoken of.
static void ShowCount(Label& number, int count) {
  number.text = Text(count);
  // The number must lie two levels below the object that holds the whole entry, as that is what is
  // switched. A count of zero or less hides it.
  number.transform->Parent()->Parent()->gameObject->SetActive(count > 0);
}

/// Deep floors hold more than a row has room for: it becomes smaller as a whole.
static void FitRow(const HorizontalLayoutGroup& row) {
  const auto place = RectTransform::Of(row);
  // Measured in the parent's units, so a row that was made smaller before gives the same room
  // again. A width of 600 that needs 800 gets scale 0.75 and width 800; the next call finds 800 *
  // 0.75 = 600.
  const float room = place->Width() * place->LocalScale().x;
  // Capped at 1: a short row isn't blown up.
  const float scale = std::min(room / row.PreferredSize(Axis::Horizontal), 1.0f);
  place->SetLocalScale(Vector3::One * scale);
  place->SetSize(Axis::Horizontal, room / scale);
  LayoutRebuilder::ForceRebuildLayoutImmediate(*place);
}

void RunResultsPresenter::BuildStatLines(Ref<ContentRoller> choice) {
  ShowOffer(choice);
  ShowCaption(*choice);
}

void RunResultsPresenter::ShowOffer(Ref<ContentRoller> choice) {
  choice_ = choice;
  WriteOffer();
  // After the texts, whose sizes it needs, and before the group is seen, so that the new offer
  // doesn't appear in the old layout.
  LayoutRebuilder::ForceRebuildLayoutImmediate(*detailsLayout);
  detailsGroup->SetAlpha(1);
}

void RunResultsPresenter::Translate() {
  // CloseBoard keeps choice_, so a choice alone doesn't mean that somebody can read it.
  if (isShown_ && choice_) WriteOffer();
}

void RunResultsPresenter::WriteOffer() {
  const Ref<const ContentRoller> choice = choice_;
  levelLabel->text = Format(Localizer::Translate("Floor {0}"), choice->floor);
  rewardTitle->text = choice->content->Title();
  description->text = choice->content->Description();
  ShowCount(*machineCount, choice->CountMachines());
  ShowCount(*healingCount, choice->entryBonus);
  ShowCount(*guardCount, choice->spawnCounts[2]);
  totals->text = Format(Localizer::Translate("{0} weapons and gadgets"), choice->TotalPicks());

  std::vector<Ref<Sprite>> weapons;
  // An icon that isn't a Sprite comes out of the cast as null and still takes a place in the row.
  for (const WeaponItem& weapon : Alive(choice->fixedWeapons))
    weapons.push_back(dynamic_cast<Sprite*>(weapon.Icon().Get()));
  ShowIcons(weaponIcons_, weaponIconTemplate, weapons);
  WriteList(choice->entries);

  // The lines are fixed objects on the board, filled from the top. With three lines and one
  // modifier, the first is written and the other two are switched off.
  for (std::size_t i = 0; i < modifierLines.size(); ++i) {
    const ModifierLine& line = modifierLines[i];
    const bool isSet = i < choice->modifiers.size();
    line.title->transform->Parent()->gameObject->SetActive(isSet);
    if (!isSet) continue;
    line.title->text = choice->modifiers[i].description;
    // The cast drops the fraction: 12.9 is shown as 12.
    line.value->text = TextFormat::FormatNonZero(static_cast<int>(choice->modifiers[i].reward));
    line.sign->sprite = choice->modifiers[i].Sign();
    line.sign->gameObject->SetActive(bool(line.sign->sprite));
    line.ring->gameObject->SetActive(!line.sign->sprite);
  }
}

/// The things to find there. What the level is about comes first.
void RunResultsPresenter::WriteList(std::vector<ContentEntry> entries) {
  // The entries are a copy, so the sorting below doesn't touch the order in the choice. This
  // number counts duplicates, while the names further down are given once.
  contentCount->text =
      Format(Localizer::Translate("{0} things to find"), static_cast<int>(entries.size()));
  const auto order = [](const ContentEntry& entry) {
    const int kind = entry.kind == WorldItemKind::Machine ? -1 : static_cast<int>(entry.kind);
    return std::pair<int, std::string_view>(kind, entry.nameKey);  // equal things side by side
  };
  // Stable, so entries of the same kind and name keep the order in which they came.
  std::stable_sort(entries.begin(), entries.end(),
                   [&](const auto& a, const auto& b) { return order(a) < order(b); });
  std::vector<Ref<Sprite>> icons;
  std::string great, finds;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    icons.push_back(entries[i].icon);
    // Looks only at the neighbour before, which is enough because the sorting put equal names of a
    // kind together. Keys A, A, B give three icons but the words for A and B once each.
    if (i > 0 && entries[i].nameKey == entries[i - 1].nameKey) continue;
    std::string& names = entries[i].kind == WorldItemKind::Machine ? great : finds;
    names += Text(names.empty() ? "" : ", ",
                  Localizer::Translate(entries[i].nameKey, Localizer::kThings));
  }
  // What is asked for below speaks of them.
  if (!finds.empty()) finds = Format(Localizer::Translate("Finds: {0}"), finds);
  contentName->text = finds;
  if (!great.empty()) {
    const std::string titled = Format(Localizer::Translate("Great machine: {0}"), great);
    // Deep floors have so much that it would run into what is asked for.
    for (const std::string& text :
         {Text(titled, "\n", finds), Text(titled, ". ", finds), Text(great, ". ", finds)}) {
      // The label has to hold the text before it can be measured. The versions get shorter:
      // heading on its own line, heading in the same line, no heading. If none fits, the last one
      // stays.
      contentName->text = text;
      if (contentName->PreferredSize().y <= RectTransform::Of(*contentName)->Height()) break;
    }
  }
  ShowIcons(contentIcons_, contentIconTemplate, icons);
  // Only after ShowIcons, since the width the row asks for depends on the icons that are in it
  // now.
  if (const auto row = contentIconTemplate->GetComponentInParent<HorizontalLayoutGroup>())
    FitRow(*row);
}

void RunResultsPresenter::ShowIcons(std::vector<Ref<Image>>& icons, Ref<Image> pattern,
                                    const std::vector<Ref<Sprite>>& sprites) {
  for (Image& icon : Alive(icons)) HierarchyUtility::DestroyUnseen(icon.gameObject);
  icons.clear();
  // The pattern lies in the row itself and would count as an icon. Its copies are switched on one
  // by one once they have their sprite.
  pattern->gameObject->SetActive(false);
  const Ref<Transform> row = pattern->transform->Parent();
  for (const Ref<Sprite>& sprite : sprites) {
    const auto icon = Object::Instantiate(pattern, row);
    icon->sprite = sprite;
    icon->gameObject->SetActive(true);
    icons.push_back(icon);
  }
  // Gives the row its new layout at once instead of later in the frame, so that it can be measured
  // right after this call.
  LayoutRebuilder::ForceRebuildLayoutImmediate(*RectTransform::Of(*row));
}

void RunResultsPresenter::ShowCaption(const ContentRoller& choice) {
  RunRecord& run = SaveManager::Run();
  // Returns before the flag is set, so a caption that is held back by another one can still come
  // with a later choice on this floor.
  if (run.floorCaptionShown || run.runOver || OverlayCaptionPanel::Instance()->IsOverlayActive())
    return;
  // Set before a list is picked: an empty list also counts as told.
  run.floorCaptionShown = true;
  const auto captions = CaptionSettings::Instance();
  const auto tracker = FirstEncounterTracker::Instance();
  const CaptionList& first = captions->firstFloorList;
  // Whoever has never chosen is told how, on whichever floor that is.
  const bool isNew = !first.empty() && !tracker->HasSeen(first.front());
  // A newcomer and the first floor get the first list, whatever the choice is. On floor 3, with
  // that list begun, leadFromPool decides between the other two.
  CaptionList list = isNew || run.floor == 1 ? first
                     : choice.leadFromPool   ? captions->flaggedChoiceList
                                             : captions->plainChoiceList;
  if (list.empty()) return;
  if (!tracker->HasSeen(list.front())) return tracker->Show(list.front());
  // The list is a copy, so the settings keep their first caption.
  list.erase(list.begin());  // he knows by now
  tracker->ShowRandom(list, true);
}

// ---- Where it lies -----------------------------------------------------------------------------

Vector3 RunResultsPresenter::BoardOffset() {
  const RunRecord& run = SaveManager::Run();
  // The root goes to the negative of this: a run that is over puts the map at x -20, where
  // PlaceLeft puts it, and a finished segment at 20, where PlaceRight does.
  if (run.runOver) return kBesideMap;
  if (run.segmentComplete) return -kBesideMap;
  const auto map = RunMapManager::Instance();
  // What he has selected comes first, then the node he chose one step earlier. With neither, the
  // map rests at kFirstPoint.
  Ref<RewardItemView> node = map->SelectedNode();
  if (!node) node = map->ChosenNode(run.IndexInSegment() - 1);
  // A node at (6, 2, 0) gives (6, 1.25, 0), so the root goes to (-6, -1.25, 0) and the node ends
  // 0.75 above the point before the player.
  return node ? node->transform->LocalPosition() - Vector3::Up * kBelowNode : kFirstPoint;
}

float RunResultsPresenter::SlideDuration() {
  return PresentationSequencer::IsSpecialLevelKind() ? 4 : 2.5f;
}

/// The map's arcs are so wide that they reach across the board from beside it. They would leap when
/// the next map comes from the other side.
void RunResultsPresenter::Update() {
  const float aside = std::abs(boardRoot->LocalPosition().x) / kBesideMap.x;
  // Full until the map is halfway aside, then down to nothing: at x 15 aside is 0.75 and the alpha
  // 0.5, at 20 it is 0.
  floorArcs->SetAlpha(2 - 2 * aside);
}

void RunResultsPresenter::PlaceForMode() {
  const bool isIntroduction = PresentationSequencer::IsSpecialLevelKind();
  // An introduction starts 15 higher than the place SlideToOffset aims for, so that the slide
  // brings the map down.
  boardRoot->SetLocalPosition((isIntroduction ? kAboveMap : Vector3()) - BoardOffset());
}
void RunResultsPresenter::PlaceRight() { boardRoot->SetLocalPosition(kBesideMap); }
void RunResultsPresenter::PlaceLeft() { boardRoot->SetLocalPosition(-kBesideMap); }

Ride<Vector3> RunResultsPresenter::SlideToOffset(float seconds) const {
  // The goal is worked out now. If the selection changes afterwards, a new ride is needed to
  // follow it.
  return {boardRoot->gameObject,
          -BoardOffset(),
          {.duration = seconds, .easing = slideEasing, .local = true}};
}

Vector2 RunResultsPresenter::MarkerAnchoredPosition() {
  // Moves the marker as well as reading it. The result is in the root's own space, so it stays
  // right for the map while the board slides.
  mapMarker->SetPosition(pointer->Position());
  return Vector2(boardRoot->InverseTransformPoint(mapMarker->Position()));
}

void RunResultsPresenter::RotatePointer(float yaw, float seconds) {
  // A yaw about the upright axis becomes a turn about the board's z axis: yaw 90 leaves the
  // pointer unturned, yaw 0 turns it by -90.
  const Quaternion target = Quaternion::Euler({0, 0, yaw - 90});
  if (seconds <= 0) return pointer->SetLocalRotation(target);
  StartCoroutine(TweenUtility::RotateLerpRoutine(pointer->gameObject, target, true, false, seconds,
                                                 Easing::InOutCubic));
}

void RunResultsPresenter::MovePlayerToStandPoint() {
  const auto board = Instance();
  PlayerCharacter::Instance()->TeleportToTransform(board->standPoint, board->viewReference);
}

void RunResultsPresenter::FocusPlayerOnBoard(float seconds) {
  PlayerCharacter::Instance()->FocusOnTargetAndLock(seconds, standPoint, viewReference);
}

}  // namespace halvorn
