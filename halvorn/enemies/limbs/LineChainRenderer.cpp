/*
 * Once a frame the chain's links are turned, scaled and strung on a line. Awake stores the first
 * distances, by which Stretch later divides. OrientLinks works from the links' positions and may
 * be called in steps too; LateUpdate then stretches again by the places where they are seen, so
 * that scales and line agree.
 */
#include "halvorn/enemies/limbs/LineChainRenderer.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/limbs/CubicTrajectory.h"

namespace halvorn {

DESCRIBE(LineChainRenderer,
         FIELDS(links, curve, line, drawing, orientLinks, flipLast, stretchLinks))
AT_START(NeedsOneOf("LineChainRenderer", {"links", "curve"}));

void LineChainRenderer::Awake() {
  for (std::size_t i = 0; i + 1 < links.size(); ++i)
    lengths_.push_back(Vector3::Distance(links[i]->Position(), links[i + 1]->Position()));
}

void LineChainRenderer::LateUpdate() {
  if (!drawing) {
    // Its rotation is stale after a pause, so the next turn jumps to the goal instead of rolling
    // there.
    isOriented_ = false;
    return;
  }
  if (orientLinks) OrientLinks();
  if (stretchLinks) Stretch([](const Transform& link) { return SmoothMotion::SeenPlace(link); });
  if (!line) return;
  positions_.clear();
  for (const Transform& link : Alive(links)) positions_.push_back(SmoothMotion::SeenPlace(link));
  if (curve) {
    constexpr int kParts = 10;
    for (int i = 0; i <= kParts; ++i)
      positions_.push_back(curve->PointAt(curve->Length() * i / kParts));
  }
  line->SetPositionCount(static_cast<int>(positions_.size()));
  for (std::size_t i = 0; i < positions_.size(); ++i)
    line->SetPosition(static_cast<int>(i), positions_[i]);
}

/// It looks there at once, but rolls softly: its back changes sides as it passes along the way.
Quaternion LineChainRenderer::Rolled(Quaternion now, Quaternion goal, float seconds) const {
  constexpr float kFastest = 600;  // degrees a second
  if (!isOriented_) return goal;
  // This brings the forward axis onto the goal's at once, which leaves the roll: at 600 degrees a
  // second, 0.02 seconds allow 12 degrees of it.
  const Quaternion turned =
      Quaternion::FromToRotation(now * Vector3::Forward, goal * Vector3::Forward) * now;
  return Quaternion::RotateTowards(turned, goal, kFastest * seconds);
}

void LineChainRenderer::Stretch(Vector3 (*placeOf)(const Transform&)) {
  for (std::size_t i = 0; i + 1 < links.size(); ++i) {
    if (!links[i] || !links[i + 1]) return;
    const float way = Vector3::Distance(placeOf(*links[i]), placeOf(*links[i + 1]));
    // A link that began 2 metres from the next and is now 3 away gets 1.5 along z.
    links[i]->SetLocalScale({1, 1, way / lengths_[i]});
  }
}

void LineChainRenderer::OrientLinks() {
  if (links.size() < 3 || std::ranges::find(links, nullptr) != links.end()) return;
  // Time since the last call, from wherever it came: a second call at the same instant rolls no
  // further.
  const float seconds = Time::exactTime - std::exchange(orientedAt_, Time::exactTime);
  const Vector3 back =
      links[1]->Position() - (links.front()->Position() + links.back()->Position()) / 2;
  for (std::size_t i = 0; i + 1 < links.size(); ++i) {
    const Vector3 way = links[i + 1]->Position() - links[i]->Position();
    links[i]->SetRotation(
        Rolled(links[i]->Rotation(), Quaternion::LookRotation(way, back), seconds));
  }
  if (stretchLinks) Stretch([](const Transform& link) { return link.Position(); });
  isOriented_ = true;
  if (!flipLast) return;
  // The last link has no next one, so it looks along the line from the link two before it.
  const auto last = links.back(), before = links[links.size() - 3];
  last->SetForward(last->Position() - before->Position());
}

}  // namespace halvorn
