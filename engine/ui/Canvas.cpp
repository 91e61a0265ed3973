/*
 * Fits canvases to the screen or gives them a board in the world, and keeps the layouts below them
 * up to date. Each canvas enters a shared list when it is first enabled, and the layout step of
 * the frame goes through that list: first the canvas takes its place, then its layout is rebuilt.
 * Only an outermost canvas is placed or listed for the screen; one inside another is part of that
 * one.
 */
#include "engine/ui/Canvas.h"

#include <algorithm>

#include "engine/base/Scratch.h"
#include "engine/base/Sort.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/ui/CanvasBoard.h"
#include "engine/ui/Layout.h"

namespace engine {

ENUM(RenderMode, ScreenSpaceOverlay, WorldSpace)
DESCRIBE(Canvas, FIELDS(renderMode, sortingOrder))
DESCRIBE(CanvasScaler, FIELDS(referenceResolution))
DESCRIBE(CanvasGroup, FIELDS(alpha_, interactable, blocksRaycasts))
DESCRIBE(RectMask, NEEDS(RectTransform))

AT_START(Frame::On(Frame::kLayout, &Canvas::ForceUpdateCanvases));

static Static<std::vector<Ref<Canvas>>> canvases;  // that have ever been active

void Canvas::OnEnable() {
  // A canvas stays in the list while it is disabled, so enabling it again must not add it twice.
  if (std::ranges::find(*canvases, Ref<Canvas>(this)) == canvases->end()) canvases->push_back(this);
  TakePlace();
}

void Canvas::TakePlace() {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle || Of(*this) != Ref<Canvas>(this)) return;
  if (renderMode == RenderMode::WorldSpace) {
    if (!GetComponent<CanvasBoard>()) gameObject->AddComponent<CanvasBoard>();
    return;
  }
  const Vector2 pixels{static_cast<float>(Screen::width()), static_cast<float>(Screen::height())};
  float scale = 1;
  if (const Ref<CanvasScaler> scaler = GetComponent<CanvasScaler>(); scaler && scaler->enabled()) {
    const Vector2 reference = scaler->referenceResolution;
    // The smaller ratio makes the whole reference size fit: 1280 x 1024 pixels for 1920 x 1080
    // give 2/3, and the canvas becomes 1920 x 1536 units. The clamp keeps the scale from being 0
    // on a screen without size, as the pixels are divided by it below.
    scale = Mathf::Clamp(Mathf::Min(pixels.x / reference.x, pixels.y / reference.y), 1e-3f, 1e3f);
  }
  const Vector3 scales{scale, scale, scale}, middle(pixels / 2);
  if (rectangle->LocalScale() != scales) rectangle->SetLocalScale(scales);
  rectangle->SetPivot({0.5f, 0.5f});
  rectangle->SetSize(pixels / scale);
  if (rectangle->Position() != middle) rectangle->SetPosition(middle);
  // Whatever it hangs on may have turned. A tenth of a degree is enough to lift its edges out of
  // what the screen shows, and counts as no turn when quaternions are compared.
  const Quaternion turn = rectangle->Rotation();
  // The vector part of a unit quaternion is as long as the sine of half its angle. A tenth of a
  // degree gives about 0.0009, well above this limit.
  if (Vector3(turn.x, turn.y, turn.z).Magnitude() > 1e-5f)
    rectangle->SetRotation(Quaternion::Identity);
}

Ref<Canvas> Canvas::Of(const Component& component) {
  Canvas* outermost = nullptr;
  for (const Transform* up = component.transform; up; up = up->Parent().Get())
    if (const Ref<Canvas> canvas = up->GetComponent<Canvas>()) outermost = canvas.Get();
  return outermost;
}

void Canvas::ListOnScreen(std::vector<Canvas*>& shown) {
  for (Canvas& canvas : Alive(*canvases))
    if (canvas.renderMode == RenderMode::ScreenSpaceOverlay && canvas.isActiveAndEnabled() &&
        Of(canvas) == Ref<Canvas>(&canvas))
      shown.push_back(&canvas);
  InsertionSort(shown,
                [](const Canvas* a, const Canvas* b) { return a->sortingOrder < b->sortingOrder; });
}

void Canvas::ForceUpdateCanvases() {
  std::erase(*canvases, nullptr);
  // Goes through a copy, because a canvas that is enabled on the way adds itself to the list,
  // which could move its elements under the loop.
  Scratch<std::vector<Ref<Canvas>>> all;
  *all = *canvases;
  for (Canvas& canvas : Alive(*all)) {
    if (!canvas.isActiveAndEnabled()) continue;
    // Must come before the rebuild, which lays out the children in the size that is set here.
    canvas.TakePlace();
    if (const Ref<RectTransform> rectangle = RectTransform::Of(canvas))
      LayoutRebuilder::ForceRebuildLayoutImmediate(*rectangle);
  }
}

bool CanvasGroup::AllowsUse(const GameObject& object) {
  for (const Transform* up = object.transform; up; up = up->Parent().Get())
    if (const Ref<CanvasGroup> group = up->GetComponent<CanvasGroup>())
      if (group->enabled() && !group->interactable) return false;
  return true;
}

}  // namespace engine
