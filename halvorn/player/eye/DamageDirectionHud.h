#pragma once

#include <vector>

#include "engine/base/Shapes.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/combat/damage/DamageInfo.h"

namespace engine {
class Texture;
}

namespace halvorn {

class PlayerEventHub;

/// Shows the player that he is hurt, and from where: ink comes in at the edge of the picture that
/// is nearest to whoever did it. Ahead is above, behind is below.
class DamageDirectionHud : public Behaviour {
 public:
  Ref<Texture> flashTexture;  ///< over the whole picture, the denser the worse it was
  Ref<Texture> arrowTexture;  ///< comes in from the side
  Ref<Texture> splatTexture;  ///< over everything when he is dead

  float flashPerDamage = 0.2f;  ///< opacity for each hit point
  float flashTime = 0.8f;       ///< seconds until it is gone
  float lowHealth = 0.25f;      ///< part of his health below which it stays and beats

  float arrowSize = 0.9f;          ///< of the picture's width
  float arrowDepth = 0.16f;        ///< how far it comes in, of the picture's height
  float popDuration = 0.1f;        ///< seconds to come in
  float indicatorLifetime = 0.9f;  ///< seconds until it is out again

  int IndicatorCount() const { return static_cast<int>(indicators_.size()); }
  float FlashStrength() const { return flash_; }

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnGUI() override;

 private:
  // What the hub tells.
  void OnEvent_DamageTaken(DamageInfo damage);
  void OnStart_Dead();
  void OnStop_Dead();

  void DrawFlash();
  void DrawIndicators();

  struct Indicator {
    Ref<Transform> source;
    float time = 0;  ///< of its last hit
  };
  std::vector<Indicator> indicators_;
  float flash_ = 0;  ///< opacity
  Rect splat_;       ///< parts of the picture; mirrored where a size is below 0
  Ref<PlayerEventHub> hub_;

  TYPE(DamageDirectionHud, Behaviour)
};

}  // namespace halvorn
