#include "engine/physics/CharacterController.h"

#include <algorithm>
#include <optional>

#include "engine/base/Log.h"
#include "engine/base/Scratch.h"
#include "engine/physics/Collision.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Messenger.h"
#include "engine/scene/Transform.h"

namespace engine {

DESCRIBE(CharacterController, FIELDS(radius, height, center, slopeLimit, stepOffset))

namespace {

Vec Level(const Vec& v) { return {v.x(), 0, v.z()}; }
/// So short that it has no direction: normalised it may be no number.
bool IsNone(const Vec& v) { return v.length2() < 1e-12f; }

/// What was touched on one part of a move. `way` goes up, level or down, never the whole way: that
/// points down under a steady push, and then no loose thing would ever be pushed.
struct Contact {
  Touch touch;
  Vec way;
};

/// Works out one move. All places are relative to where it begins.
///
/// Two outlines serve it. The *tall* one is longer by the gap at both ends; it moves up and down
/// and rests, so the gap below is exact along the vertical on every slope. The *bare* one moves
/// level, above unevenness lower than the gap and almost up to the walls; `Settle` then lifts it
/// and pushes it back to where it keeps its gap.
class Mover {
 public:
  Mover(const CharacterController& controller, const Vec& start, const Vec& way)
      : radius_(controller.radius),
        height_(std::max(controller.height, 2 * controller.radius)),
        step_(controller.stepOffset),
        walkable_(std::cos(controller.slopeLimit * Mathf::kDeg2Rad) - 1e-4f) {
    pieces_.clear();
    contacts_.clear();
    Gather(controller, start, way);
  }

  /// Gives where it ends.
  Vec Go(const Vec& way) {
    inside_ = std::any_of(pieces_.begin(), pieces_.end(), [&](const Piece& piece) {
      return !IsFar(piece, Bare(kZero), kZero, radius_) &&
             Nearest(Bare(kZero), piece).distance < radius_;
    });
    Vec at = kZero;
    if (way.y() > 0) at = Vertical(at, way.y());
    at = Sideways(at, Level(way), way.y() <= 0);
    if (way.y() < 0) at = Vertical(at, way.y());
    return at;
  }

  const std::vector<Contact>& Contacts() const { return contacts_; }

 private:
  static constexpr float kGap = CharacterController::kSkinWidth;
  static constexpr float kPush = 0.2f;     // metres a move out of what it is inside of
  static constexpr float kEase = 0.02f;    // metres a move back to the full gap
  static constexpr float kShell = 0.004f;  // metres a level sweep leaves to a wall
  static constexpr float kFar = 100;       // metres
  static constexpr float kNoise = 2e-5f;   // metres not worth a correction
  static constexpr float kCarries = 0.2f;  // least normal.y that can carry the body (78 degrees)
  static constexpr float kClear = 0.02f;   // metres it then keeps to an edge that it rises along
  static constexpr float kHeavy = 20;      // kilograms; what is lighter doesn't push it aside

  Axis Bare(const Vec& p) const { return {p + kUp * radius_, kUp * (height_ - 2 * radius_)}; }
  Axis Tall(const Vec& p) const {
    return {p + kUp * (radius_ - kGap), kUp * (height_ - 2 * (radius_ - kGap))};
  }
  bool IsWalkable(const Vec& normal) const { return normal.y() >= walkable_; }
  /// Whether what it touches from below is rather beside its head than above it.
  static bool IsBeside(const Vec& normal) { return normal.y() < -kCarries && normal.y() > -0.7f; }
  /// Physics stops such a thing at the body. If that gave way first, the two would never touch.
  static bool IsLight(const Solid& solid) {
    return solid.body && solid.body->IsDynamic() && solid.body->component.Mass() < kHeavy;
  }

  void Gather(const CharacterController& controller, const Vec& start, const Vec& way) {
    const Vec side = Level(way);
    const Vec ahead = IsNone(side) ? way : way + side.normalized() * radius_;  // for steps
    const float room = radius_ + kGap + kPush;
    const Box space =
        Box{Vec(-room, -kGap - kPush, -room), Vec(room, height_ + kGap + kPush + step_, room)}
            .Along(ahead);
    const Solid& self = PhysicsWorld::Shaped(controller);
    for (const Solid* solid : PhysicsWorld::Get().Around({space.low + start, space.high + start})) {
      if (solid->isTrigger || solid->collider.transform->IsChildOf(*controller.transform) ||
          !PhysicsWorld::MayTouch(self, *solid))
        continue;
      btTransform pose = solid->Pose();
      pose.setOrigin(pose.getOrigin() - start);
      const std::size_t first = pieces_.size();
      AddPieces(solid, *solid->shape, pose, space, kZero, pieces_);
      if (solid->form.isClosed && AddWayOut(*solid, pose))
        for (std::size_t i = first; i < pieces_.size(); ++i) pieces_[i].isSkin = true;
      if (first < pieces_.size() && pieces_[first].kind == Piece::kCore) LeaveHull(first);
    }
  }

  /// How many metres a point is from where it leaves a closed surface on that way; `kFar` outside.
  static float FindBack(const Solid& solid, const btTransform& pose, const Vec& from,
                        const Vec& way) {
    static std::vector<Piece> pieces;
    pieces.clear();
    AddPieces(&solid, *solid.shape, pose, {from, from}, way * kFar, pieces);
    Touch first;
    first.time = kFar;
    bool isBack = false;
    for (const Piece& piece : pieces)
      if (Sweep(piece, {from, kZero}, 0, way, first)) isBack = piece.face.dot(way) > 0;
    return isBack ? first.time : kFar;
  }

  /// Deep inside a closed surface there may be no triangle near. A big block then takes its place
  /// that ends where the surface is nearest.
  bool AddWayOut(const Solid& solid, const btTransform& pose) {
    const Vec middle = kUp * (height_ / 2);
    Box bounds;
    solid.shape->getAabb(pose, bounds.low, bounds.high);
    if (!bounds.Meets({middle, middle})) return false;
    // Right below an edge one look may slip past the face there. Two beside each other don't.
    const Vec beside(0.001f, 0, 0.0007f);
    for (const Vec& from : {middle, middle + beside})
      if (FindBack(solid, pose, from, kUp) == kFar) return false;
    float nearest = kFar;
    Vec out = kUp;
    for (const Vec& way : {kUp, Vec(1, 0, 0), Vec(-1, 0, 0), Vec(0, 0, 1), Vec(0, 0, -1)})
      if (const float time = FindBack(solid, pose, middle, way); time < nearest)
        nearest = time, out = way;
    AddBlock(solid, middle + out * nearest, out);
    return true;
  }

  /// A big block that ends at `on`, where `out` leads away from it.
  void AddBlock(const Solid& solid, const Vec& on, const Vec& out) {
    Piece block{Piece::kBox, &solid, btTransform(shortestArcQuat(kUp, out), on - out * kFar)};
    block.half = Vec(kFar, kFar, kFar);
    block.bounds = Box::Around(block.pose.getOrigin(), block.half * 2);
    pieces_.push_back(block);
  }

  /// Where a hull has come round the body, such a block takes its place, too: all around are rims
  /// of its triangles, which would hold the body there.
  void LeaveHull(std::size_t first) {
    Touch near = Nearest(Bare(kZero), pieces_[first]);
    for (std::size_t i = first + 1; i < pieces_.size() && near.distance >= 0; ++i)
      near = std::min(near, Nearest(Bare(kZero), pieces_[i]));
    if (near.distance > radius_ - kGap) return;
    pieces_.resize(first);
    AddBlock(*near.solid, near.point, near.normal);
  }

  /// With `brushesPast` nothing light at its side holds it: physics moves that out of the way.
  Touch First(const Axis& axis, float radius, const Vec& way, bool brushesPast = false) const {
    Touch first;
    for (const Piece& piece : pieces_) {
      if (IsFar(piece, axis, way, radius)) continue;
      const Touch before = first;
      if (Sweep(piece, axis, radius, way, first) && brushesPast && IsLight(*piece.solid) &&
          std::fabs(first.normal.y()) < kCarries)
        first = before;
    }
    return first;
  }

  void Report(const Touch& touch, const Vec& way) {
    for (const Contact& known : contacts_)
      if (known.touch.solid == touch.solid && known.way.dot(way) > 0) return;
    contacts_.push_back({touch, way});
  }

  /// Up or down until something carries or stops it. It never slides along what it lands on:
  /// standing on a slope under a steady push must not creep. Only walls make it give way, and on
  /// its way up what touches its shoulder, such as a gallery's edge.
  Vec Vertical(Vec at, float rise) {
    Vec aside = kZero;
    for (int i = 0; i < 4; ++i) {
      const Vec upright = kUp * rise, way = upright + aside;
      const Touch hit = First(Tall(at), radius_, way, rise > 0);
      at += way * hit.time;
      rise *= 1 - hit.time;
      if (!hit.solid) break;
      Report(hit, upright);
      if (rise > 0 && IsBeside(hit.normal)) {
        const Vec out = Level(hit.normal);
        aside = out * ((kClear - hit.normal.y() * rise) / out.length2());
        continue;
      }
      if (std::fabs(hit.normal.y()) > kCarries || stepped_) break;
      at = Settle(at, kZero);
      aside = kZero;
    }
    return at;
  }

  /// Level, or along walkable ground without losing level distance; around walls.
  Vec Slide(const Vec& start, const Vec& side, Vec ground = kUp) {
    Vec at = start, rest = side, walls[4];
    int count = 0;
    for (int i = 0; i < 4 && !IsNone(rest); ++i) {
      const Vec way = rest - kUp * (ground.dot(rest) / ground.y());
      // Each round may come a little nearer, so that no wall stops the way along itself.
      const Touch hit = First(Bare(at), radius_ + kShell * (1 - 0.2f * i), way);
      at += way * hit.time;
      rest *= 1 - hit.time;
      if (!hit.solid && !count) at = {start.x() + side.x(), at.y(), start.z() + side.z()};
      if (!hit.solid) break;
      if (IsWalkable(hit.normal)) {
        ground = hit.normal;
        continue;
      }
      Report(hit, side);
      const Vec wall = Level(hit.normal);
      walls[count++] = wall.length() > 0.05f ? wall.normalized() : -side.normalized();
      for (int w = 0; w < count; ++w) rest -= walls[w] * std::min(0.f, rest.dot(walls[w]));
      for (int w = 0; w < count; ++w)
        if (rest.dot(walls[w]) < -0.02f * rest.length()) rest = kZero;  // a corner
      if (rest.dot(side) <= 0) break;
    }
    Vec push = Settle(at, side) - at;
    blocked_ = count > 0 || Level(push).length() > kNoise;
    // Its own way may be undone at once; what others did to it only gently.
    const float most = side.length() + (inside_ ? kPush : kEase);
    for (int i = 0; i < 10 && Level(at + push - start).length() > most; ++i) push *= 0.8f;
    return at + push;
  }

  /// Slides; when that is blocked, tries again along the ground or from a step higher, and keeps
  /// the better way.
  Vec Sideways(const Vec& at, const Vec& side, bool mayStep) {
    const std::size_t before = contacts_.size();
    const Vec plain = Slide(at, side);
    if (!blocked_ || !mayStep || IsNone(side)) return plain;
    const Touch ground = First(Tall(at), radius_, kUp * -0.1f);
    if (!ground.solid) return plain;  // in the air

    const Vec ahead = side.normalized();
    const float descent = ground.normal.dot(side) / ground.normal.y();
    if (descent > 1e-4f && descent < kPush) {  // farther down nothing was gathered
      // Downhill a low ceiling stops what goes level.
      const std::vector<Contact> known = contacts_;
      contacts_.resize(before);
      const Vec down = Slide(at, side, ground.normal);
      if ((down - plain).dot(ahead) > 1e-4f) return down;
      contacts_ = known;
    }
    if (step_ <= 0) return plain;

    const std::size_t after = contacts_.size();
    const float lift = step_ * First(Tall(at), radius_, kUp * step_).time;
    const Vec raised = Slide(at + kUp * lift, side);
    contacts_.resize(after);
    if ((raised - plain).dot(ahead) < 1e-4f) return plain;

    // The touched point counts, not the feet: a round body on an edge is lower than the edge.
    const float highest = at.y() - kGap + step_ + 1e-3f;
    const auto stands = [&](const Touch& landing) {
      return landing.solid && IsWalkable(landing.normal) && landing.point.y() <= highest;
    };
    // On its first steps up the body leans on an edge, which says nothing: a steep slope or a wall
    // too high feels the same. So look where it would stand a little further on.
    const Vec drop = kUp * (at.y() - raised.y());
    const Touch landing = First(Tall(raised), radius_, drop);
    const float edge = radius_ * (1 - std::sqrt(1 - walkable_ * walkable_)) + 0.05f;
    bool good = stands(landing);
    for (float further = edge; !good && further <= edge + kGap; further += kGap) {
      const Vec on = ahead * (further * First(Bare(raised), radius_, ahead * further).time);
      good = stands(First(Tall(raised + on), radius_, drop));
    }
    if (!good) return plain;
    // Up there he came nearer to the wall beside him, over whose foot he would now stand.
    const Vec stepped = Settle(raised + drop * landing.time, side);
    contacts_.resize(after);
    if ((stepped - plain).dot(ahead) < 1e-4f) return plain;
    contacts_.resize(before);
    stepped_ = true;
    return stepped;
  }

  /// What a touch asks for. Up and down the tall outline holds the gap already; walls need it here.
  static float Want(const Vec& n) { return kGap * std::max(0.f, 1 - std::fabs(n.y()) / kCarries); }
  /// The push that gains one metre of distance. Ground pushes straight up and flat ceilings
  /// straight down, all else level: so no slope makes the body creep, and no steep one lifts it.
  Vec Out(const Vec& normal) const {
    const bool upright = IsWalkable(normal) || normal.y() < -0.99f;
    return upright ? kUp / normal.y() : Level(normal) / Level(normal).length2();
  }

  /// How much of the gap to a light thing was missing before the move: that much it has come nearer
  /// by itself.
  float GainOf(const Piece& piece, const Touch& touch) const {
    const float before = Nearest(Tall(kZero), piece).distance - radius_;
    return std::max(0.f, Want(touch.normal) - before);
  }

  /// Restores the gap and leaves what the body is inside of; stays where that can't be done.
  Vec Settle(const Vec& at, const Vec& side) {
    FindNear(at, side);
    for (const float share : {1.f, 0.5f, 0.25f, 0.f})  // of the gap, where there is little room
      if (const auto push = PushOut(share))
        return push->isZero() ? at : at + *push * First(Bare(at), radius_, *push).time;
    return at;
  }

  /// What is so near that it may push; reports what it runs against on its way.
  void FindNear(const Vec& at, const Vec& side) {
    near_.clear();
    for (const Piece& piece : pieces_) {
      if (IsFar(piece, Tall(at), kZero, radius_ + kGap + kPush)) continue;
      Touch touch = Nearest(Tall(at), piece);
      touch.distance -= radius_;
      if (IsLight(*piece.solid) && !IsWalkable(touch.normal))
        touch.distance += GainOf(piece, touch);
      if (touch.distance < kGap + kPush) near_.push_back(touch);
    }
    std::sort(near_.begin(), near_.end());
    std::size_t kept = 0;
    for (const Touch& touch : near_) {
      // The next triangle or box of the same wall is nearest at its edge and would push askew.
      const bool covered = std::any_of(near_.begin(), near_.begin() + kept, [&](const Touch& k) {
        return std::fabs(k.normal.dot(touch.point - k.point)) < 1e-4f;
      });
      if (covered) continue;
      if (Want(touch.normal) - touch.distance > 1e-4f && !IsWalkable(touch.normal) &&
          touch.normal.dot(side) < -1e-4f * side.length())
        Report(touch, side);
      near_[kept++] = touch;
    }
    near_.resize(kept);
  }

  /// The way on which all that is near gets its share of the gap; none without room for that.
  std::optional<Vec> PushOut(float share) {
    Vec push = kZero;
    for (Touch& touch : near_) touch.time = 0;  // now how far it has pushed
    float before = kFar;                        // the worst need some rounds ago
    for (int i = 0; i < 100; ++i) {
      // What pushed farther than it must beside the others gives way again. So the body ends as
      // near as can be to where it went, and stands still in a corner that it runs against.
      const bool givesWay = i < 64;
      float most = kNoise, change = 0;
      Touch* pressing = nullptr;
      for (Touch& touch : near_) {
        const float need = Want(touch.normal) * share - touch.distance - touch.normal.dot(push);
        const float wish = std::max(need, givesWay ? -touch.time : 0.f);
        if (std::fabs(wish) > most) most = std::fabs(wish), change = wish, pressing = &touch;
      }
      if (!pressing) {
        push.setY(std::min(push.y(), kPush));
        return push;
      }
      if (!givesWay && i % 16 == 15) {
        if (most > before * 0.7f) break;  // it doesn't get less
        before = most;
      }
      push += Out(pressing->normal) * change;
      pressing->time += change;
    }
    return {};
  }

  const float radius_, height_, step_, walkable_;
  bool inside_ = false, blocked_ = false, stepped_ = false;
  // Movers follow one another, and take over the memory of the last.
  static inline std::vector<Piece> pieces_;
  static inline std::vector<Touch> near_;
  static inline std::vector<Contact> contacts_;
};

}  // namespace

Form CharacterController::MakeForm() const {
  if (!(radius > 0) || !std::isfinite(radius + height)) return {};
  const float length = std::max(0.f, height - 2 * radius);
  return {std::make_shared<btCapsuleShape>(radius, length),
          btTransform(btQuaternion::getIdentity(), ToBullet(center))};
}

bool CharacterController::Fits(const Form& form) const {
  if (!form.shape) return !(radius > 0);
  const auto& capsule = static_cast<const btCapsuleShape&>(*form.shape);
  return capsule.getRadius() == radius &&
         capsule.getHalfHeight() == std::max(0.f, height - 2 * radius) / 2 &&
         ExactlyEqual()(FromBullet(form.place.getOrigin()), center);
}

void CharacterController::Move(Vector3 way) {
  if (!std::isfinite(way.SqrMagnitude())) {
    Log::Error("Refused a move that is no number", this);
    return;
  }
  if (!isActiveAndEnabled()) return;
  const Vector3 position = transform->Position();
  const Vector3 feet = position + center - Vector3::Up * (Mathf::Max(height / 2, radius));
  Mover mover(*this, ToBullet(feet), ToBullet(way));
  const Vector3 moved = FromBullet(mover.Go(ToBullet(way)));
  transform->SetPosition(position + moved);  // bit for bit where it wanted to if nothing was there
  velocity = Time::deltaTime > 0 ? (transform->Position() - position) / Time::deltaTime : Vector3();

  isGrounded = false;
  Scratch<std::vector<ControllerColliderHit>> hits;
  for (const Contact& contact : mover.Contacts()) {
    Solid& solid = const_cast<Solid&>(*contact.touch.solid);
    const auto& thing = solid.body ? static_cast<Component&>(solid.body->component)
                                   : static_cast<Component&>(solid.collider);
    isGrounded |= contact.way.y() < 0 && contact.touch.normal.y() > 0;
    hits->push_back({this, &solid.collider, solid.body ? &solid.body->component : nullptr,
                     thing.gameObject, thing.transform, FromBullet(contact.touch.point) + feet,
                     FromBullet(contact.touch.normal), FromBullet(contact.way).Normalized()});
  }
  for (const ControllerColliderHit& hit : *hits)
    if (hit.collider)
      Messenger::Send<&Messenger::OnControllerColliderHit>(
          *gameObject, MessageIndex::OnControllerColliderHit, hit);
}

}  // namespace engine
