/*
 * Multiplies the factors of all living sources for one kind, so two of 0.75 let 0.5625 of the
 * damage through.
 */
#include "halvorn/combat/damage/DamageFactorSource.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(DamageFactorSource, FIELDS(damageKind, factor))

float DamageFactorSource::Product(int damageKind) {
  float product = 1;
  for (const DamageFactorSource& source : Alive(*all_))
    if (source.damageKind == damageKind) product *= source.factor;
  return product;
}

}  // namespace halvorn
