#pragma once

#include <unordered_map>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
struct RaycastHit;
}  // namespace engine

namespace halvorn {

class HealthComponent;
class WeaponController;
class WeaponItem;

/// A beam that leaves a weapon: hurts everything on its way up to the first wall, again and again,
/// or seizes the first thing that can be held. Its weapon ends it, or it does so by itself after a
/// while.
class BeamWeaponEffect : public Behaviour {
 public:
  float lifetime = 0;               ///< seconds; 0 for as long as its weapon wants
  bool oneShot = false;             ///< hurts only in its first moment
  bool hurtsPlayerOnly = false;     ///< of a machine; otherwise it leaves the player alone
  Ref<Transform> endEffect;         ///< goes along with its end; may be none
  Ref<GameObject> endEffectPrefab;  ///< appears there each time it hurts; the same

  // The picture on its line.
  bool scrollTexture = false, stretchTexture = false;
  float scrollSpeed = 0;    ///< of its lengths a second
  float tilingPerUnit = 0;  ///< how often it is there in a metre

  void Begin(Ref<WeaponController> controller);

 protected:
  void Awake() override;
  void LateUpdate() override;

 private:
  /// How far it reaches.
  float Sweep();
  void Burn(const RaycastHit& wall);
  void Strike(const RaycastHit& hit);
  void Hurt(HealthComponent& health, WeaponItem& weapon, const RaycastHit& hit);
  void Seize(const RaycastHit& hit);
  void ShowEnd(Vector3 end);
  void DrawTexture(float length);

  Ref<WeaponController> controller_;
  Ref<WeaponItem> weapon_;
  Ref<LineRenderer> line_;
  float endWidth_ = 0;  ///< of the line, where it meets something
  std::unordered_map<Ref<HealthComponent>, float> nextHitTimes_;
  float age_ = 0;
  bool spent_ = false;
  float scroll_ = 0;
  Ref<Transform> named_;  ///< whose name was shown last
  Vector3 burned_;        ///< where it has left its last mark

  TYPE(BeamWeaponEffect, Behaviour)
};

}  // namespace halvorn
