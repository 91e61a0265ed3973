/*
 * Draws one node of the run's map: its colour, badge, size and layout icon, and the halo that
 * grows and fades around it. ApplyChoice and Place both read the choice, so it has to be set
 * before them. Place also moves the halo out to the node's parent, and from then on it is scaled
 * and destroyed separately. PlayShow and PlayHide animate the halo with the curves of
 * RunMapManager, while ShowNow and HideNow jump to the end.
 */
#include "halvorn/run/choice/RewardItemView.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(RewardItemView, FIELDS(icon, halo, badge, outlines, group, previewShow, previewHide),
         CALLS(PlayShow, PlayHide, ShowNow, HideNow), MUST_HAVE(halo))

constexpr float kLargest = 2;  // neighbours would overlap
constexpr float kHaloSize = 1.7f * 1.2f;

void RewardItemView::ShowColour() {
  const Color colour = choice ? choice->content->colour : Color::White;
  icon->color = colour;
  // The outlines take on the colour but keep an opacity, which the first of them gives to all.
  const float opacity = outlines.empty() ? 1 : outlines[0]->effectColor.a;
  for (Shadow& outline : Alive(outlines))
    outline.effectColor = {colour.r, colour.g, colour.b, opacity};
}

void RewardItemView::ApplyChoice() {
  ShowColour();
  const bool hasLead = choice && choice->leadFromPool;
  // The first machine decides: if it has no icon the search ends, and the badge is hidden.
  for (const ContentEntry& entry : hasLead ? choice->entries : std::vector<ContentEntry>()) {
    if (entry.kind != WorldItemKind::Machine) continue;
    if (!entry.icon) break;
    badge->sprite = entry.icon;
    return badge->gameObject->SetActive(true);
  }
  badge->gameObject->SetActive(false);
}

void RewardItemView::Place(int floor, float largeScale, float smallScale) {
  // The depth of the definition goes before the floor's number, since made definitions stop at a
  // greatest depth.
  const int depth = choice ? choice->floorDefinition->depth : floor;
  // A line through smallScale at depth 0 and largeScale at depth 3, which goes on until kLargest.
  // With 0.8 and 1.7, depth 1 gives 1.1, depth 3 gives 1.7, and from depth 4 on it stays at 2.
  const float size = std::min(kLargest, depth / 3.f * (largeScale - smallScale) + smallScale);
  transform->SetLocalScale(Vector3::One * size * kUnit);

  const LayoutKind kind = choice ? choice->layoutKind : LayoutKind::Standard;
  for (const LayoutIcon& entry : RunMapManager::Instance()->layoutIcons) {
    if (entry.kind != kind) continue;
    icon->sprite = entry.sprite;
    break;
  }
  if (!halo) return;
  halo->gameObject->SetName(Text(Name(), " halo"));
  halo->transform->SetParent(transform->Parent());  // it has a size of its own
  halo->transform->SetLocalScale(Vector3::One * largeScale * kUnit);
  halo->transform->SetLocalRotation(Quaternion::Identity);
}

void RewardItemView::Update() {
  // The flag is cleared as it is read, or the movement would start afresh in each frame.
  if (std::exchange(previewShow, false)) PlayShow();
  if (std::exchange(previewHide, false)) PlayHide();
  FadeAtRim();
}

/// It goes out before a rim of the map would cut it, and at its top with all of its floor: one that
/// is still ahead would look like fewer ways.
void RewardItemView::FadeAtRim() {
  const auto map = GetComponentInParent<RectMask>();
  if (!group || !map) return;
  const auto rim = RectTransform::Of(*map)->WorldCorners();
  const auto own = RectTransform::Of(*this)->WorldCorners();
  const Vector3 place = transform->Position() - rim[0];
  const auto roomAlong = [&](Vector3 side, float beyond) {
    // The distance to the nearer of the two edges that this side joins; the far one is moved
    // inwards by beyond.
    const float way = Vector3::Dot(place, side.Normalized());
    return Mathf::Min(way, side.Magnitude() - way - beyond);
  };
  const float above = transform->Parent()->TransformVector(Vector3::Up * belowHighest).Magnitude();
  const float room = Mathf::Min(roomAlong(rim[1] - rim[0], above), roomAlong(rim[3] - rim[0], 0));
  const float radius = (own[2] - own[1]).Magnitude() / 2;
  constexpr float kFade = 0.2f;  // of its radius
  // Reaches 1 at 1.2 radii from the rim and 0 at one radius, where the node would touch it. At 1.1
  // radii it is 0.5.
  group->SetAlpha((room / radius - 1) / kFade);
}

void RewardItemView::Play(bool show) {
  // Two movements at once would both write the halo's colour and size.
  StopAllCoroutines();
  StartCoroutine(Animate(show));
}

void RewardItemView::Finish(bool show) {
  StopAllCoroutines();
  ResetTimers();
  halo->color.a = show ? 1 : 0;
  SetHaloSize(show ? 1 : 0);
}

/// Round the discs of deep floors, too: they are larger.
void RewardItemView::SetHaloSize(float part) {
  constexpr float kRound = 1.4f;  // times as large as the disc is drawn
  // For small nodes the fixed size wins; from a node scale of about 1.46 units on, 1.4 times the
  // disc is larger.
  const float whole = std::max(kHaloSize * kUnit, kRound * transform->LocalScale().x);
  const float size = RunMapManager::Instance()->haloScale.curve.Evaluate(part) * whole;
  halo->transform->SetLocalScale({size, size, 1});
}

Routine RewardItemView::Animate(bool show) {
  const auto map = RunMapManager::Instance();
  const TimedCurve fade = show ? map->haloShow : map->haloHide, scale = map->haloScale;
  // With both durations at 0 the loop is never entered, and the halo stays as it is.
  for (ResetTimers(); time_ < std::max(fade.duration, scale.duration);) {
    co_await NextFrame();
    time_ += Time::deltaTime;
    if (fade.duration > 0)
      halo->color.a = fade.curve.Evaluate(std::min(time_ / fade.duration, 1.f));
    if (scale.duration <= 0) continue;
    const float part = std::min(time_ / scale.duration, 1.f);
    // Hiding runs the same size curve backwards, while the fade has a curve for each direction.
    SetHaloSize(show ? part : 1 - part);
  }
}

void RewardItemView::OnDestroy() {
  if (halo) Destroy(halo->gameObject);  // it no longer lies below this
}

}  // namespace halvorn
