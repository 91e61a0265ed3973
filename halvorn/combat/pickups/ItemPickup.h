#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/core/ScheduledCallbackHandle.h"

namespace engine {
class AudioClip;
class AudioSource;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class PlayerCharacter;

/// Lies about and is taken by touching it; a subclass says what that does. One with a Rigidbody is
/// thrown out first, and stays where it comes to rest until what it lies on goes. Its first
/// collider notices who touches it.
class ItemPickup : public Behaviour, public ActsOnTouch {
 public:
  std::vector<std::string> recipientTags;  ///< who may take it; the player if there are none

  // What he reads then; in the base language, and may be empty.
  std::string takenMessage;
  std::string refusedMessage;
  std::string extraClipB;       ///< the sound event of taking it; empty for the usual one
  Ref<GameObject> takenEffect;  ///< appears there and looks at whoever has taken it

  // How it waits. With a Rigidbody it doesn't move by itself.
  bool faceCamera = false;  ///< or else it spins
  Vector3 spinSpeed;        ///< degrees a second about its own axes
  float bobAmplitude = 0;   ///< metres
  float bobSpeed = 0;       ///< tenths of a radian a second
  float bobOffset = -1;     ///< seconds that it is ahead of others; -1 for a random part of one
  Vector3 initialForce;     ///< newton seconds; turns with it, but up stays up
  float initialTorque = 0;  ///< of a random turn

  // How long.
  float respawnTime = 10;  ///< seconds until it is back; 0 for never
  float growTime = 0;      ///< seconds in which it grows then
  float lifetime = 0;      ///< seconds until it goes by itself; 0 for never

  Ref<AudioClip> idleSound;  ///< of its AudioSource, if it has one
  Ref<AudioClip> respawnSound;
  bool pitchByTimeScale = true;  ///< slow motion is heard in that

  bool IsTaken() const { return taken_; }

  /// `effect` appears there and looks at whoever has taken something; it may be none.
  static void ShowTaken(Ref<GameObject> effect, Vector3 place, const PlayerCharacter& recipient);

 protected:
  void Start() override;
  void Update() override { Tick(); }
  void FixedUpdate() override;
  void OnTriggerEnter(Collider& other) override;
  void OnTriggerStay(Collider& other) override { OnTriggerEnter(other); }  ///< he may need it later
  void OnTriggerExit(Collider& other) override;
  void OnCollisionStay(const Collision& touch) override;

  virtual void Animate();
  virtual void Tick();
  /// What it does to who touches it. False when he has no use for it.
  virtual bool TryGive(PlayerCharacter& recipient);
  virtual void Remove();
  virtual void Respawn();

  /// It has been taken, and nothing is heard of it any more.
  bool IsDone() const;
  bool IsAway() const { return respawnTimer_.IsValid(); }
  void PlayTakenSound() const;

 private:
  void Settle();
  void SetSolid(bool solid);
  void ShowMessage(const std::string& message) const;

  Ref<Rigidbody> body_;
  Ref<Collider> ground_;  ///< on which it has come to lie
  Vector3 groundPlace_;
  bool hasGround_ = false;
  Ref<AudioSource> audioSource_;
  Vector3 lastPlace_, restPlace_;  ///< in the last step; where it came to rest
  Vector3 spawnPosition_, spawnScale_;
  Quaternion spawnRotation_;
  float end_ = Mathf::kInfinity;  ///< game time at which it goes by itself
  float phase_ = 0;
  bool taken_ = false;
  bool refusedShown_ = false;
  ScheduledCallbackHandle respawnTimer_;

  TYPE(ItemPickup, Behaviour)
};

}  // namespace halvorn
