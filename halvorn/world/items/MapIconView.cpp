#include "halvorn/world/items/MapIconView.h"

#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(MapIconView,
         FIELDS(iconTexture, iconScale, iconHeight, flatRotation, faceRotation, scaleWithObject,
                showIconRenderer, showAllRenderers, useColour, colour))

void MapIconView::OnEnable() { all_->push_back(this); }
void MapIconView::OnDisable() { std::erase(*all_, this); }
void MapIconView::ScaleModel() {}
void MapIconView::DestroyWithIcon() {}
Ref<Transform> MapIconView::GetFollowedTransform() const { return transform; }
Ref<GameObject> MapIconView::GetIconPrefab() const { return {}; }

}  // namespace halvorn
