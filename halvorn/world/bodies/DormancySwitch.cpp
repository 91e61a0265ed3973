/*
 * Keeps whether a body sleeps as a bare flag: Sleep and Wake set isAsleep and touch nothing else,
 * so whoever reads it must act on it.
 */
#include "halvorn/world/bodies/DormancySwitch.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(DormancySwitch,
         FIELDS(nameKey, nameIsLiteral, nameKeyOverride, descriptionFallback, kind, icon,
                dormancyDisabled, sleepFlagOnly, deactivateWholeObject, stayPutWhileAsleep,
                roomBehaviours, keepBehaviours, extraBehaviours, keepChildren, body),
         CALLS(Sleep, Wake))

void DormancySwitch::Sleep() { isAsleep = true; }
void DormancySwitch::Wake() { isAsleep = false; }
bool DormancySwitch::IsListedId() const { return false; }
// The key as it stands, untranslated; neither nameIsLiteral nor nameKeyOverride is looked at.
std::string DormancySwitch::GetLocalizedName() const { return nameKey; }
std::string DormancySwitch::GetLocalizedDescription() const { return descriptionFallback; }

}  // namespace halvorn
