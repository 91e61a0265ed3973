/*
 * Runs the particles of all enabled systems. OnEnable and OnDisable keep the shared list that
 * AdvanceAll steps once a frame, and Simulate drives the same Advance by hand. A step moves the
 * particles, lets them collide, emits new ones and at last tells of hits. Particles are stored in
 * simulation space, while rays and collision events are in world space. Fractions of particles not
 * yet due are carried from step to step, so emission does not depend on the frame rate.
 */
#include "engine/particles/ParticleSystem.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Scratch.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/particles/ParticleRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Json.h"
#include "engine/scene/Messenger.h"
#include "engine/scene/Transform.h"

namespace engine {

ENUM(ParticleSystemSimulationSpace, Local, World, Custom)
ENUM(ParticleSystemShapeType, Point, Sphere, Hemisphere, Cone, Circle, Box, Edge)
RECORD(MainModule, duration, loop, startDelay, startLifetime, startSpeed, startSize, startRotation,
       startColor, gravityModifier, simulationSpeed, simulationSpace, customSimulationSpace,
       maxParticles, playOnAwake)
RECORD(Burst, time, minCount, maxCount, cycles, interval, probability)
RECORD(EmissionModule, enabled, rateOverTime, rateOverDistance, bursts)
RECORD(ShapeModule, type, angle, radius, radiusThickness, arc, box, position, rotation,
       randomDirection)
RECORD(ForceModule, force, drag, angularVelocity)
RECORD(CollisionModule, enabled, collidesWith, bounce, dampen, lifetimeLoss, sendMessages)
RECORD(ExternalForcesModule, multiplier)
DESCRIBE(ParticleSystem,
         FIELDS(main, emission, shape, forces, collision, externalForces, sizeOverLifetime,
                colorOverLifetime),
         ALIAS(Play, PlayAll), ALIAS(Stop, StopAll), NEEDS(ParticleRenderer))

AT_START(Frame::On(Frame::kParticles, &ParticleSystem::AdvanceAll));

// A range is one value, or a list of two.
static void ReadRange(JsonReader& reader, const Json& from, ValueRange& range) {
  // Anything but a list of exactly two is read into both ends, so 5 becomes the range 5 to 5.
  const bool two = from.shape == Json::kList && from.items.size() == 2;
  reader.Read(two ? from.items[0] : from, range.min);
  reader.Read(two ? from.items[1] : from, range.max);
}
static Json WriteRange(const ValueRange& range) {
  if (range.min == range.max) return double(range.min);
  return Json::List({double(range.min), double(range.max)});
}
static void ReadColors(JsonReader& reader, const Json& from, ColorRange& range) {
  // A list of two whose second item is a number is not a pair of colours; it is read whole, as one
  // colour, into both ends.
  const bool two = from.shape == Json::kList && from.items.size() == 2 &&
                   from.items[1].shape != Json::kNumber && from.items[1].shape != Json::kInteger;
  reader.Read(two ? from.items[0] : from, range.min);
  reader.Read(two ? from.items[1] : from, range.max);
}
static Json WriteColors(const ColorRange& range) {
  return Json::List({ToJson(KindOf<Color>(), &range.min), ToJson(KindOf<Color>(), &range.max)});
}
AT_START(SpellAs<ValueRange, &ReadRange, &WriteRange>());
AT_START(SpellAs<ColorRange, &ReadColors, &WriteColors>());

static void PaintColors(const Palette::Exchange& exchange, ColorRange& range) {
  Palette::Apply(exchange, range.min);
  Palette::Apply(exchange, range.max);
}
AT_START(Palette::PaintsIn<ColorRange, &PaintColors>());

constexpr float kLongest = 300;   ///< seconds of one step; whoever waits longer sees no difference
constexpr float kEndless = 1e9f;  ///< seconds of a life that never ends

static Static<std::vector<Ref<ParticleSystem>>> systems;
static Static<int> seeds;

// ---- Playing -----------------------------------------------------------------------------------

template <class Work>
void ParticleSystem::ForEach(bool withChildren, Work work) {
  work(*this);
  if (!withChildren) return;
  // The comparison keeps the work from being done twice on this system if the search gives it as
  // well.
  for (const Ref<ParticleSystem>& below : GetComponentsInChildren<ParticleSystem>(true))
    if (below && below != Ref<ParticleSystem>(this)) work(*below);
}

void ParticleSystem::Play(bool withChildren) {
  ForEach(withChildren, [](ParticleSystem& it) {
    // A round may be over while its last particles live.
    const bool isOver = !it.main.loop && it.time >= it.main.duration;
    // A paused system skips this and goes on where it was; one in the middle of its round is left
    // alone. Particles that still live are kept in each case.
    if (it.state_ == State::Stopped || (it.state_ == State::Playing && isOver)) {
      it.time = 0;
      it.delay_ = it.main.startDelay;
      it.unborn_ = it.unbornWay_ = 0;
      // Forgets the last position, so that the way the object went in the meantime emits nothing
      // by distance.
      it.moved_ = false;
    }
    it.state_ = State::Playing;
  });
}

void ParticleSystem::Pause(bool withChildren) {
  ForEach(withChildren, [](ParticleSystem& it) {
    // Only a playing system may be paused. A stopped one would otherwise have its last particles
    // frozen, as AdvanceAll passes over paused systems.
    if (it.state_ == State::Playing) it.state_ = State::Paused;
  });
}

void ParticleSystem::Stop(bool withChildren) {
  ForEach(withChildren, [](ParticleSystem& it) { it.state_ = State::Stopped; });
}

void ParticleSystem::Clear(bool withChildren) {
  ForEach(withChildren, [](ParticleSystem& it) { it.particles_.clear(); });
}

void ParticleSystem::Simulate(float seconds, bool withChildren, bool restart, bool fixedTimeStep) {
  seconds = Mathf::Min(seconds, kLongest);
  ForEach(withChildren, [=](ParticleSystem& it) {
    if (restart) {
      it.state_ = State::Stopped;
      it.particles_.clear();
      // Without children, because ForEach already comes to each of them.
      it.Play(false);
    }
    const float step = fixedTimeStep ? Time::fixedDeltaTime : seconds;
    // With a fixed step of 0.02, 0.05 seconds become steps of 0.02, 0.02 and 0.01. Crumbs that
    // subtraction leaves below a millionth of a second are dropped.
    for (float left = seconds; left > 1e-6f; left -= step) it.Advance(Mathf::Min(left, step));
    if (restart) it.passed_ = 0;  // nobody has seen it
  });
}

bool ParticleSystem::IsAlive(bool withChildren) const {
  if (state_ != State::Stopped || !particles_.empty()) return true;
  if (!withChildren) return false;
  const auto below = GetComponentsInChildren<ParticleSystem>();
  return std::any_of(below.begin(), below.end(),
                     [](const Ref<ParticleSystem>& it) { return it->IsAlive(false); });
}

void ParticleSystem::OnEnable() {
  // The counter is shared by all systems, so each time one is enabled it gets another seed and
  // equal effects do not look the same.
  random_ = RandomStream(++*seeds);
  systems->push_back(this);
  if (main.playOnAwake) Play(false);
}

void ParticleSystem::OnDisable() {
  std::erase(*systems, Ref<ParticleSystem>(this));
  state_ = State::Stopped;
  particles_.clear();
}

void ParticleSystem::AdvanceAll() {
  Scratch<std::vector<Ref<ParticleSystem>>> all;
  *all = *systems;  // who is told of hits may change the list
  for (ParticleSystem& system : Alive(*all)) {
    if (system.state_ != State::Paused) system.Advance(Time::deltaTime);
    // Takes the time gathered since the last frame, including that from Simulate, and begins again
    // at zero. It runs for paused systems too, so their lastStep falls to 0 unless they are
    // stepped by hand.
    system.lastStep_ = std::exchange(system.passed_, 0.f);
  }
}

// ---- Particles ---------------------------------------------------------------------------------

int ParticleSystem::GetParticles(std::vector<Particle>& particles) const {
  particles = particles_;
  return particleCount();
}

void ParticleSystem::SetParticles(const std::vector<Particle>& particles, int count) {
  // A count below zero removes all particles, one too large takes the whole list. maxParticles is
  // not applied here, unlike in Add and Emit.
  count = Mathf::Clamp(count, 0, static_cast<int>(particles.size()));
  particles_.assign(particles.begin(), particles.begin() + count);
}

float ParticleSystem::GetCurrentSize(const Particle& particle) const {
  if (sizeOverLifetime.keys.empty()) return particle.startSize;
  const float age = 1 - particle.remainingLifetime / particle.startLifetime;
  return particle.startSize * sizeOverLifetime.Evaluate(age);
}

Color32 ParticleSystem::GetCurrentColor(const Particle& particle) const {
  const float age = 1 - particle.remainingLifetime / particle.startLifetime;
  return Color(particle.startColor) * colorOverLifetime.Evaluate(age);
}

const Transform* ParticleSystem::Space() const {
  switch (main.simulationSpace) {
    case ParticleSystemSimulationSpace::Local:
      return transform;
    case ParticleSystemSimulationSpace::Custom:
      // Null if no object is set, which callers treat like the world.
      return main.customSimulationSpace.Get();
    case ParticleSystemSimulationSpace::World:
      break;
  }
  return nullptr;
}

Matrix4x4 ParticleSystem::SimulationToWorld() const {
  const Transform* space = Space();
  return space ? space->LocalToWorld() : Matrix4x4::Identity;
}

// ---- Steps -------------------------------------------------------------------------------------

void ParticleSystem::Advance(float seconds) {
  seconds = Mathf::Min(seconds * main.simulationSpeed, kLongest);
  // A stopped system still steps while particles are left, and costs almost nothing afterwards.
  if (seconds <= 0 || (state_ == State::Stopped && particles_.empty())) return;
  passed_ += seconds;
  // Hits last for one step only, so GetCollisionEvents never mixes two steps.
  hits_.clear();
  // Moving comes before emission, because Emit itself gives new particles their share of this
  // step; the other way round they would fly it twice. They are first tested for collisions in the
  // next step.
  Move(seconds);
  if (collision.enabled) Collide(seconds);
  if (state_ != State::Stopped) Emerge(seconds);
  if (collision.sendMessages && !hits_.empty()) TellHits();
}

void ParticleSystem::Move(float seconds) {
  Vector3 push = forces.force;
  const Vector3 gravity = *Physics::gravity * main.gravityModifier;
  const Transform* space = Space();
  // Gravity is a world direction and must be turned into simulation space, where forces.force
  // already is.
  push += space ? space->InverseTransformDirection(gravity) : gravity;
  push *= seconds;
  // Exponential decay gives the same slowing for two half steps as for one whole step. A drag of 1
  // over half a second keeps about 0.61 of the speed.
  const float keeps = std::exp(-forces.drag * seconds);
  std::size_t living = 0;
  for (Particle& particle : particles_) {
    particle.remainingLifetime -= seconds;
    if (particle.remainingLifetime <= 0) continue;
    particle.velocity = (particle.velocity + push) * keeps;
    particle.position += particle.velocity * seconds;
    particle.rotation += particle.angularVelocity * seconds;
    // Survivors close up in place and keep their order: if the second of five dies, the third
    // moves to its slot. The write position never passes the one being read.
    particles_[living++] = particle;
  }
  particles_.resize(living);
}

void ParticleSystem::Emerge(float seconds) {
  if (delay_ > 0) {
    delay_ -= seconds;
    if (delay_ > 0) return;
    // Only what is left after the delay counts: 0.1 seconds of delay in a step of 0.25 leave 0.15
    // to emit in.
    seconds = -delay_;
    delay_ = 0;
  }
  const Vector3 position = SmoothMotion::SeenPlace(*transform);
  const Vector3 way = moved_ ? position - lastPosition_ : Vector3::Zero;
  lastPosition_ = position;
  moved_ = true;

  const float duration = Mathf::Max(main.duration, 0.01f);
  const bool over = time >= duration && !main.loop;
  if (over) {
    // The round is over, but the system counts as playing until its last particle is gone.
    if (particles_.empty()) state_ = State::Stopped;
    return;
  }
  const float emitting = main.loop ? seconds : Mathf::Min(seconds, duration - time);
  if (emission.enabled) {
    // At 10 a second, a step of 0.016 adds 0.16. The seventh brings 1.12: one particle is born and
    // 0.12 stays for later.
    unborn_ += emission.rateOverTime * emitting;
    unbornWay_ += emission.rateOverDistance * way.Magnitude();
    const int count = static_cast<int>(unborn_), onTheWay = static_cast<int>(unbornWay_);
    unborn_ -= static_cast<float>(count);
    unbornWay_ -= static_cast<float>(onTheWay);
    Emit(count + onTheWay, seconds, way);
  }
  // Splits the step where a round ends. At 4.9 of 5 seconds with 0.3 to go, bursts are looked for
  // from 4.9 to 5, then from 0 to 0.2.
  for (float left = emitting; left > 0;) {
    const float next = Mathf::Min(time + left, duration);
    if (emission.enabled) EmitBursts(time, next);
    // The smallest amount taken off ends the loop even when rounding leaves time where it was.
    left -= Mathf::Max(next - time, 1e-5f);
    time = next >= duration && main.loop ? 0 : next;
  }
}

void ParticleSystem::EmitBursts(float from, float to) {
  for (const Burst& burst : emission.bursts) {
    // Keeps the division below from meeting a zero interval.
    const float interval = Mathf::Max(burst.interval, 0.001f);
    // Starts near the first cycle that can matter instead of counting from zero. For a burst at 1
    // with an interval of 0.5 and a step from 2.2, this is cycle 2, due at 2.0; it is skipped and
    // 2.5 comes next.
    int cycle = Mathf::Max(0, Mathf::FloorToInt((from - burst.time) / interval));
    for (; burst.cycles <= 0 || cycle < burst.cycles; ++cycle) {
      const float at = burst.time + static_cast<float>(cycle) * interval;
      // The start belongs to the span and the end does not, so a burst due exactly between two
      // steps happens once.
      if (at < from) continue;
      if (at >= to) break;
      if (burst.probability < 1 && random_.value() > burst.probability) continue;
      // The added 1 lets maxCount itself be drawn.
      Emit(random_.Range(burst.minCount, burst.maxCount + 1));
    }
  }
}

void ParticleSystem::Emit(int count) { Emit(count, 0, Vector3::Zero); }

void ParticleSystem::Emit(int count, float seconds, Vector3 way) {
  // Cuts the number down to the room left. It may be negative after SetParticles or a lowered
  // limit, which the next line catches.
  count = Mathf::Min(count, main.maxParticles - particleCount());
  if (count <= 0) return;
  const bool local = main.simulationSpace == ParticleSystemSimulationSpace::Local;
  const Matrix4x4 place =
      Matrix4x4::TRS(shape.position, Quaternion::Euler(shape.rotation), Vector3::One);
  // Applied from right to left: from the shape to the object, to the world and then into
  // simulation space. Local particles need only the first part.
  const Matrix4x4 toSpace = local
                                ? place
                                : SimulationToWorld().Inverse() * SmoothMotion::BackOf(*transform) *
                                      transform->LocalToWorld() * place;
  for (int i = 0; i < count; ++i) {
    Particle particle = Make();
    const float speed = particle.velocity.Magnitude();
    particle.position = toSpace.MultiplyPoint3x4(particle.position);
    // The matrix may scale, so only its direction is used and the drawn speed is put back.
    particle.velocity = toSpace.MultiplyVector(particle.velocity).Normalized() * speed;
    // Born at some moment of the step, where the object was then: otherwise they come in clouds.
    const float age = (static_cast<float>(i) + random_.value()) / static_cast<float>(count);
    particle.position += particle.velocity * (age * seconds);
    particle.remainingLifetime -= age * seconds;
    // In world space the object's way does not carry particles along, so an older one is set back
    // to where the object was at its birth.
    if (main.simulationSpace == ParticleSystemSimulationSpace::World)
      particle.position -= way * age;
    particles_.push_back(particle);
  }
}

Particle ParticleSystem::Make() {
  const auto draw = [this](ValueRange range) { return random_.Range(range.min, range.max); };
  Particle particle;
  const float life = draw(main.startLifetime);
  // The lower limit keeps later divisions by startLifetime from meeting zero.
  particle.startLifetime = life < kEndless ? Mathf::Max(1e-4f, life) : kEndless;  // no number, too
  particle.remainingLifetime = particle.startLifetime;
  particle.startSize = draw(main.startSize);
  particle.rotation = draw(main.startRotation);
  particle.angularVelocity = draw(forces.angularVelocity);
  particle.startColor = Color::Lerp(main.startColor.min, main.startColor.max, random_.value());
  particle.randomSeed = static_cast<std::uint32_t>(random_.Range(0, 1 << 30));

  Vector3 way = Vector3::Forward;
  const float turn = random_.value() * shape.arc * Mathf::kDeg2Rad;
  // A thickness of 0 always gives 1, the surface. At 1 the square root spreads points evenly over
  // a disc instead of crowding its middle; at 0.5, a draw of 0.25 gives 1 - 0.5 * 0.5 = 0.75.
  const float out = 1 - shape.radiusThickness * (1 - std::sqrt(random_.value()));
  const Vector3 around(std::cos(turn), std::sin(turn));
  switch (shape.type) {
    case ParticleSystemShapeType::Point:
      break;
    case ParticleSystemShapeType::Sphere:
    case ParticleSystemShapeType::Hemisphere:
      way = random_.onUnitSphere();
      if (shape.type == ParticleSystemShapeType::Hemisphere) way.z = Mathf::Abs(way.z);
      particle.position = way * (shape.radius * out);
      break;
    case ParticleSystemShapeType::Cone: {
      // The lean grows with the distance from the middle: at an angle of 25, a particle halfway
      // out leans by 12.5 degrees and one at the rim by all 25.
      const float lean = shape.angle * out * Mathf::kDeg2Rad;
      way = around * std::sin(lean) + Vector3::Forward * std::cos(lean);
      particle.position = around * (shape.radius * out);
      break;
    }
    case ParticleSystemShapeType::Circle:
      way = around;
      particle.position = around * (shape.radius * out);
      break;
    case ParticleSystemShapeType::Box:
      // Point, Box and Edge leave the way at its initial forward direction.
      particle.position = Vector3::Scale(
          shape.box, {random_.value() - 0.5f, random_.value() - 0.5f, random_.value() - 0.5f});
      break;
    case ParticleSystemShapeType::Edge:
      particle.position = Vector3::Right * (shape.radius * random_.Range(-1.f, 1.f));
      break;
  }
  if (shape.randomDirection > 0)
    way = Vector3::Lerp(way, random_.onUnitSphere(), shape.randomDirection).Normalized();
  particle.velocity = way * draw(main.startSpeed);
  return particle;
}

// ---- Collisions --------------------------------------------------------------------------------

void ParticleSystem::Collide(float seconds) {
  // Rays are dear: those of large systems take turns and look back on all that they have flown
  // since.
  constexpr std::size_t kRays = 256;
  // Rounds up: 256 particles take one turn, 600 take three, so each step tests every third
  // particle.
  const std::size_t turns = (particles_.size() + kRays - 1) / kRays;
  if (turns == 0) return;
  const Matrix4x4 toWorld = SimulationToWorld(), toSpace = toWorld.Inverse();
  for (std::size_t i = ++turn_ % turns; i < particles_.size(); i += turns) {
    Particle& particle = particles_[i];
    const Vector3 velocity = toWorld.MultiplyVector(particle.velocity);
    const float age = particle.startLifetime - particle.remainingLifetime;
    // Looks back over as many steps as there are turns, but not past the particle's birth, or it
    // could hit things behind its origin.
    const Vector3 way = velocity * Mathf::Min(seconds * static_cast<float>(turns), age);
    const Vector3 to = toWorld.MultiplyPoint3x4(particle.position);
    if (way == Vector3::Zero) continue;
    const RaycastHit hit = Physics::Linecast(to - way, to, collision.collidesWith);
    if (!hit) continue;
    hits_.push_back({hit.collider, hit.point, hit.normal, velocity});
    const Vector3 into = Vector3::Project(velocity, hit.normal);
    // For a velocity of (3, -4, 0) on flat ground, with dampen 0.1 and bounce 0.5, the part along
    // the ground becomes 2.7 and the part into it turns to 2 upwards.
    const Vector3 after = (velocity - into) * (1 - collision.dampen) - into * collision.bounce;
    particle.velocity = toSpace.MultiplyVector(after);
    // A millimetre off the surface, so that the next ray does not begin right on it.
    particle.position = toSpace.MultiplyPoint3x4(hit.point + hit.normal * 0.001f);
    // A loss of 1 uses up the whole life; the particle is then removed by the next Move.
    particle.remainingLifetime -= collision.lifetimeLoss * particle.startLifetime;
  }
}

void ParticleSystem::TellHits() {
  std::vector<Ref<GameObject>> told;
  for (const ParticleCollisionEvent& hit : hits_) {
    const Collider* collider = hit.collider.Get();
    // However many particles hit an object in a step, it is told once; GetCollisionEvents gives
    // the single hits.
    if (collider && std::find(told.begin(), told.end(), collider->gameObject) == told.end())
      told.push_back(collider->gameObject);
  }
  // Goes through the collected objects and not through hits_, which a receiver would clear by
  // calling Simulate on this system.
  for (GameObject& other : Alive(told)) {
    constexpr auto kMessage = MessageIndex::OnParticleCollision;
    Messenger::Send<&Messenger::OnParticleCollision>(*gameObject, kMessage, other);
    Messenger::Send<&Messenger::OnParticleCollision>(other, kMessage, *gameObject);
  }
}

std::vector<ParticleCollisionEvent> ParticleSystem::GetCollisionEvents(
    const GameObject& other) const {
  std::vector<ParticleCollisionEvent> events;
  for (const ParticleCollisionEvent& hit : hits_) {
    const Collider* collider = hit.collider.Get();
    // Hits whose collider no longer exists are left out.
    if (collider && collider->gameObject == &other) events.push_back(hit);
  }
  return events;
}

}  // namespace engine
