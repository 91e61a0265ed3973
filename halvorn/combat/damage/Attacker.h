#pragma once

#include <string>

#include "halvorn/Engine.h"

namespace halvorn {

struct DamageInfo;

/// Who or what has hurt the player, in words for him.
struct Attacker {
  std::string name;    ///< as players call it; empty if nobody can tell
  std::string advice;  ///< what to do about it, as its machine tells; may be empty

  static Attacker Of(const DamageInfo& damage);
};

}  // namespace halvorn
