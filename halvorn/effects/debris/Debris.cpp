/*
 * Breaks a thing into the pieces of its meshes and looks after them until they are gone. Scatter
 * sorts the pieces by length and hands each to Throw, which turns it into chips and, for some, a
 * pooled object with a body. Such a piece waits in flying_, where FixedUpdate keeps it from
 * passing through walls. Update moves it to lying_ once it is still or has flown too long, and
 * Sink lowers it and gives it back to the pool.
 */
#include "halvorn/effects/debris/Debris.h"

#include <algorithm>
#include <utility>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/shapes/recipes/MeshPieces.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/effects/pools/EffectPool.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(Debris, FIELDS(piecePrefab, chips, smallest, chipsPerPiece, mostOfOne, mostFlying,
                        mostLying, slowest, fastest, lift, spin, longestFlight, lieTime, sinkTime,
                        sounds, crack, knock))

static float Longest(Vector3 size) { return std::max({size.x, size.y, size.z}); }

constexpr float kDensity = 15;  // kilograms a cubic metre: heavier pieces push crates about

// Only notes the meshes, each once. Update cuts one of them a frame, so that the work is spread
// out before anything breaks.
void Debris::Prepare(const GameObject& thing) {
  const auto debris = Instance();
  if (!debris) return;
  auto& wholes = debris->wholes_;
  for (const auto& shown : thing.GetComponentsInChildren<MeshRenderer>())
    if (std::ranges::find(wholes, shown->sharedMesh()) == wholes.end())
      wholes.push_back(shown->sharedMesh());
}

void Debris::Scatter(GameObject& thing, Vector3 blow, float force) {
  ObjectPool::DespawnChildren(&thing);  // marks of shots are no part of it
  const auto debris = Instance();
  if (!debris) return;
  struct Part {
    const MeshRenderer* from;
    const MeshPiece* piece;
    float length;  ///< metres
  };
  std::vector<Part> parts;
  for (const auto& shown : thing.GetComponentsInChildren<MeshRenderer>()) {
    if (!shown->enabled() || !shown->sharedMesh()) continue;
    const Vector3 scale = shown->transform->LossyScale();
    // The parts keep pointers to these pieces beyond the loop, so what PiecesOf returns has to
    // outlast it.
    for (const MeshPiece& piece : PiecesOf(*shown->sharedMesh()))
      parts.push_back(
          {shown.Get(), &piece, Longest(Vector3::Scale(piece.mesh->bounds.Size(), scale))});
  }
  if (parts.empty()) return;
  // Longest first: the bodies are given out in this order, and the first part sets the sound of
  // the crack.
  std::ranges::stable_sort(parts, std::greater(), &Part::length);
  debris->Sound(debris->crack, thing.transform->Position(), parts.front().length);
  // If one thing may have 8 bodies, 40 may fly and 35 do, 5 are left for this one. A result of
  // zero or less means chips only.
  int bodies = Mathf::Min(debris->mostOfOne, debris->mostFlying - debris->FlyingCount());
  for (const Part& part : parts) {
    const bool glows = part.piece->color.a < 1;  // its light goes out
    // The count comes last in the condition, so pieces that are ruled out for another reason use
    // up none of it.
    const bool hasBody =
        part.piece->isSolid && !glows && part.length >= debris->smallest && bodies-- > 0;
    debris->Throw(*part.from, *part.piece, blow, force, hasBody);
  }
}

/// A renderer's own copies end with it; the original stays.
static Ref<Material> MaterialOf(const MeshRenderer& from, int slot) {
  const auto& materials = from.sharedMaterials();
  if (materials.empty()) return {};
  // A slot beyond the list takes the last material: slot 3 of two materials gives index 1.
  const auto last = materials.size() - 1;
  const Ref<Material> material = materials[std::min<std::size_t>(slot, last)];
  return material ? Resources::Load<Material>(material->Name()) : material;
}

void Debris::Throw(const MeshRenderer& from, const MeshPiece& piece, Vector3 blow, float force,
                   bool hasBody) {
  const Transform& whole = *from.transform;
  const Vector3 scale = whole.LossyScale();
  const Vector3 size = Vector3::Scale(piece.mesh->bounds.Size(), scale);
  Vector3 place = whole.TransformPoint(piece.middle);
  // What stands in the floor or in a wall comes out on the side of the blow.
  if (const RaycastHit wall = Physics::Linecast(blow, place, kFirmLayers))
    place = wall.point + wall.normal * (Longest(size) / 2);

  Vector3 way = (place - blow).Normalized();
  // A blow from the very middle of the piece has no direction.
  if (way == Vector3::Zero) way = Vector3::Up;
  way.y = Mathf::Max(way.y * 0.6f, 0.f);  // neither through the floor, nor hanging in the air
  const Vector3 velocity =
      (way * chance_.Range(slowest, fastest) + Vector3::Up * (lift * chance_.value())) * force;
  // A piece without a body gets one chip more, so it leaves something even when chipsPerPiece is
  // 0.
  for (int i = hasBody ? 0 : -1; i < chipsPerPiece; ++i)
    Chip(place + Vector3::Scale(chance_.insideUnitSphere(), size) * 0.4f,
         velocity * chance_.Range(0.8f, 1.8f) + chance_.insideUnitSphere() * 2,
         Mathf::Clamp(Longest(size) * 0.5f, 0.06f, 0.25f), piece.color);
  if (!hasBody) return;

  // A pooled object may have been through Rest, which switches off its box, body and motion, so
  // all three are switched on again. It becomes active only when shape, size and mass are set.
  const auto object = ObjectPool::Spawn(piecePrefab, {}, false);
  object->transform->SetPositionAndRotation(place, whole.Rotation());
  object->transform->SetLocalScale(scale);
  const auto renderer = object->GetComponent<MeshRenderer>();
  renderer->SetSharedMesh(piece.mesh);
  if (const auto material = MaterialOf(from, piece.slot)) renderer->SetMaterial(material);
  const auto box = object->GetComponent<BoxCollider>();
  box->SetSize(piece.mesh->bounds.Size() * 0.9f);
  box->SetEnabled(true);
  const auto body = object->GetComponent<Rigidbody>();
  // Half a cubic metre weighs 7.5 kilograms; a hundredth would weigh 0.15 and is raised to 0.2.
  // The lower limit also keeps the mass positive when a mirrored scale makes the product negative.
  body->SetMass(Mathf::Max(piece.volume * scale.x * scale.y * scale.z * kDensity, 0.2f));
  body->SetEnabled(true);
  object->GetComponent<SmoothMotion>()->SetEnabled(true);
  object->SetActive(true);
  body->SetVelocity(velocity);
  body->SetAngularVelocity(chance_.insideUnitSphere() * spin);
  flying_.push_back({object, body, place, Time::time, 0, Longest(size)});
  KeepSmall(flying_.back());
}

void Debris::Sound(Ref<AudioClip> clip, Vector3 place, float length) {
  const auto source = sounds ? sounds->SpawnSound(clip, place) : nullptr;
  if (!source) return;
  // Long pieces sound deeper and louder: before the random part, one metre gives a pitch of 1.3
  // and a volume of 0.65, four metres give 0.6 and 1.
  source->pitch = Mathf::Clamp(1.6f - length * 0.3f, 0.6f, 1.5f) * chance_.Range(0.93f, 1.07f) *
                  TimeScaleUtility::SoundPace();
  source->volume = Mathf::Clamp(0.35f + length * 0.3f, 0.f, 1.f);
  source->Play();
}

void Debris::Chip(Vector3 place, Vector3 velocity, float size, Color color) {
  if (!chips) return;
  Particle chip;
  chip.position = place;
  chip.velocity = velocity;
  chip.startLifetime = chip.remainingLifetime = chance_.Range(0.6f, 1.6f);
  chip.startSize = size * chance_.Range(0.6f, 1.3f);
  chip.angularVelocity = chance_.Range(-700, 700);
  chip.startColor = color;
  chip.randomSeed = static_cast<std::uint32_t>(chance_.Range(0, 1 << 30));
  chips->Add(chip);
}

/// Quick ones would fly through floors and walls; their middle must not. Half of them are looked
/// after in each step, so they are slowed down if they would be through before it is their turn.
void Debris::FixedUpdate() {
  const float turn = 2 * Time::fixedDeltaTime;
  // The start value flips with each step and again with each piece, so neighbours in the list take
  // turns.
  bool isDue = turn_ = !turn_;
  for (Piece& piece : flying_) {
    isDue = !isDue;
    if (!isDue || !piece.body) continue;
    // This comes before the test for movement, which would skip a piece that has just been stopped
    // by the floor.
    Land(piece);
    const Vector3 now = piece.body->Position(), velocity = piece.body->Velocity();
    // The old place is kept here, so slow creeping adds up until it exceeds about three
    // centimetres.
    if ((now - piece.place).SqrMagnitude() < 0.001f) continue;  // it hardly stirs
    const Vector3 before = std::exchange(piece.place, now);
    const RaycastHit hit = Physics::Linecast(before, now + velocity * turn, kFirmLayers);
    if (!hit) continue;
    const float away = Vector3::Dot(now - hit.point, hit.normal);
    const float nearing = -Vector3::Dot(velocity, hit.normal);
    if (away < 0) {  // a blast threw it
      piece.place = hit.point + hit.normal * 0.05f;
      piece.body->SetPosition(piece.place);
    }
    // The middle may just reach the surface by the next turn. At 0.2 metres and a turn of 0.04
    // seconds that allows 5 metres a second; a piece nearing at 12 gets 7 along the normal, and
    // its sideways speed stays.
    const float most = std::max(away, 0.f) / turn;
    if (nearing > most) piece.body->SetVelocity(velocity + hit.normal * (nearing - most));
  }
}

/// It knocks where its fall ends, once.
void Debris::Land(Piece& piece) {
  const float before = std::exchange(piece.fall, piece.body->Velocity().y);
  // It must have fallen at 2.5 or more and lost over half of that since the last look: from -6 to
  // -1 is a landing, from -6 to -4 is not.
  if (piece.landed || before > -2.5f || piece.fall < before / 2) return;
  piece.landed = true;
  Sound(knock, piece.place, piece.length);
}

/// Rather than on a machine or a jar, which may leave or break.
static bool LiesFirmly(const Rigidbody& body, float length) {
  const float reach = length / 2 + 0.1f;  // it may lean on something
  const RaycastHit below =
      Physics::Raycast(body.Position(), Vector3::Down, reach, kFirmLayers | kVictimLayers);
  return below && !kVictimLayers.Contains(below.collider->gameObject->layer) &&
         body.Velocity().y > -2;
}

void Debris::Update() {
  if (prepared_ < wholes_.size())
    if (const Ref<Mesh> next = wholes_[prepared_++]) PiecesOf(*next);
  std::erase_if(flying_, [&](Piece& piece) {
    if (!piece.object) return true;
    KeepSmall(piece);
    const float age = Time::time - piece.since;
    if (!IsStill(piece) && age < longestFlight) return false;
    const bool isDown = LiesFirmly(*piece.body, piece.length);
    // A piece without firm ground gets lieTime more to find some; after that it is taken out of
    // flight anyway.
    if (!isDown && age < longestFlight + lieTime) return false;
    Rest(piece);
    // Must follow Rest, which sets the time anew. Sinking then begins at once.
    if (!isDown) piece.since -= lieTime;  // nor stays in the air
    lying_.push_back(piece);
    return true;
  });
  // The list is in the order of coming to rest, so the oldest are at the front and start to sink
  // first. The minimum leaves those alone that sink already. A negative mostLying counts as 0, or
  // the loop would run past the end.
  const int tooMany = LyingCount() - std::max(mostLying, 0);
  for (int i = 0; i < tooMany; ++i)
    lying_[i].since = Mathf::Min(lying_[i].since, Time::time - lieTime);
  std::erase_if(lying_, [&](const Piece& piece) { return !piece.object || !Sink(piece); });
}

void Debris::KeepSmall(Piece& piece) {
  const float most = Looks::MostSizeAt(piece.object->transform->Position());
  if (piece.length <= most) return;
  const Vector3 scale = piece.object->transform->LocalScale();
  // All axes shrink alike: at a length of 2 and a limit of 0.5, to a quarter. It does not grow
  // back where the limit is higher.
  piece.object->transform->SetLocalScale(scale * (most / piece.length));
  piece.length = most;
}

// Adds up time, so it has to be called once a frame for each flying piece. One quick frame starts
// the count again; more than 0.3 seconds of quiet are needed.
bool Debris::IsStill(Piece& piece) const {
  const float pace =
      piece.body->Velocity().SqrMagnitude() + piece.body->AngularVelocity().SqrMagnitude() * 0.1f;
  piece.still = pace < 0.1f ? piece.still + Time::deltaTime : 0;
  return piece.still > 0.3f;
}

/// Its body leaves the physics: only its picture stays, and goes where a lift takes it.
void Debris::Rest(Piece& piece) {
  piece.since = Time::time;
  constexpr float kRim = 1.5f;  // metres; it may lie across that of a basket
  const Ref<Transform> place = piece.object->transform;
  const RaycastHit floor =
      Physics::Raycast(place->Position(), Vector3::Down, piece.length + kRim, kFirmLayers);
  place->SetParent(SceneObjectUtility::CarrierOf(floor));
  piece.object->GetComponent<BoxCollider>()->SetEnabled(false);  // first, or it joins the walls
  piece.body->SetEnabled(false);
  piece.object->GetComponent<SmoothMotion>()->SetEnabled(false);
}

bool Debris::Sink(const Piece& piece) const {
  const float sinking = Time::time - piece.since - lieTime;
  if (sinking <= 0) return true;
  if (sinking < sinkTime) {
    // Over sinkTime this adds up to the piece's longest side, enough to hide it whichever way it
    // lies.
    piece.object->transform->Translate(Vector3::Down * (piece.length * Time::deltaTime / sinkTime),
                                       true);
    return true;
  }
  ObjectPool::DespawnObject(piece.object);
  return false;
}

}  // namespace halvorn
