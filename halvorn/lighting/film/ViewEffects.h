#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class Camera;
class CanvasGroup;
}  // namespace engine

namespace halvorn {

class ImageEffectBase;

/// Shows the world through the image effects beside it, to whoever is near or while it is active:
/// it lends them to the player's eye. While nobody sees them there are none, and nothing to pay.
///
///   "WhirlEffect": { "distortionAngle": 20 }, "ViewEffects": { "radius": 11 }
///
/// On a page they come and go with its opacity. Of several things of a kind only the nearest shows
/// them: two suns don't dazzle twice.
class ViewEffects : public Behaviour, public PoolHooks {
 public:
  float radius = 0;       ///< metres in which they come in; 0 for everywhere
  float innerRadius = 0;  ///< metres in which they are whole
  float fadeTime = 0.3f;  ///< real seconds
  float playTime = 0;     ///< seconds that they last after Play; 0 shows them all the time
  bool playsAtOnce = false;
  bool onlyInSight = false;  ///< not behind a wall or a floor
  bool overWeapons = false;  ///< also over what he holds

  /// From now on, for playTime.
  void Play();

 protected:
  void Start() override;
  void OnEnable() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnSpawned() override;

 private:
  float Wanted(const Camera& eye) const;
  bool IsOutdone() const;  ///< by another of its kind
  Ref<Camera> Borrower(Ref<Camera> eye) const;
  void Lend(Ref<Camera> camera);
  void TakeBack();

  std::vector<Ref<ImageEffectBase>> own_, lent_;
  Ref<CanvasGroup> page_;
  Ref<Camera> camera_;  ///< that has them
  float shown_ = 0;
  float shownBefore_[2] = {};  ///< by odd and even frames: all compare those of the last one
  float playsUntil_ = -1;

  TYPE(ViewEffects, Behaviour)
};

/// Lets the camera beside it keep its distances, if it keeps nothing yet.
class CameraDepthEnabler : public Behaviour {
 protected:
  void OnPreCull() override;

  TYPE(CameraDepthEnabler, Behaviour)
};

}  // namespace halvorn
