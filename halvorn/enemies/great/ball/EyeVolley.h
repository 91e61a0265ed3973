#pragma once

#include "halvorn/enemies/great/EnemyAttack.h"

namespace halvorn {

class GravityToggleEnemy;

/// The ball turns its open eye to you, takes aim and fires its part's weapon. Step aside, go behind
/// something, or shoot first: it looks at you a moment longer.
class EyeVolley : public EnemyAttack {
 public:
  int shots = 4;
  float warnTime = 0.7f;    ///< seconds that it takes aim
  float interval = 0.12f;   ///< seconds from shot to shot
  float sweep = 0;          ///< degrees that it turns while it fires, past you
  float openTime = 1.5f;    ///< seconds that its eye stays on you afterwards
  float hiddenTime = 2.5f;  ///< seconds that it is turned away then

 protected:
  Routine Attack() override;
  void Restore() override;

 private:
  Routine LookForPlayer();
  Routine Fire();

  Ref<GravityToggleEnemy> ball_;

  TYPE(EyeVolley, EnemyAttack)
};

}  // namespace halvorn
