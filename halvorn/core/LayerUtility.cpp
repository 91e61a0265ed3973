#include "halvorn/core/LayerUtility.h"

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"

namespace halvorn {

static Static<bool> pairsIgnored;

void LayerUtility::IgnoreLayerPairs() {
  if (std::exchange(*pairsIgnored, true)) return;
  Physics::IgnoreLayerCollision(Layer::Player, Layer::Shell);
  Physics::IgnoreLayerCollision(Layer::Shell, Layer::Shell);
  Physics::IgnoreLayerCollision(Layer::Debris, Layer::PlayerBody);
  // A crate between him and the fan that he holds out would push both away.
  Physics::IgnoreLayerCollision(Layer::Deflector, Layer::Breakable);
  // Hooks from two hands would hold on to each other, and he would fly after them for ever.
  Physics::IgnoreLayerCollision(Layer::ThrownWeapon, Layer::ThrownWeapon);
  for (const int untouched : {Layer::Fringe, Layer::HiddenSegment})
    for (int other = 0; other < Layers::kCount; ++other)
      Physics::IgnoreLayerCollision(untouched, other);
}

void LayerUtility::SetLayerRecursive(GameObject& object, int layer, bool recursive) {
  IgnoreLayerPairs();
  if (layer < 0 || layer >= Layers::kCount)
    return Log::Error(Text("There is no layer ", layer), &object);
  object.layer = layer;
  if (!recursive) return;
  for (Transform* child : object.transform->Children())
    SetLayerRecursive(*child->gameObject, layer, true);
}

}  // namespace halvorn
