/*
 * Copies the local scale into a described field and back; Restore without an earlier Store applies
 * whatever the field holds.
 */
#include "halvorn/util/scenery/ScaleStore.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(ScaleStore, FIELDS(storedScale_), CALLS(Store, Restore))

void ScaleStore::Store() { storedScale_ = transform->LocalScale(); }
void ScaleStore::Restore() { transform->SetLocalScale(storedScale_); }

}  // namespace halvorn
