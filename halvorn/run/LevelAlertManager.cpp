/*
 * Answers what the alert state of the level is. The answers are fixed except for IsPlayerSafe,
 * which reads the instance's flag and is false without an instance.
 */
#include "halvorn/run/LevelAlertManager.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LevelAlertManager)

bool LevelAlertManager::TriggerAlert(Vector3, Ref<GameObject>) { return false; }
void LevelAlertManager::ClearAlert() {}
void LevelAlertManager::UpdateIndicatorFlags() {}
bool LevelAlertManager::IsSuppressed() const { return false; }
bool LevelAlertManager::IsPlayerSafe() { return Instance() && Instance()->playerSafe; }
bool LevelAlertManager::IsGameplayHalted() { return false; }

}  // namespace halvorn
