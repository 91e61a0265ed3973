/*
 * Runs the hall of a great enemy and the sequence in which its body comes apart. The hall picks
 * random points and moves a door: SetDoorShut states the wish, and Update shuts the door once the
 * player is well inside. The death sequence starts with Trigger and goes on in FixedUpdate: pieces
 * go in rounds, the body fades, and a replacement takes its place. Its stages share one timer,
 * which BeginFade sets back to zero.
 */
#include "halvorn/enemies/great/walker/BreakApartArena.h"

#include <algorithm>
#include <utility>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/bodies/PoseKeeper.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/ColorUtil.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(BreakApartArena, FIELDS(homePoint, returnPoint, aimHeightRef, floorRef, riseHeightRef,
                                 ceilingRef, limbHeightRef, candidatePoints, cornerA, cornerB,
                                 boxCornerA, boxCornerB, startHidden, door, doorSound))
DESCRIBE(BreakApartDeathSequence,
         FIELDS(poseKeeper, triggerEffectPoints, destroyListB, destroyListA, disableAtTrigger,
                pieceGroup1, pieceGroup2, pieceGroup3, pieceGroup4, pieceGroup5, pieceGroup6,
                effectPrefab, firstDelay, pieceInterval, fadeStartPieces, fadingBody, fadeTexture,
                fadeStart, fadeDuration, replacementPrefab, poseSource))

// ---- Its hall ----------------------------------------------------------------------------------

Ref<BreakApartArena> BreakApartArena::Around(Vector3 place) {
  return Ref<BreakApartArena>(dynamic_cast<BreakApartArena*>(EnemyArena::Around(place).Get()));
}

static Vector3 Between(Vector3 a, Vector3 b) {
  return {Random::Range(a.x, b.x), Random::Range(a.y, b.y), Random::Range(a.z, b.z)};
}

Vector3 BreakApartArena::RandomPointBetweenCorners() const {
  const Vector3 a = cornerA->Position(), b = cornerB->Position();
  // cornerA alone gives the height; cornerB's is ignored.
  return {Random::Range(a.x, b.x), a.y, Random::Range(a.z, b.z)};
}

Vector3 BreakApartArena::RandomPointInBox() const {
  return Between(boxCornerA->Position(), boxCornerB->Position());
}

std::vector<Ref<Transform>> BreakApartArena::RandomSubset(int count) const {
  auto points = candidatePoints;
  // Strikes points from a copy, so the rest keep their order: 5 points and a count of 3 lose two.
  // A count above the size returns them all.
  while (static_cast<int>(points.size()) > count)
    points.erase(points.begin() + Random::Range(0, points.size()));
  return points;
}

void BreakApartArena::SetDoorShut(bool shut) {
  isToShut_ = shut;
  // Opening happens at once, and only from shut, so a second call doesn't move the door again. A
  // call to shut leaves isShut_ alone.
  if (shut || !std::exchange(isShut_, false)) return;
  if (door) door->BeginMove();
}

/// Whoever got out after all, by a dash or a gadget, finds it open when he comes back.
static bool IsNextDoor(const BreakApartArena& arena, const PlayerCharacter& player) {
  const auto room = player.GetCurrentRoom();
  return room && room != arena.GetComponentInParent<Room>();
}

void BreakApartArena::Update() {
  constexpr float kInside = 52;  // metres from its middle
  const auto player = PlayerCharacter::Instance();
  // Compared with the last frame, so a change made in SetDoorShut is heard too; one made further
  // down is heard in the next frame.
  if (door && std::exchange(wasShut_, isShut_) != isShut_)
    SoundEventManager::PostEvent(doorSound, door->gameObject);
  if (!isToShut_ || !door || !player) return;
  if (isShut_) {
    if (!IsNextDoor(*this, *player)) return;
    // isToShut_ stays set, so the door can shut again behind him.
    isShut_ = false;
    return door->BeginMove();
  }
  const Vector3 way = player->transform->Position() - transform->Position();
  // Height is left out: 30 metres by 40 is 50, which is inside; 40 by 40 is about 57, which isn't.
  if (Vector3(way.x, 0, way.z).Magnitude() > kInside) return;
  isShut_ = true;
  door->Reverse();
}

// ---- Its end -----------------------------------------------------------------------------------

float BreakApartDeathSequence::Duration() const {
  // With a delay of 1, four pieces at 0.5, a fadeStart of 1 and a fade of 2 seconds this gives 1 +
  // 2 + 1 + 2 = 6, give or take some steps.
  return firstDelay + pieceInterval * static_cast<float>(pieceGroup1.size()) + fadeStart +
         fadeDuration;
}

std::array<const std::vector<Ref<GameObject>>*, 6> BreakApartDeathSequence::PieceGroups() const {
  return {&pieceGroup1, &pieceGroup2, &pieceGroup3, &pieceGroup4, &pieceGroup5, &pieceGroup6};
}

void BreakApartDeathSequence::Trigger() {
  if (poseKeeper) poseKeeper->FreezeBody();
  for (const Transform& point : Alive(triggerEffectPoints))
    Instantiate(effectPrefab, point.Position(), Quaternion::Identity);
  for (const auto* list : {&destroyListB, &destroyListA})
    for (const Ref<Object>& object : *list) Destroy(object);
  for (Behaviour& behaviour : Alive(disableAtTrigger)) behaviour.SetEnabled(false);
  running_ = true;
}

void BreakApartDeathSequence::FixedUpdate() {
  if (!running_) return;
  timer_ += Time::fixedDeltaTime;
  if (RemovePieces()) return;
  // Happens once and zeroes the timer, so fadeStart counts from the end of the rounds.
  if (!std::exchange(fading_, true)) BeginFade();
  if (timer_ < fadeStart) return;
  if (timer_ < fadeStart + fadeDuration) return Fade();
  running_ = false;
  LeaveReplacement();
}

bool BreakApartDeathSequence::RemovePieces() {
  if (pieceIndex_ >= pieceGroup1.size()) return false;
  if (timer_ <= pieceInterval + firstDelay) return true;
  // Taking off one interval leaves firstDelay in the timer, so later rounds follow at
  // pieceInterval, and what a step overshot isn't lost.
  timer_ -= pieceInterval;
  // Group 1 sets the number of rounds. A shorter group sits out the last ones; what a longer one
  // has beyond that is not removed here.
  for (const auto* group : PieceGroups())
    if (pieceIndex_ < group->size()) Remove((*group)[pieceIndex_]);
  ++pieceIndex_;
  return true;
}

/// It may have been shot off before.
void BreakApartDeathSequence::Remove(Ref<GameObject> piece) {
  if (!piece) return;
  const Vector3 place = piece->transform->Position();
  Instantiate(effectPrefab, place, Quaternion::Identity);
  // A piece that is switched off gets the effect but no debris.
  if (piece->activeInHierarchy()) Debris::Scatter(*piece, place);
  Destroy(piece);
}

void BreakApartDeathSequence::BeginFade() {
  timer_ = 0;
  for (const Ref<GameObject>& piece : fadeStartPieces) Remove(piece);
  if (!fadingBody) return;
  ObjectPool::GiveUpChildren(*fadingBody->gameObject);
  for (const auto& renderer : fadingBody->GetComponentsInChildren<Renderer>())
    for (const Ref<Material>& material : renderer->materials()) {
      fadeMaterials_.push_back(material);
      if (fadeTexture) material->SetTexture(TextureProperty, fadeTexture);
    }
  // The share is still 0, so the new texture shows in the first colour of the fade from the start.
  Fade();
}

void BreakApartDeathSequence::Fade() {
  // The lower bound keeps a fadeDuration of 0 from dividing by zero. With a fadeStart of 1 and a
  // duration of 2, a timer of 2 gives 0.5.
  const float share = std::max(timer_ - fadeStart, 0.f) / std::max(fadeDuration, 1e-3f);
  for (Material& material : Alive(fadeMaterials_))
    material.SetColor(ColourProperty,
                      ColorUtil::Grey(TweenUtility::Ease01(share, Easing::InOutCubic)));
}

void BreakApartDeathSequence::LeaveReplacement() {
  const auto rest = Instantiate(replacementPrefab, transform->Position(), transform->Rotation());
  // The poses are copied before the body is destroyed, since poseSource may belong to it.
  if (const auto pose = rest ? rest->GetComponentInChildren<TransformPoseSet>(true) : nullptr)
    pose->CopyPoses(poseSource);
  if (fadingBody) Destroy(fadingBody->gameObject);
}

}  // namespace halvorn
