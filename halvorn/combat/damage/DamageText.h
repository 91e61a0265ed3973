/*
 * Puts a hit into one line of text: the amount, the instigator's root, then the cause, or without
 * one the source, unless that is the instigator himself.
 */
#pragma once

#include <string>

#include "engine/base/Text.h"
#include "halvorn/core/DamageInfo.h"

namespace halvorn {

/// "3 by Gunner with Bolt", for the log.
inline std::string Describe(const DamageInfo& damage) {
  std::string text = Text(damage.amount);
  if (damage.instigator) text += Text(" by ", damage.instigator->Root()->Name());
  if (damage.cause)
    text += Text(" with ", damage.cause->Name());
  else if (damage.source && damage.source != damage.instigator)
    text += Text(" with ", damage.source->Name());
  return text;
}

}  // namespace halvorn
