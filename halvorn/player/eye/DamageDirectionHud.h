#pragma once

#include <array>
#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/core/DamageInfo.h"

namespace halvorn {

class PlayerEventHub;

/// Shows the player that he is hurt, and from where: a disc of ink comes in over the edge of the
/// picture that is nearest to whoever did it. Ahead is above, behind is below. Hits from nowhere in
/// particular close in from all sides.
class DamageDirectionHud : public Behaviour {
 public:
  Color ink = Color::Black;
  float flashPerDamage = 0.2f;  ///< of the way in from all sides, for each hit point
  float flashTime = 0.8f;       ///< seconds until that is gone
  float lowHealth = 0.25f;      ///< part of his health below which it stays and beats

  float discSize = 0.9f;           ///< of the picture's width, or that of 16:9 in a wider one
  float discDepth = 0.2f;          ///< how far it comes in, of the picture's height
  float popDuration = 0.1f;        ///< seconds to come in
  float indicatorLifetime = 1.5f;  ///< seconds until it is out again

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

  struct Indicator {
    Ref<Transform> source;
    Vector3 place;        ///< of the source; blasts and the fallen are known by it
    bool isShot = false;  ///< that is where it was fired, and nothing moves it
    float time = 0;       ///< of its last hit
  };

  /// Ink at the edges makes way for the circle that closes over the fallen, whose grain it would
  /// hide, and for the white that takes him to the base.
  bool HasClosed() const;
  void DrawFlash();
  bool AreBeside(Vector3 one, Vector3 other) const;
  /// How far its disc has come in, 0 to 1.
  float PartOfDepth(const Indicator& it) const;
  void DrawIndicators();
  void DrawDeath();
  /// The circle itself, where the picture has no effects.
  void DrawIris();
  /// A disc that comes in so far, in pixels; the angle is 0 above and grows clockwise.
  void DrawDisc(float degrees, float size, float depth);

  std::vector<Indicator> indicators_;
  float flash_ = 0;  ///< 0 to 1

  struct Spill {
    float angle, size, depth;  ///< degrees; parts of the same width
  };
  std::array<Spill, 9> spills_{};  ///< no death looks like the last
  float spilled_ = 0;              ///< 0 to 1: how far they have come in
  float deathTime_ = 0;
  float open_ = 1;  ///< part of the picture's diagonal that the circle leaves free

  Ref<PlayerEventHub> hub_;

  TYPE(DamageDirectionHud, Behaviour)
};

}  // namespace halvorn
