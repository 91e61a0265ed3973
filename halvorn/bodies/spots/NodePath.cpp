/*
 * Finds nodes and the ways between them for whoever steers or leads by them. Nearest picks a node
 * to begin or end at, and Find searches from one to the other along links, best score first, then
 * walks back over the parents to build the path.
 */
#include "halvorn/bodies/spots/NodePath.h"

#include <algorithm>
#include <unordered_set>

#include "halvorn/util/space/SpatialGridRegistry.h"

namespace halvorn {

constexpr std::size_t kMostPoints = 1000;

Ref<NavNode> NodePath::Nearest(Vector3 place, float radius,
                               const std::function<bool(const NavNode&)>& mayReach) {
  const auto grids = SpatialGridRegistry::Instance();
  if (!grids) return {};
  Nodes near;
  grids->Query(place, radius, true, true, near);
  // The first one accepted wins, so the order in which the query lists them decides.
  for (const auto& node : near)
    if (!mayReach || mayReach(*node)) return node;
  return {};
}

static float Distance(const NavNode& a, const NavNode& b) {
  return Vector3::Distance(a.transform->Position(), b.transform->Position());
}

NodePath::Nodes NodePath::Find(Ref<NavNode> from, Ref<NavNode> to, bool orNear) {
  // Prefers few steps straight there to what may be shorter: what lies ahead adds up at each.
  constexpr float kHaste = 2;
  if (!from || !to) return {};
  std::vector<ChainArcPoint> points;  // never grows beyond its room, as they know one another
  points.reserve(kMostPoints);
  points.push_back({.node = from});
  std::vector<const ChainArcPoint*> open{&points.front()};
  std::unordered_set<Ref<NavNode>> closed;
  const ChainArcPoint* end = from == to ? open.front() : nullptr;
  const ChainArcPoint* nearest = open.front();

  while (!end && !open.empty()) {
    const auto best = std::min_element(open.begin(), open.end(),
                                       [](auto* a, auto* b) { return a->score < b->score; });
    const ChainArcPoint* current = *best;
    open.erase(best);
    // A node can wait in `open` several times, reached by different ways; only its best one goes
    // on.
    if (!closed.insert(current->node).second) continue;
    if (Distance(*current->node, *to) < Distance(*nearest->node, *to)) nearest = current;
    for (const auto& next : current->node->links) {
      if (!next || !next->isActiveAndEnabled() || closed.contains(next)) continue;
      if (points.size() == kMostPoints) {
        open.clear();
        break;
      }
      // With 4 m to a node and 10 m left from there, it scores 4 + 2 * 10 = 24; another 5 m with 5
      // m left makes 24 + 5 + 10 = 39.
      points.push_back({.score = current->score + Distance(*current->node, *next) +
                                 kHaste * Distance(*next, *to),
                        .node = next,
                        .parent = current});
      open.push_back(&points.back());
      // Ends at the first sight of the goal, without comparing other ways to it.
      if (next != to) continue;
      end = open.back();
      break;
    }
  }
  if (!end && orNear) end = nearest;
  Nodes path;
  for (; end; end = end->parent) path.push_back(end->node);
  std::reverse(path.begin(), path.end());
  return path;
}

}  // namespace halvorn
