/*
 * Draws the physics world as lines around the main camera while the debug flag is on. In each
 * frame Show asks the world for the solids near the camera, picks a colour by their state and has
 * their shapes split into pieces, which Outline draws as triangles, boxes or rounded forms.
 * Bullet's contact points follow as short lines along their normals.
 */
#include "engine/graphics/Camera.h"
#include "engine/graphics/Graphics.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

constexpr Color kStill(0.4f, 0.5f, 0.6f), kAwake(1, 0.8f, 0.3f), kAsleep(0.5f, 0.4f, 0.2f),
    kKinematic(0.4f, 0.8f, 1), kTrigger(0.3f, 1, 0.4f), kCharacter(1, 1, 1),
    kContact(1, 0.2f, 0.2f);

// The first match wins: a trigger on a sleeping body is shown as a trigger.
Color ColorOf(const Solid& solid) {
  if (solid.isTrigger) return kTrigger;
  if (solid.isController) return kCharacter;
  if (!solid.body) return kStill;
  if (!solid.body->IsDynamic()) return kKinematic;
  return solid.body->bullet.isActive() ? kAwake : kAsleep;
}

/// Half a circle from `x` over `y` to -x.
template <class Draw>
void Arc(const Vec& center, const Vec& x, const Vec& y, Draw draw) {
  // Eight straight parts of 22.5 degrees each.
  constexpr int kParts = 8;
  Vec last = center + x;
  for (int i = 1; i <= kParts; ++i) {
    const float angle = Mathf::kPi * i / kParts;
    const Vec next = center + x * std::cos(angle) + y * std::sin(angle);
    draw(last, next);
    last = next;
  }
}

template <class Draw>
void Outline(const Piece& piece, Draw draw) {
  if (piece.kind == Piece::kTriangle) {
    draw(piece.a, piece.b);
    draw(piece.b, piece.c);
    draw(piece.c, piece.a);
  } else if (piece.kind == Piece::kBox) {
    // Each bit of a corner's number stands for one axis. Drawing only from corners where the bit
    // is unset gives each of the 12 edges once: corner 0 starts three, corner 7 none.
    for (int i = 0; i < 8; ++i)
      for (const int axis : {1, 2, 4})
        if (!(i & axis)) draw(piece.Corner(i), piece.Corner(i | axis));
  } else if (piece.kind == Piece::kRound) {
    Vec up = piece.b - piece.a;
    // For a sphere both ends coincide and there is no direction to normalize, so a fixed one is
    // used.
    up = up.length2() > 0 ? up.normalized() : kUp;
    Vec side, ahead;
    btPlaneSpace1(up, side, ahead);
    up *= piece.radius, side *= piece.radius, ahead *= piece.radius;
    // Two outlines at right angles, each made of a half circle at either end and two straight
    // sides, which shrink to nothing for a sphere.
    for (const Vec& across : {side, ahead}) {
      Arc(piece.b, across, up, draw);
      Arc(piece.a, across, -up, draw);
      for (const Vec& edge : {across, -across}) draw(piece.a + edge, piece.b + edge);
    }
    for (const Vec& end : {piece.a, piece.b}) {
      Arc(end, side, ahead, draw);
      Arc(end, -side, -ahead, draw);
    }
  }
}

void Show() {
  constexpr float kReach = 40;
  // The camera is only looked up while the flag is on; without a camera nothing is drawn.
  const Ref<Camera> camera = *Collider::debugDrawing ? Camera::main() : nullptr;
  if (!camera) return;
  PhysicsWorld& world = PhysicsWorld::Get();
  const Vec center = ToBullet(camera->transform->Position());
  const Box space = Box{center, center}.Grown(kReach);
  for (const Solid* solid : world.Around(space)) {
    const Color color = ColorOf(*solid);
    const auto draw = [&](const Vec& from, const Vec& to) {
      Graphics::DrawLine(FromBullet(from), FromBullet(to), color);
    };
    VisitPieces(solid, *solid->shape, solid->Pose(), space, kZero, [&](const Piece& piece) {
      Outline(piece, draw);
      return true;
    });
  }
  btDispatcher& dispatcher = *world.Bullet().getDispatcher();
  for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
    const btPersistentManifold& manifold = *dispatcher.getManifoldByIndexInternal(i);
    for (int j = 0; j < manifold.getNumContacts(); ++j) {
      const btManifoldPoint& point = manifold.getContactPoint(j);
      const Vec at = point.getPositionWorldOnB();
      // Squared lengths spare the root: a contact counts when its square is below 1600.
      if ((at - center).length2() < kReach * kReach)
        Graphics::DrawLine(FromBullet(at), FromBullet(at + point.m_normalWorldOnB * 0.3f),
                           kContact);
    }
  }
}

// After LateUpdate, when everything stands where it will be seen.
AT_START(Frame::On(Frame::kAudio, &Show));

}  // namespace
}  // namespace engine
