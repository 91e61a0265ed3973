/*
 * Runs the card at the start of a level as a state machine that Update steps once a frame:
 * Waiting, PoppingIn, Moving, PoppingOut, then Hidden, or Waiting again when a fight cut it short.
 * Begin hands a caption to FirstEncounterTracker, whose KeySeen event is answered by
 * OnEncounterKey, which sets target_. MoveView flies viewPosition and viewSize there, and
 * MapViewCamera draws from these two. nextTime_ serves Waiting and Moving in turn, so entering
 * either has to set it anew.
 */
#include "halvorn/hud/map/AnimatedEntryScreen.h"

#include <algorithm>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/input/InputPlayer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/effects/tints/IconAtlas.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(AnimatedEntryScreen,
         FIELDS(card, scaleSpeed, showDelay, moveDelay, moveSpeed, stayTime, arrivedSize, sizeRate,
                frameImage, travellingColour, arrivedColour, travellingWidth, arrivedWidth,
                thingSign, thingImage, badge, countText),
         CALLS(HideImmediate))

namespace {

/// What a caption tells of, by the key that it marks.
struct Subject {
  std::string_view key;
  WorldItemKind kind;
};
constexpr Subject kSubjects[] = {
    {"Met_Objective", WorldItemKind::Objective}, {"Met_BeamGuard", WorldItemKind::BeamGuard},
    {"Met_Spawner", WorldItemKind::Spawner},     {"Met_Sedative", WorldItemKind::Sedative},
    {"Met_Tethers", WorldItemKind::Tethers},     {"Met_Restorer", WorldItemKind::Restorer},
    {"Met_Illusion", WorldItemKind::Illusion},   {"Met_Substitute", WorldItemKind::Substitute},
    {"Met_Plain", WorldItemKind::Plain},         {"Met_Sealer", WorldItemKind::Sealer},
    {"Met_Marker", WorldItemKind::Marker},       {"Met_Shuffler", WorldItemKind::Shuffler},
    {"Met_Blind", WorldItemKind::Blind},         {"Met_Machine", WorldItemKind::Machine},
    {"Met_Level", WorldItemKind::None},
};

}  // namespace

void AnimatedEntryScreen::Awake() {
  SingletonBehaviour::Awake();
  // The same resting state as after HideImmediate, set by hand because that one returns at once
  // while state_ is Hidden, as it is from the start.
  SetScale(0.001f);
  card->SetActive(false);
  SetFramed(true);
  FirstEncounterTracker::KeySeen.AddListener(Bind<&AnimatedEntryScreen::OnEncounterKey>(this));
  LevelManager::LevelReady.AddListener(Bind<&AnimatedEntryScreen::OnLevelReady>(this));
  PlayerCharacter::LevelEnded.AddListener(Bind<&AnimatedEntryScreen::HideImmediate>(this));
}

void AnimatedEntryScreen::SetScale(float scale) {
  card->transform->SetLocalScale({scale, scale, 1});
}

// ---- When --------------------------------------------------------------------------------------

/// The player stands in the level, and may look about.
bool AnimatedEntryScreen::HasArrived() const {
  const auto player = PlayerCharacter::Instance();
  const auto loader = SceneLoader::Instance();
  const auto board = RunResultsPresenter::Instance();
  return player && player->HasCurrentRoom() && !player->outOfPlay && LevelManager::CanAct() &&
         !(loader && loader->isLoading) && !(board && board->IsShown());
}

constexpr float kCalm = 2;  // seconds without a fight, before it comes

/// Somebody is after him, or has hit him.
static bool IsAttacked() {
  constexpr float kJustNow = 1;  // seconds
  const auto player = PlayerCharacter::Instance();
  const auto health = player ? player->GetComponent<PlayerDamageHandler>() : nullptr;
  // A lastHitTime of zero counts as no hit at all. Without that test, half a second into the game
  // 0.5 < 0 + 1 would pass for an attack.
  if (health && health->lastHitTime > 0 && Time::time < health->lastHitTime + kJustNow) return true;
  return std::ranges::any_of(LevelManager::Instance()->trackers, [](const auto& tracker) {
    const auto body = tracker ? tracker->ownBody : nullptr;
    return body && body->indicatorAnchor && body->indicatorAnchor->IsFighting();
  });
}

void AnimatedEntryScreen::OnLevelReady() {
  levelReady_ = true;
  IconAtlas::Instance().Pack();  // later the picture would halt for a moment
}

void AnimatedEntryScreen::Update() {
  // The flag outlasts LevelReady until the player has arrived. It is cleared even if teaching
  // keeps the card away, so the card doesn't turn up late.
  if (levelReady_ && HasArrived()) {
    levelReady_ = false;
    if (!PresentationSequencer::IsTeaching()) ShowNextEntry();  // one thing at a time
  }
  // Nobody looks for anything when the level is over.
  if (!LevelManager::CanAct() && state_ != State::Hidden)
    state_ = card->activeSelf() ? State::PoppingOut : State::Hidden;
  switch (state_) {
    case State::Hidden:
      return;
    case State::Waiting:
      return Begin();
    case State::PoppingIn:
      return PopIn();
    case State::PoppingOut:
      return PopOut();
    case State::Moving:
      CountMachines();
      if (Time::time > nextTime_) MoveView();
      if (!MayGo()) return;
      state_ = State::PoppingOut;
      constexpr float kRead = 2;  // seconds
      // It comes back if a fight takes it within two seconds of the view's start: with nextTime_
      // at 10, one seen at 11.5 brings it back, one at 12.5 doesn't. A button pressed without a
      // fight dismisses it for good.
      comesBack_ = Time::time < nextTime_ + kRead && IsAttacked();
  }
}

void AnimatedEntryScreen::ShowNextEntry() {
  Choose();
  state_ = State::Waiting;
  nextTime_ = Time::time + showDelay;
  CentreOnLevel();
}

/// The place or one of its things, whichever the player hasn't met; a great machine before all
/// others.
void AnimatedEntryScreen::Choose() {
  // What has been met gives no caption, so pending holds just what is new. If it stays empty,
  // chosen_ has neither caption nor item, and the card shows the level alone.
  const auto captions = FirstEncounterTracker::Instance();
  std::vector<Entry> pending;
  const auto choice = LevelManager::Instance()->levelChoice;
  if (captions && choice && choice->content)
    if (const auto place = captions->FirstUnseen(choice->content->firstEncounterSet))
      pending.push_back({place, {}});
  for (WorldItem& item : Alive(LevelManager::Instance()->worldItems)) {
    const auto caption =
        captions ? captions->FirstUnseen(item.firstEncounterSet) : Ref<CaptionSequence>();
    if (!caption) continue;
    if (item.IsGreatMachine()) {
      pending = {{caption, &item}};
      if (const auto panel = OverlayCaptionPanel::Instance()) panel->queuedImage = item.icon;
      break;
    }
    pending.push_back({caption, &item});
  }
  chosen_ = pending.empty() ? Entry() : pending[looks_.Range(0, static_cast<int>(pending.size()))];
}

/// It waits for a quiet moment, and so does what is new; only a great machine is told of at once.
void AnimatedEntryScreen::Begin() {
  if (Time::time <= nextTime_) return;
  showDelay = 0;
  // An empty item can also mean that the caption is about the place; that one is drawn anew as
  // well, and may give way to a thing.
  if (chosen_.caption && !chosen_.item) Choose();  // a thing may have been broken meanwhile
  const auto captions = OverlayCaptionPanel::Instance();
  // Taken before ShowOnce, so the card's own caption doesn't make it busy. Once that is handed
  // over chosen_.caption is empty, and just a fight can hold the card back.
  const bool isBusy = IsAttacked() || (chosen_.caption && captions && captions->IsOverlayActive());
  if (!isBusy || (chosen_.item && chosen_.item->IsGreatMachine()))
    if (const auto caption = std::exchange(chosen_.caption, {}))
      FirstEncounterTracker::Instance()->ShowOnce(caption);
  // Asks again after kCalm: busy at 20, it looks next once 22 is past.
  if (isBusy)
    nextTime_ = Time::time + kCalm;
  else
    state_ = State::PoppingIn;
}

void AnimatedEntryScreen::PopIn() {
  const auto level = LevelManager::Instance();
  // The first frame: the view starts over the player, as near as over a thing. A target set while
  // the card was waiting is kept if its caption is still open.
  if (!card->activeSelf()) {
    viewPosition = PlayerCharacter::Instance()->transform->Position();
    viewSize = arrivedSize;
    const auto captions = OverlayCaptionPanel::Instance();
    if (!captions || !captions->IsOverlayActive()) CentreOnLevel();  // what it waited for is told
    card->SetActive(true);
    badge->SetActive(!level->ItemsOf(WorldItemKind::Illusion).empty());
  }
  CountMachines();
  const float scale =
      Mathf::Min(card->transform->LocalScale().x + scaleSpeed * Time::deltaTime, 1.f);
  SetScale(scale);
  if (scale < 1) return;
  state_ = State::Moving;
  nextTime_ = Time::time + moveDelay;
  quietSince_ = nextTime_;
}

void AnimatedEntryScreen::CountMachines() {
  countText->text = Text(LevelManager::Instance()->MachinesLeft());
}

void AnimatedEntryScreen::PopOut() {
  const float scale = card->transform->LocalScale().x - scaleSpeed * Time::deltaTime;
  if (scale > 0) return SetScale(scale);
  HideImmediate();
  if (!std::exchange(comesBack_, false)) return;
  state_ = State::Waiting;
  nextTime_ = Time::time + kCalm;
}

// Also called when the level ends, in whatever state. A hidden card is left alone, and one that is
// merely Waiting is cancelled.
void AnimatedEntryScreen::HideImmediate() {
  if (state_ == State::Hidden) return;
  SetMoving(false);
  SetScale(0.001f);
  card->SetActive(false);
  state_ = State::Hidden;
  SetFramed(true);
}

/// All is said and seen, or he has better things to do.
bool AnimatedEntryScreen::MayGo() const {
  if (Time::deltaTime == 0) return false;  // whoever clicks in a menu hasn't fired
  for (const std::string_view action : {"Fire1", "Fire2", "Fire3", "Fire4"})
    if (InputManager::Player()->GetButtonDown(action)) return true;
  // Zero in quietSince_ means that a flight or a caption is still on. At the default stayTime,
  // quiet since 30 lets the card go after 33.
  return IsAttacked() || (quietSince_ != 0 && Time::time > quietSince_ + stayTime);
}

// ---- Where to ----------------------------------------------------------------------------------

void AnimatedEntryScreen::OnEncounterKey(const std::string& key) {
  const auto subject = std::ranges::find(kSubjects, key, &Subject::key);
  if (subject != std::end(kSubjects) && state_ != State::Hidden) FocusOnKind(subject->kind);
}

void AnimatedEntryScreen::CentreOnLevel() {
  const auto& rooms = LevelManager::Instance()->levelRooms;
  if (rooms.empty()) return;
  target_ = LevelManager::Instance()->AverageRoomPosition();
  travelSize_ = 0;
  // The radius of a circle round target_ that takes in the halls whole: distance of the centre
  // plus half the diagonal. A hall 60 metres off with extents of 30 by 40 needs 60 + 50 = 110.
  for (const Room& room : Alive(rooms)) {
    const Bounds& hall = room.cachedBounds;
    travelSize_ = Mathf::Max(travelSize_, SpatialMath::Flatten(hall.center - target_).Magnitude() +
                                              SpatialMath::Flatten(hall.extents).Magnitude());
  }
  centred_ = true;
  arrived_ = false;
}

void AnimatedEntryScreen::FocusOnKind(WorldItemKind kind) {
  if (kind == WorldItemKind::None) return CentreOnLevel();
  const auto& items = LevelManager::Instance()->ItemsOf(kind);
  Ref<WorldItem> item = chosen_.item;
  // The chosen thing goes first, so that among several of a kind the view flies to the one whose
  // caption was picked; otherwise the first of the kind will do.
  if (!item || item->kind != kind) item = items.empty() ? nullptr : items.front();
  if (!item) return CentreOnLevel();  // it was beaten before its caption could tell of it
  const auto& body = item->containerSwitch;
  target_ = body ? body->GetAimTransform()->Position() : item->transform->Position();
  thingImage->sprite = item->icon;
  centred_ = false;
  arrived_ = false;
}

void AnimatedEntryScreen::MoveView() {
  constexpr float kSeesAll = 0.98f;  // of what the level takes
  const auto ease = [this](float size) {
    // Covers a share of what is left in each frame, so it comes near without quite getting there;
    // hence kSeesAll. From 45 to 98 percent of 200 takes about 1.2 seconds at the default rate.
    viewSize = Mathf::Lerp(viewSize, size, sizeRate * Time::deltaTime);
  };
  const float step = moveSpeed * Time::deltaTime;
  // Within two steps the view snaps to its target below: at 90 metres a second and 1/60 of a
  // second that is 3 metres. Over the middle it counts as travelling until it is wide enough, too.
  if (Vector3::Distance(viewPosition, target_) > 2 * step ||
      (centred_ && viewSize < travelSize_ * kSeesAll)) {
    SetMoving(step > 0);  // silent while the game stands still
    SetFramed(true);
    quietSince_ = 0;
    ease(travelSize_);
    viewPosition = Vector3::MoveTowards(viewPosition, target_, step);
    return;
  }
  SetMoving(false);
  viewPosition = target_;
  if (!centred_) ease(arrivedSize);
  if (!std::exchange(arrived_, true)) Arrive();
  const auto captions = OverlayCaptionPanel::Instance();
  // An open caption holds the view where it is. After it, a thing is left through CentreOnLevel,
  // which clears arrived_ and makes the next frames a flight; over the middle the quiet time
  // starts, and isn't set again while it runs.
  if (captions && captions->IsOverlayActive())
    quietSince_ = 0;
  else if (!centred_)
    CentreOnLevel();
  else if (quietSince_ == 0)
    quietSince_ = Time::time;
}

void AnimatedEntryScreen::Arrive() {
  if (centred_) return;
  SetFramed(false);
  SoundEventManager::PostEvent("Entry_Arrives");
}

void AnimatedEntryScreen::SetMoving(bool moves) {
  // The former value is compared, so a sound event is posted on a change and not in each frame.
  if (std::exchange(moving_, moves) != moves)
    SoundEventManager::PostEvent(moves ? "Map_Moves" : "Map_Stops", gameObject);
}

void AnimatedEntryScreen::SetFramed(bool travels) {
  frameImage->color = travels ? travellingColour : arrivedColour;
  frameImage->lineWidth = travels ? travellingWidth : arrivedWidth;
  thingSign->SetActive(!travels && thingImage->sprite);
}

}  // namespace halvorn
