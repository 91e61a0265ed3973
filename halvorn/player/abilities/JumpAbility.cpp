#include "halvorn/player/abilities/JumpAbility.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(JumpAbility, FIELDS(airPush, airJumpSpeed, jumpLimit, airDamping))

void JumpAbility::SetJumpLimitSource(Ref<Object> source) {
  jumpLimitSource_ = source;
  RefreshJumpLimit();
}

void JumpAbility::ClearJumpLimitSource() {
  jumpLimitSource_ = nullptr;
  RefreshJumpLimit();
}

int JumpAbility::RefreshJumpLimit() {
  const auto* source = dynamic_cast<const JumpLimitSource*>(jumpLimitSource_.Get());
  return remainingJumps_ = source ? source->GetJumpLimit() : jumpLimit;
}

}  // namespace halvorn
