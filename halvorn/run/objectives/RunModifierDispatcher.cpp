#include "halvorn/run/objectives/RunModifierDispatcher.h"

#include "halvorn/run/ContentRoller.h"
#include "halvorn/run/LevelManager.h"

namespace halvorn {

bool RunModifierDispatcher::HasModifiers() {
  const auto level = LevelManager::Instance();
  return level && level->levelChoice && !level->levelChoice->modifiers.empty();
}

void RunModifierDispatcher::ForwardZoneEntered() {}
void RunModifierDispatcher::NotifyRunEnd() {}
void RunModifierDispatcher::ForwardHit(Ref<DormancySwitch>, Ref<ContentDefinition>) {}
void RunModifierDispatcher::ForwardDamageTaken(const DamageInfo&) {}
void RunModifierDispatcher::ForwardDamageAbsorbed(float) {}
void RunModifierDispatcher::ForwardAlert() {}
void RunModifierDispatcher::ForwardKeyUsed() {}
void RunModifierDispatcher::ForwardCounter(int) {}
void RunModifierDispatcher::ForwardWorldObjectReported(Ref<WorldItem>) {}

}  // namespace halvorn
