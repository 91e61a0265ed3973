/*
 * Keeps an icon on the map for its object. OnEnable makes the icon and sets up its tint, which
 * places it, and lets it mark the first body found below the object, if there is one; when bodies
 * die, the next takes over. OnDisable and OnDestroy remove the icon, but OnDisable leaves it while
 * only the room sleeps. All views share one list and one magnification, through which Magnify
 * resizes them together.
 */
#include "halvorn/world/items/MapIconView.h"

#include <utility>

#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/tints/PropertyBlockTint.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/level/LevelPrefabSettings.h"

namespace halvorn {

DESCRIBE(MapIconView,
         FIELDS(iconTexture, iconPrefab, iconScale, iconHeight, flatRotation, faceRotation,
                scaleWithObject, showIconRenderer, showAllRenderers, useColour, colour))

/// Without a texture of its own the colour is for the sign of a WorldItem.
static std::string WhyUncoloured(const Component& component) {
  const auto* view = dynamic_cast<const MapIconView*>(&component);
  // An alpha of 0 is the default and counts as no colour set.
  if (!view || !view->iconTexture || view->useColour || view->colour.a == 0) return {};
  return "MapIconView shows its \"colour\" only with \"useColour\": true";
}
AT_START(AlsoCheck(&WhyUncoloured));

constexpr float kAboveRoofs = 20;  // metres

Ref<GameObject> MapIconView::GetIconPrefab() const {
  return iconPrefab ? iconPrefab : LevelPrefabSettings::Instance()->mapIconPrefab;
}

void MapIconView::OnEnable() {
  if (icon_) return;  // its hall has woken
  all_->push_back(this);
  icon_ = Instantiate(GetIconPrefab());
  if (!icon_) return;
  // Resize divides by it, so it has to be known first.
  if (scaleWithObject) referenceScale_ = transform->LocalScale().x;
  Resize();
  if (showIconRenderer) icon_->GetComponent<Renderer>()->SetEnabled(true);
  tint_ = icon_->GetComponent<PropertyBlockTint>();
  if (!tint_) return;
  if (iconTexture) tint_->Bind(iconTexture);
  if (iconTexture && useColour) tint_->SetColor(colour);
  tint_->target = transform;
  tint_->heightOffset = iconHeight + kAboveRoofs;
  tint_->fixedRotation = flatRotation;
  tint_->faceTargetUp = faceRotation;
  if (showAllRenderers) tint_->ShowExtras();
  // Looked up only while there are none: an icon made again later would otherwise add the death
  // callbacks a second time.
  if (bodies_.empty()) FindBodies();
  FollowBody();
  tint_->UpdatePlacement();  // or it would be seen where the world begins
}

void MapIconView::FindBodies() {
  bodies_ = GetComponentsInChildren<StunnableBody>();
  for (const auto& body : bodies_)
    if (body->damageBody)
      body->damageBody->AddDeathCallback(Bind<&MapIconView::FollowNextBody>(this));
}

/// Where there is a pair, the other still has to be found.
void MapIconView::FollowNextBody() {
  // When none is left, FollowBody changes nothing and the icon keeps its last target.
  std::erase_if(bodies_, [](const auto& it) { return !it || !it->IsAlive(); });
  FollowBody();
}

void MapIconView::FollowBody() {
  const Ref<StunnableBody> body = bodies_.empty() ? nullptr : bodies_.front();
  if (!body || !tint_) return;
  std::erase(body->extraBehaviours, nullptr);  // earlier signs
  body->extraBehaviours.push_back(tint_);      // it sleeps with its body
  if (body->kind == BodyKind::Prop) tint_->ShowExtras();
  tint_->target = body->GetAimTransform();
}

void MapIconView::OnDisable() {
  const auto hall = GetComponentInParent<Room>();
  // If component and object are both still switched on themselves, it was the hall above them that
  // went to sleep.
  const bool onlySleeps = hall && hall->dormant && enabled() && gameObject->activeSelf();
  if (!onlySleeps) RemoveIcon();
}

void MapIconView::RemoveIcon() {
  std::erase(*all_, this);
  Destroy(std::exchange(icon_, {}));
}

void MapIconView::SetIcon(Ref<Texture> texture, Color newColour) {
  // Kept in the fields too, so that it can be called before there is an icon: OnEnable reads them.
  iconTexture = texture;
  useColour = true;
  colour = newColour;
  if (tint_) tint_->SetColorFor(texture, colour);
}

void MapIconView::ShowText(const std::string& text) {
  if (const auto label = icon_ ? icon_->GetComponentInChildren<Label>() : nullptr)
    label->text = text;
}

void MapIconView::Magnify(float times) {
  if (std::exchange(*magnification_, times) == times) return;
  for (MapIconView& view : Alive(All()))
    if (view.icon_) view.Resize();
}

void MapIconView::Resize() {
  // An iconScale of 5 on an object grown from 1 to 1.5, with a magnification of 2, gives 15.
  const float own = scaleWithObject ? transform->LocalScale().x / referenceScale_ : 1;
  icon_->transform->SetLocalScale(Vector3::One * (iconScale * own * *magnification_));
}

void MapIconView::ScaleModel() {
  if (!icon_) return;
  if (scaleWithObject) Resize();
  if (tint_) tint_->UpdatePlacement();
}

void MapIconView::DestroyWithIcon() {
  // Only the icon and this component go; the object stays. OnDestroy then takes the view off the
  // shared list.
  Destroy(icon_);
  Destroy(Ref<Object>(this));
}

Ref<Transform> MapIconView::GetFollowedTransform() const {
  return tint_ ? tint_->target : Ref<Transform>(transform);
}

}  // namespace halvorn
