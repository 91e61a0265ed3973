/*
 * Turns a chain of links toward one another and then draws a line through them, in LateUpdate.
 * Without a line the links are still turned; with drawing off neither happens.
 */
#include "halvorn/enemies/great/walker/LineChainRenderer.h"

#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/great/walker/CubicTrajectory.h"

namespace halvorn {

DESCRIBE(LineChainRenderer, FIELDS(links, curve, line, drawing, orientLinks, flipLast))

void LineChainRenderer::LateUpdate() {
  if (!drawing) return;
  if (orientLinks) OrientLinks();
  if (!line) return;
  positions_.clear();
  for (const Transform& link : Alive(links)) positions_.push_back(link.Position());
  if (curve) {
    constexpr int kParts = 10;
    for (int i = 0; i <= kParts; ++i)
      positions_.push_back(curve->PointAt(curve->Length() * i / kParts));
  }
  line->SetPositions(positions_);
}

void LineChainRenderer::OrientLinks() {
  for (std::size_t i = 0; i + 1 < links.size(); ++i)
    if (links[i] && links[i + 1]) links[i]->LookAt(links[i + 1]->Position());
  if (!flipLast || links.size() < 3) return;
  // The loop can't turn the last link, as none follows it. With links 0 to 3, link 3 looks along
  // the way from 1 to 3.
  const auto last = links.back(), before = links[links.size() - 3];
  if (last && before) last->SetForward(last->Position() - before->Position());
}

}  // namespace halvorn
