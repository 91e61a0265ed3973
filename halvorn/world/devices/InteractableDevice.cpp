#include "halvorn/world/devices/InteractableDevice.h"

#include <algorithm>

#include "engine/animation/Animation.h"
#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

RECORD(DeviceLook, frame, sign, mapIcon, marker)
DESCRIBE(InteractableDevice,
         FIELDS(deviceType, useVolume, blockingColliders, rooms, useTime, openTime, openSoundEvent,
                closeSoundEvent, promptSuppressed, fixedState, neverSealed, normalLook, lockedLook,
                spentLook, frames, signs, highlightRenderer, mapIcon, linkedObject,
                restoreLinkedOnActivate, linkedBehaviour, extraBehaviours),
         CALLS(ShowPrompt, Deny, ShowLocked, ShowSpent, ShowNormal, CloseNow))

// Seconds.
constexpr float kShutTime = 0.35f;     // that its leaves take
constexpr float kUnlockPause = 2;      // from the key to the opening
constexpr float kUnlockedTime = 1.9f;  // for which he is told of it

// ---- In the level ------------------------------------------------------------------------------

/// The lists of the level that a device belongs in.
template <class Use>
static void ForEachList(int deviceType, Use use) {
  const auto level = LevelManager::Instance();
  if (!level) return;
  use(level->devices);
  if (deviceType == InteractableDevice::Type::Passage) use(level->typeZeroDevices);
  if (deviceType == InteractableDevice::Type::WayOut) use(level->typeTwoDevices);
}

void InteractableDevice::Awake() {
  animator_ = GetComponentInChildren<Animator>();
  probe_ = GetComponentInChildren<AimProbe>();
  if (probe_ && !blockingColliders.empty())
    probe_->condition = Bind<&InteractableDevice::IsFaced>(this);
  ForEachList(deviceType, [this](auto& list) { list.push_back(this); });
  Show(normalLook);
  usable_ = deviceType == Type::WayOut;
  if (usable_) return;
  Block(false);
  navNode = GetComponentInChildren<NavNode>();
  if (navNode) navNode->device = this;
}

void InteractableDevice::Start() {
  if (deviceType == Type::WayOut && !useVolume)
    Log::Error("Nobody can open it without a useVolume", this);
  const bool isOpen = !usable_ && !opening_;
  if (isOpen && animator_) animator_->Play("Opening", 0, 1);
}

void InteractableDevice::OnDestroy() {
  ForEachList(deviceType, [this](auto& list) { std::erase(list, Ref(this)); });
}

void InteractableDevice::Block(bool closed) const {
  if (closed) ClearOfSleepers();
  for (Collider& collider : Alive(blockingColliders)) collider.SetEnabled(closed);
}

// ---- Opening and closing -----------------------------------------------------------------------

/// From where something would be in a leaf to its nearer face, or through it to the other one; zero
/// if it isn't.
static Vector3 WayOutOf(const Bounds& leaf, const Bounds& thing, bool isThrough = false) {
  if (!leaf.Intersects(thing)) return {};
  const Vector3 way = thing.center - leaf.center, room = leaf.extents + thing.extents;
  const auto out = [=](float from, float far) {
    return ((from < 0) != isThrough ? -far : far) - from;
  };
  return leaf.extents.x < leaf.extents.z ? Vector3(out(way.x, room.x), 0, 0)
                                         : Vector3(0, 0, out(way.z, room.z));
}

/// Somebody may stand where he would be pushed to.
static bool IsBarred(const PlayerCharacter& player, Vector3 way) {
  const float radius = player.hub->Radius.Get(), height = player.hub->Height.Get();
  const Vector3 head = player.transform->Position() + Vector3::Up * (height - radius);
  const Vector3 knees = head - Vector3::Up * (height - 2 * radius - player.hub->StepOffset.Get());
  return bool(Physics::CapsuleCast(knees, head, radius * 0.9f, way.Normalized(), way.Magnitude(),
                                   FirstPersonMotor::kCollisionMask));
}

/// Zero unless they would close on the player.
Vector3 InteractableDevice::WayOutOfLeaves() const {
  const auto player = PlayerCharacter::Instance();
  if (!player) return {};
  const float width = player->hub->Radius.Get() * 2, height = player->hub->Height.Get();
  const Bounds his{player->transform->Position() + Vector3::Up * (height / 2),
                   {width, height, width}};
  for (const Collider& leaf : Alive(blockingColliders)) {
    const Vector3 way = WayOutOf(leaf.WorldBounds(), his);
    if (way == Vector3::Zero) continue;
    const Vector3 through = WayOutOf(leaf.WorldBounds(), his, true);
    const bool turns = IsBarred(*player, way) && !IsBarred(*player, through);
    return (turns ? through : way).Normalized();
  }
  return {};
}

/// They push out whoever is awake, and set down beside them who has fallen asleep in the way.
void InteractableDevice::ClearOfSleepers() const {
  const auto level = LevelManager::Instance();
  if (!level) return;
  for (StunnableBody& body : Alive(level->allBodies)) {
    const auto shape = body.isAsleep && body.body ? body.GetComponent<Collider>() : nullptr;
    if (!shape) continue;
    for (const Collider& leaf : Alive(blockingColliders))
      body.transform->SetPosition(body.transform->Position() +
                                  WayOutOf(leaf.WorldBounds(), shape->WorldBounds()));
  }
}

/// Nobody follows him outside, so he goes there by himself: no blow drives him through.
void InteractableDevice::StopBlows() const {
  constexpr float kBefore = 3;  // metres
  const auto player = PlayerCharacter::Instance();
  const bool isOpen = !usable_ && deviceType == Type::WayOut;
  if (!isOpen || !player || player->outOfPlay || !IsPlayerInside()) return;
  const Vector3 out = transform->Forward();
  if (Vector3::Dot(player->transform->Position() - transform->Position(), out) > -kBefore)
    player->motor->StopPush(out);
}

/// Leaves that close on him push him out before they bar the way, however long that takes.
void InteractableDevice::FixedUpdate() {
  StopBlows();
  if (!closesOnHim_) return;
  const Vector3 out = WayOutOfLeaves();
  if (out != Vector3::Zero) return PlayerCharacter::Instance()->motor->Usher(out);
  closesOnHim_ = false;
  Block(true);
}

void InteractableDevice::Update() {
  UpdateHighlight();
  std::erase_if(leaving_, [](const Ref<Animation>& marker) {
    if (marker->isPlaying()) return false;
    marker->gameObject->SetActive(false);
    return true;
  });
  // What has nothing to say takes no key from others.
  if (probe_) {
    probe_->SetEnabled(locked_ || spent_ || (usable_ && !promptSuppressed));
    const auto player = PlayerCharacter::Instance();
    probe_->onlyTells = locked_ || !spent_ || !player || player->flaggedItemCount <= 0;
  }
  if (Time::time < coolDownUntil_) return;
  if (opening_) {
    const float most = leaving_.empty() ? 1 : 0.99f;  // nobody walks through bars that still go up
    progress_ = std::min(most, progress_ + Time::deltaTime / useTime);
    if (progress_ >= 1) FinishOpening();
  }
  if (!spent_ && !locked_ && IsPlayerInside()) {
    if (usable_) return BeginOpening();
    closeTime_ = Time::time + openTime;
  }
  if (closeTime_ != 0 && Time::time > closeTime_) CloseNow();
}

Vector3 InteractableDevice::Threshold() const {
  constexpr float kSill = 3.8f;  // metres
  return transform->Position() - Vector3::Up * kSill;
}

bool InteractableDevice::IsSeenThrough() const { return Time::time < seenUntil_; }

bool InteractableDevice::IsPlayerInside() const {
  const auto player = PlayerCharacter::Instance();
  return useVolume && player && useVolume->WorldBounds().Contains(player->transform->Position());
}

/// He need not see all of it, but whoever has turned away is told nothing.
bool InteractableDevice::IsFaced() {
  const Transform& eye = *PlayerCharacter::Instance()->cameraRig->transform;
  const Vector3 way = blockingColliders.front()->transform->Position() - eye.Position();
  constexpr float kAside = 70;  // degrees
  return Vector3::Angle(SpatialMath::Flatten(eye.Forward()), SpatialMath::Flatten(way)) < kAside;
}

/// From wherever its halves are now.
static void Slide(Animator& leaves, std::string_view state) {
  const AnimatorStateInfo now = leaves.GetCurrentState();
  const bool moves = now.IsName("Opening") || now.IsName("Closing");
  leaves.Play(state, 0, moves ? 1 - Mathf::Clamp01(now.normalizedTime) : 0);
}

void InteractableDevice::BeginOpening() {
  usable_ = false;
  opening_ = true;
  if (animator_) Slide(*animator_, "Opening");
  SoundEventManager::PostEvent(openSoundEvent, gameObject);
  if (const auto level = LevelManager::Instance()) level->UpdateRoomActivation();
}

void InteractableDevice::FinishOpening() {
  opening_ = false;
  progress_ = 0;
  closesOnHim_ = false;
  Block(false);
  if (probe_) probe_->HidePrompt();
  if (IsPlayerInside()) PlayerCharacter::Instance()->linkedDevice = this;
  if (deviceType == Type::WayOut) {
    FirstEncounterTracker::MarkSeen("WayOut");
    closeTime_ = Time::time + openTime;  // whoever only brushed it may be gone by now
  }
}

void InteractableDevice::CloseNow() {
  closeTime_ = progress_ = 0;
  opening_ = false;
  if (std::exchange(usable_, true)) return;
  DisableExtraBehaviours();
  closesOnHim_ = WayOutOfLeaves() != Vector3::Zero;
  if (!closesOnHim_) Block(true);
  if (animator_) Slide(*animator_, "Closing");
  SoundEventManager::PostEvent(closeSoundEvent, gameObject);
  StartCoroutine(HideWhatLiesBehind());
}

/// It is seen until the leaves have met.
Routine InteractableDevice::HideWhatLiesBehind() {
  co_await Seconds(kShutTime);
  const auto level = LevelManager::Instance();
  if (!level) co_return;
  level->sleepOtherRooms = true;  // he may have come in again elsewhere
  level->UpdateRoomActivation();
}

// ---- Locked and sealed -------------------------------------------------------------------------

void InteractableDevice::ShowLocked() {
  // Ways outside open again only for whoever comes.
  const bool standsOpen = deviceType == Type::Passage && !usable_;
  if (!std::exchange(locked_, true)) stoodOpen_ = standsOpen;
  CloseNow();
  Show(lockedLook);
}

void InteractableDevice::ShowSpent() {
  if (fixedState) return;
  spent_ = true;
  locked_ = false;
  CloseNow();
  Show(spentLook);
}

void InteractableDevice::ShowNormal(bool keepLocked) {
  if (deviceType == Type::Wall || (!spent_ && !locked_)) return;
  spent_ = false;
  if (keepLocked) return;
  if (std::exchange(locked_, false) && std::exchange(stoodOpen_, false) && usable_) BeginOpening();
  Show(normalLook);
  if (const auto inventory = RunInventory::Instance()) inventory->CountDeviceShown();
}

/// A closed way fills the view of who stands before it, and would flash from ink to light.
static Routine FadeFrom(Color before, Ref<Renderer> lamp, Ref<Material> look) {
  constexpr float kTime = 0.5f;  // seconds
  struct Shown {
    Ref<Renderer> lamp;
    ~Shown() {
      if (lamp) lamp->SetPropertyBlock({});
    }
  } shown{lamp};  // it has its own colour again however this ends: its room may fall asleep
  MaterialPropertyBlock block;
  for (float time = 0; time < kTime; time += Time::deltaTime) {
    block.SetColor("color", Color::Lerp(before, look->color(), time / kTime));
    lamp->SetPropertyBlock(block);
    co_await NextFrame();
    if (!lamp || lamp->sharedMaterial() != look) co_return;  // it has changed again
  }
}

void InteractableDevice::Show(const DeviceLook& look) {
  // What bars a way comes in its own colour, and an alarm leaves a sealed one as softly.
  const auto fades = [&](const Ref<Material>& before) {
    const bool wasLocked = before == lockedLook.frame || before == lockedLook.sign;
    return (&look == &normalLook || wasLocked) && gameObject->activeInHierarchy();
  };
  const auto paint = [&](const std::vector<Ref<Renderer>>& renderers, Ref<Material> material) {
    if (!material) return;
    for (Renderer& renderer : Alive(renderers)) {
      const auto before = renderer.sharedMaterial();
      renderer.SetMaterial(material);
      if (before && before != material && fades(before))
        StartCoroutine(FadeFrom(before->color(), &renderer, material));
    }
  };
  paint(frames, look.frame);
  paint(signs, look.sign);
  for (const DeviceLook* each : {&normalLook, &lockedLook, &spentLook})
    if (each->marker) ShowMarker(each->marker, each == &look);
  if (mapIcon && look.mapIcon) mapIcon->SetIcon(look.mapIcon->mainTexture(), look.mapIcon->color());
  nearness_ = -1;
}

/// Bars that fell go up again, less hastily.
void InteractableDevice::ShowMarker(const Ref<GameObject>& marker, bool isThere) {
  const auto movement = marker->GetComponent<Animation>();
  const auto leaving = std::ranges::find(leaving_, movement);
  if (isThere == (marker->activeSelf() && leaving == leaving_.end())) return;
  constexpr float kBack = -0.6f;
  if (movement) movement->State({}).speed = isThere ? 1 : kBack;
  if (!movement || !marker->activeSelf()) return marker->SetActive(isThere);
  if (!movement->isPlaying()) movement->State({}).normalizedTime = isThere ? 0 : 1;
  movement->Play();
  if (isThere)
    leaving_.erase(leaving);
  else
    leaving_.push_back(movement);
}

// ---- What the player is told -------------------------------------------------------------------

/// Where Locks can be broken there may be fewer keys than sealed ways.
static bool IsKeyLeft() {
  const auto keys = Object::FindObjectsOfType<TimedTargetToggler>(true);
  return std::ranges::any_of(keys, [](const auto& key) { return !key->used; });
}

std::string InteractableDevice::HowToUnseal() {
  const auto level = LevelManager::Instance();
  const bool hasLocks = level && !level->ItemsOf(WorldItemKind::Sealer).empty();
  const bool hasKey = PlayerCharacter::Instance()->flaggedItemCount > 0;
  return Localizer::Translate(!hasLocks || hasKey ? "Sealed. It takes a key"
                              : IsKeyLeft()       ? "Sealed. Find a key, or break the Locks"
                                                  : "Sealed. Break the Locks",
                              kHudTexts);
}

void InteractableDevice::ShowPrompt() {
  const auto say = [](std::string_view text) { return Localizer::Translate(text, kHudTexts); };
  if (locked_) return probe_->ShowPlainPrompt()->SetText(say("Barred by the alarm"));
  if (!spent_) return probe_->ShowPlainPrompt()->SetText(say("Step closer"));
  if (PlayerCharacter::Instance()->flaggedItemCount <= 0) {
    if (IsKeyLeft())  // it tells where they lie
      FirstEncounterTracker::Mention(CaptionSettings::Instance()->sealedDevice);
    return probe_->ShowPlainPrompt()->SetText(HowToUnseal());
  }
  const auto prompt = probe_->ShowHoldPrompt();
  prompt->SetText(say("Use a key"));
  prompt->SetAction(Bind<&InteractableDevice::UnlockWithKey>(this));
}

void InteractableDevice::Deny() {
  if (locked_ || (spent_ && PlayerCharacter::Instance()->flaggedItemCount <= 0))
    SoundLibrary::PlayLocked(gameObject);
}

void InteractableDevice::UnlockWithKey() {
  const auto player = PlayerCharacter::Instance();
  if (!spent_ || player->flaggedItemCount <= 0) return;
  --player->flaggedItemCount;
  coolDownUntil_ = Time::time + kUnlockPause;
  SoundLibrary::PlayUnlock(gameObject);
  ShowNormal();
  RunModifierDispatcher::ForwardKeyUsed();
  if (probe_) probe_->HidePrompt();
  ShowNotice(Localizer::Translate("Unlocked", kHudTexts), kUnlockedTime);
}

/// Whether the player sees from his room what lies behind it, were he to turn there; also for a
/// moment after that, or what stands there would come and go as he passes a pillar.
bool InteractableDevice::LookThrough(const PlayerCharacter& player) {
  constexpr float kFar = 100;                    // metres
  constexpr float kInterval = 0.1f, kStays = 3;  // seconds
  constexpr Vector3 kOpening[] = {{0, -1, 0}, {-2.4f, -1, 0}, {2.4f, -1, 0}, {0, 1, 0}, {0, -3, 0}};
  if (Time::time < nextLook_) return IsSeenThrough();
  nextLook_ = Time::time + kInterval;
  const auto room = player.GetCurrentRoom();
  // From his room, or behind another one that he sees through.
  const bool isOpen = deviceType == Type::Passage && !usable_ &&
                      std::ranges::any_of(rooms, [](const auto& it) { return it && !it->dormant; });
  if (isOpen && room && player.cameraRig) {
    const Vector3 eye = player.cameraRig->transform->Position();
    const auto sees = [&](Vector3 point) {
      const Vector3 way = transform->TransformPoint(point) - eye;
      const float distance = way.Magnitude();
      return distance < kFar && !Physics::Raycast(eye, way, distance, kSolidLayers);
    };
    if (std::ranges::any_of(kOpening, sees)) seenUntil_ = Time::time + kStays;
  }
  return IsSeenThrough();
}

/// It shines for who is near, and the rooms behind it wake. They also do for who sees into them.
void InteractableDevice::UpdateHighlight() {
  const auto player = PlayerCharacter::Instance();
  if (!highlightRenderer || !player) return;
  const float distance = Vector3::Distance(player->transform->Position(), transform->Position());
  const float nearness = 1 - GameSettings::Instance()->InverseLerp01(distance);
  if (nearness > 0 || LookThrough(*player))
    player->RegisterTrackedObject(this);
  else
    player->UnregisterTrackedObject(this);
  if (std::abs(nearness - nearness_) < 0.02f && (nearness > 0) == (nearness_ > 0)) return;
  nearness_ = nearness;

  const GameSettings& settings = *GameSettings::Instance();
  const Color color = locked_ || spent_ ? settings.deviceLockedColor : settings.deviceNormalColor;
  MaterialPropertyBlock block;
  highlightRenderer->GetPropertyBlock(block);
  block.SetColor("emissionColor", color * nearness);
  highlightRenderer->SetPropertyBlock(block);
}

// ---- What belongs to it ------------------------------------------------------------------------

void InteractableDevice::HideLinkedObject() {
  const bool allSleep = std::all_of(rooms.begin(), rooms.end(),
                                    [](const auto& room) { return !room || room->dormant; });
  if (!linkedObject || linkedObjectHidden_ || !allSleep) return;
  linkedObject->SetActive(false);
  linkedObjectHidden_ = true;
}

void InteractableDevice::RestoreHiddenObject() {
  if (std::exchange(linkedObjectHidden_, false)) linkedObject->SetActive(true);
}

void InteractableDevice::EnableLinkedBehaviour() {
  if (linkedBehaviour) linkedBehaviour->SetEnabled(true);
}
void InteractableDevice::DisableLinkedBehaviour() {
  if (linkedBehaviour) linkedBehaviour->SetEnabled(false);
}
void InteractableDevice::DisableExtraBehaviours() const {
  for (Behaviour& behaviour : Alive(extraBehaviours)) behaviour.SetEnabled(false);
}

}  // namespace halvorn
