#pragma once

#include <utility>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/projectiles/ColourSchemes.h"
#include "halvorn/combat/projectiles/Homing.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
struct RaycastHit;
class Rigidbody;
class TrailRenderer;
}  // namespace engine

namespace halvorn {

class PidRotationDriver;
class StunnableBody;
class WeaponController;
class WeaponItem;
struct SeenSurface;

/// For components on a projectile that do something when its flight ends.
struct ProjectileExpiryListener {
  virtual ~ProjectileExpiryListener() = default;
  virtual void OnProjectileExpired() = 0;
};

/// For components of hit effects and blasts that want to know whose they are.
struct ProjectileSourceSink {
  virtual ~ProjectileSourceSink() = default;
  virtual void SetSource(Ref<StunnableBody> owner, Ref<WeaponItem> weapon) = 0;
  virtual void SetDirection(Vector3 velocity) = 0;
};

/// Shots bounce off its object, whatever their weapon says.
class BounceSurface : public Behaviour {
  TYPE(BounceSurface, Behaviour)
};

/// No shot sticks in its object that is meant to be picked up again.
class NoStickMarker : public Behaviour {
  TYPE(NoStickMarker, Behaviour)
};

/// A shot in flight: it moves as its weapon says, hits what it meets and ends. Whoever fires takes
/// it from the pool, places it and calls SetOwner, Setup and Launch.
///
/// By itself it feels its way ahead in each frame, so that no wall is too thin for it, and costs
/// next to nothing. With a Rigidbody and a collider it is a thing that rolls, is pushed and can be
/// hit.
class Projectile : public Behaviour, public PoolHooks {
 public:
  float radius = 0.05f;        ///< metres; what it touches while it has no Rigidbody
  bool ignoresPlayer = false;  ///< passes through him
  bool noPooling = false;      ///< is made anew for each shot
  bool expireOnStick = false;  ///< ends in the moment in which it sticks
  Ref<GameObject> trailPrefab;
  std::vector<Ref<GameObject>> stuckObjects;  ///< seen while it sticks
  TintedParts tintedParts;                    ///< what its weapon dyes

  /// How many shots it has come out of, one out of the other. From 3 on it has no lifetime.
  int generation = 0;

  void SetOwner(Ref<StunnableBody> owner) { owner_ = owner; }
  /// With the controller that fires it; none for shots out of other shots.
  void Setup(Ref<WeaponItem> weapon, Ref<WeaponController> controller);
  void Launch();
  void SetSpeedOverride(float speed) { flight_.speedOverride = speed; }  ///< -1 for none
  /// It swells at the muzzle of that hand. Where it is now it leaves from.
  void RipenOn(Ref<Transform> hand, Vector3 muzzle);
  /// Nothing below that root is in its way.
  void PassThrough(Ref<Transform> root);
  /// It is one of the few that its weapon may have in the air.
  void CountAsUse();

  /// It has touched something. The player calls it too, when he walks into one.
  void HandleHit(GameObject& object, Collider& collider, Vector3 normal, Vector3 point);
  void Explode();  ///< and flies on
  void Expire();   ///< ends its flight, with all that belongs to it
  void SetOff();   ///< the same, but no sooner than it is clear of who has fired it
  /// Its lifetime goes on for so many seconds at least.
  void Outlast(float seconds);
  void ClearTrail();
  void ComeLoose();  ///< what it stuck in is gone, and it falls
  void FallOff();    ///< and lies where it lands

  Ref<WeaponItem> Weapon() const { return weapon_; }
  Ref<StunnableBody> Owner() const { return owner_; }
  float Damage() const;       ///< hit points of one hit
  float LaunchSpeed() const;  ///< metres a second
  Vector3 LaunchVelocity() const { return flight_.launchVelocity; }
  Vector3 Velocity() const;
  void SetVelocity(Vector3 velocity);
  void OnDespawned() override;

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void FixedUpdate() override;
  void Update() override;
  void LateUpdate() override;
  void OnCollisionEnter(const Collision& collision) override;
  void OnTriggerEnter(Collider& other) override;

 private:
  /// What a touch makes of the flight.
  enum class After { Passes, Bounces, Stops, Sticks, Ends };
  struct Touch {
    GameObject& object;
    Collider& collider;
    Vector3 normal;  ///< away from the collider; zero when it isn't known
    Vector3 point;
  };
  /// All that begins anew with each shot.
  struct Flight {
    Vector3 muzzle;    ///< where it began
    Vector3 velocity;  ///< without a Rigidbody
    Vector3 launchVelocity, lastVelocity;
    Quaternion lastRotation;  ///< with a Rigidbody, as the next one
    Vector3 lastSpin;
    Vector3 wake;         ///< the last of its way, if it flew straight and met nothing
    float speed = 0;      ///< along its nose, for those that steer
    Ref<Rigidbody> lift;  ///< from which it was let go: it goes along until it is fast itself
    Vector3 aim;          ///< what he looked at then
    float speedOverride = -1;
    Vector3 scale;
    bool isGrown = false;
    float age = 0;         ///< seconds
    float firedAt = 0;     ///< game time, if it was in a fixed step
    float expiryTime = 0;  ///< game time; 0 for none
    bool expired = false;
    bool isStuck = false;
    Ref<Transform> passedRoot;          ///< is not in its way
    std::vector<Ref<Collider>> passed;  ///< nor are these any more
    std::vector<Ref<Collider>> stops;   ///< it lies against these, which feel it no more
    Ref<Transform> ground;              ///< it has come to lie there in the last frame
    Vector3 restingPlace;               ///< as the ground sees it
    Ref<Transform> carrier;             ///< it is seen on that
    float carriedUntil = 0;             ///< game time

    Homing homing;
    float rampSpeed = 0;  ///< that it begins with
    float rampTime = 0;
    bool rampStarted = false;
    Vector3 start;  ///< as the hand sees it on which it ripens
    Vector3 spiralAxis, spinAxis;
    bool spins = false;

    int bounceCount = 0;
    Ref<Collider> lastBounce;
    Vector3 lastBounceNormal;
    float deafUntil = 0;  ///< before that no BounceSurface counts
    bool countsAsUse = false;
    float strength = 1;          ///< on its damage
    Ref<WeaponItem> sentBackBy;  ///< whom it destroys now is this one's work, too
  };

  void ResetState();
  void LeaveTrail();
  bool IsSteered() const;
  void Turn(Quaternion rotation);

  // Its way.
  bool HasRunOut() const;
  void Steer(float seconds);
  void FlySteered(float seconds);
  void Grow();
  float Ripen();
  float SpeedOfOwner() const;
  void BeginRide();
  Vector3 Ride();
  void UpdateSpeed(float seconds);
  void LeaveHand();
  void Spiral(float seconds);
  void Fly(float seconds);
  Vector3 ChangeVelocity(float seconds);
  void RestOn(const Ref<Transform>& ground);
  RaycastHit Touched(Vector3 place, Vector3 wake, Vector3 way, LayerMask bodies,
                     LayerMask inTheWay) const;
  RaycastHit Ahead(Vector3 place, Vector3 wake, Vector3 way, float seconds) const;

  // What it meets.
  bool IsMate(const GameObject& other) const;
  After Meet(const Touch& touch);
  void Bounce(const Touch& touch, bool givesUpHoming);
  void SendBack(const StunnableBody& shooter);

  /// How it sticks: not at all, for good, or in somebody who lives and is hurt.
  enum class Grip { None, Fast, Riding };
  enum class Struck { Unmeant, Thing, Body, HurtBody, Immune };
  After Hit(const Touch& touch);
  Grip FindGrip(const Touch& touch) const;
  SeenSurface SeenAt(const Touch& touch) const;
  void Stick(const Touch& touch);
  Struck Strike(const Touch& touch);
  Struck Hurt(const Touch& touch);
  bool HurtThing(const Touch& touch) const;
  void HurtPlayer(StunnableBody& player, const Touch& touch) const;
  bool EndsAt(const Touch& touch) const;
  After Judge(const Touch& touch, Struck struck, Grip grip);
  bool HasJustLeft(const Touch& touch) const;
  bool HasPassed(const Touch& touch) const;
  After BounceOff(const Touch& touch);
  void LeaveTraces(const Touch& touch, Struck struck, Grip grip, After after);
  void LeaveMark(const Touch& touch) const;
  void ShowHit(bool hurtsBody);
  void IgnoreCollisionWith(Collider& other);
  void MeetAll();  ///< nothing is left out any more
  void SetSolid(bool solid);
  void Introduce(GameObject& effect) const;
  void SetUpSpawner(GameObject& rest) const;

  Ref<WeaponItem> weapon_;
  Ref<StunnableBody> owner_;
  Flight flight_;

  // Its own parts; all may be none.
  Ref<Rigidbody> body_;
  std::vector<Ref<Collider>> colliders_;
  Ref<PidRotationDriver> driver_;
  Ref<TrailRenderer> band_;
  Ref<GameObject> trail_;
  Ref<GameObject> stuckVisual_;
  std::vector<Ref<ProjectileExpiryListener>> listeners_;
  std::vector<std::pair<Ref<Collider>, Ref<Collider>>> ignoredPairs_;
  Vector3 scale_;
  int layer_ = 0;
  bool usesGravity_ = false;

  TYPE(Projectile, Behaviour)
};

}  // namespace halvorn
