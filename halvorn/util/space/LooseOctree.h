/*
 * Files things by their bounds in a tree of cubes and collects those that meet a box and a set of
 * planes. Add and Move hand an entry to File, which climbs to a cube that holds it, growing the
 * root if none does; SubAdd then sinks it into the children. Remove takes it out, merges sparse
 * cubes on the way up and lets the root shrink. Queries go down from the root and skip cubes
 * outside their region. This rests on one rule: a filed entry's bounds lie within the cube of its
 * node, and that node lists it.
 */
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/base/Log.h"
#include "engine/base/Shapes.h"
#include "engine/graphics/Gizmos.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Finds things by place. Each is filed in the smallest cube that holds its bounds. The tree grows,
/// splits and shrinks by itself.
template <class T>
class LooseOctree {
  struct Node;

 public:
  /// A box that counts with its faces.
  struct Box {
    Vector3 min, max;

    Vector3 Center() const { return (min + max) / 2; }
    bool Encloses(const Box& other) const {
      return other.min.x >= min.x && other.min.y >= min.y && other.min.z >= min.z &&
             max.x >= other.max.x && max.y >= other.max.y && max.z >= other.max.z;
    }
    bool Intersects(const Box& other) const {
      return max.x >= other.min.x && max.y >= other.min.y && max.z >= other.min.z &&
             other.max.x >= min.x && other.max.y >= min.y && other.max.z >= min.z;
    }
  };

  class Entry {
   public:
    const T value;
    const Box& Bounds() const { return bounds_; }

    Entry(T value, const Box& bounds) : value(std::move(value)), bounds_(bounds) {}

   private:
    friend class LooseOctree;
    Box bounds_;
    // Null while it lies in no cube: before it is filed, after removal, or when a move took it too
    // far away.
    Node* node_ = nullptr;
    bool removed_ = false;
  };

  /// `looseness`, 0 to 1, is how much larger than needed each cube is: things then change cubes
  /// less often. The tree never shrinks below `size`, nor do its cubes split below `minSize`.
  LooseOctree(Vector3 center, float size, float looseness, float minSize)
      : initialSize_(Mathf::Max(size, minSize)),
        minSize_(Mathf::Max(Mathf::Min(size, minSize), initialSize_ / 1024)),
        looseness_(Mathf::Clamp01(looseness)),
        root_(MakeNode(center, initialSize_, nullptr)) {}

  int Count() const { return static_cast<int>(entries_.size()); }

  /// None when it lies too far away. What is there already is moved.
  std::shared_ptr<Entry> Add(const T& value, Vector3 min, Vector3 max) {
    if (const auto known = entries_.find(value); known != entries_.end()) {
      Move(known->second, min, max);
      return known->second;
    }
    const auto entry = std::make_shared<Entry>(value, Box{min, max});
    // Filed before it enters the map, so a refused thing leaves no trace and isn't counted.
    if (!File(*entry, root_.get())) return nullptr;
    return entries_[value] = entry;
  }

  void Move(const std::shared_ptr<Entry>& entry, Vector3 min, Vector3 max) {
    if (!entry) {
      Log::Info("The octree was asked to move nothing");
      return;
    }
    entry->bounds_ = {min, max};
    // A caller may still hold an entry after Remove. Filing it again would leave a raw pointer in
    // the tree that the map no longer keeps alive.
    if (entry->removed_) return;
    Node* node = entry->node_;
    // It stays as long as its cube holds it, even if a smaller one would do by now. This is what
    // makes small moves cheap.
    if (node && node->cube.Encloses(entry->bounds_)) return;
    if (node) {
      // Taken out first, so that the merge doesn't count it. The merge drops only the children of
      // this node, so the search can still start from it.
      TakeOut(*entry);
      MergeIfPossible(*node);
    }
    // If this fails, the entry stays known and counted but lies in no cube: queries miss it until
    // a later move files it.
    File(*entry, node ? node : root_.get());
  }
  void MoveValue(const T& value, Vector3 min, Vector3 max) {
    if (const auto known = entries_.find(value); known != entries_.end())
      Move(known->second, min, max);
  }

  /// False when it isn't there.
  bool Remove(const T& value) {
    const auto known = entries_.find(value);
    if (known == entries_.end()) return false;
    Entry& entry = *known->second;
    entry.removed_ = true;
    // Goes on up to the root, since a cube whose children have just merged may now be merged into
    // its own parent. It must come before the erase below, which may destroy the entry.
    for (Node* node = TakeOut(entry); node; node = node->parent) MergeIfPossible(*node);
    entries_.erase(known);
    Shrink();
    return true;
  }

  /// By one level, if everything fits there.
  void Shrink();

  /// Adds to `results` what meets the box.
  void GetColliding(Vector3 min, Vector3 max, std::vector<T>& results) const {
    Query({}, min, max, results);
  }
  /// Adds to `results` what meets the box and isn't wholly behind one of the planes, 63 at most.
  void Query(std::span<const Plane> planes, Vector3 min, Vector3 max,
             std::vector<T>& results) const {
    const Region region{{min, max}, planes.first(Mathf::Min(planes.size(), std::size_t{63}))};
    // One bit for the box and one for each plane: 6 planes give 128 - 1 = 127, bits 0 to 6. With
    // 63 planes the shift yields 0, and 0 - 1 sets all 64 bits.
    Limits limits = (Limits{2} << region.planes.size()) - 1;
    if (Narrow(root_->cube, region, limits)) Collect(*root_, region, limits, results);
  }

  // Ordered from worst to best: TestPlanes takes the minimum over its planes.
  enum Side { kOutside, kCrossing, kInside };
  static Side TestPlane(const Box& box, const Plane& plane);
  static Side TestPlanes(const Box& box, std::span<const Plane> planes);

  void LogContents() const;
  /// All cubes, from green to white by their depth, and the bounds of what lies in them.
  void DrawGizmos() const { DrawNode(*root_, 0); }

 private:
  static constexpr std::size_t kCapacity = 8;  ///< of a cube before it splits
  static constexpr int kMaxGrowths = 16;       ///< of the root for one thing

  struct Node {
    Vector3 center;
    // Side of the cube without the looseness. Splitting and growing reckon with this one, fitting
    // and queries with `cube`.
    float baseLength;
    Node* parent;
    Box cube;  ///< enlarged by the looseness
    int id;
    std::vector<Entry*> entries;
    std::array<std::unique_ptr<Node>, 8> children;  ///< all or none

    bool HasChildren() const { return children[0] != nullptr; }
  };

  std::unique_ptr<Node> MakeNode(Vector3 center, float baseLength, Node* parent) {
    auto node = std::make_unique<Node>();
    node->center = center;
    node->baseLength = baseLength;
    node->parent = parent;
    node->cube = LooseCube(center, baseLength);
    node->id = nodesMade_++;
    return node;
  }
  Box LooseCube(Vector3 center, float baseLength) const {
    const float half = baseLength * (1 + looseness_) / 2;
    return {center - Vector3(half, half, half), center + Vector3(half, half, half)};
  }

  // Children 1, 3, 5 and 7 lie to the right, 2, 3, 6 and 7 in front, 4 to 7 below.
  static int BestFitChild(const Node& node, Vector3 point) {
    // Goes by the point alone, so there is just one child to try for each thing. A point right on
    // the centre goes to child 0.
    return (point.x <= node.center.x ? 0 : 1) + (point.z <= node.center.z ? 0 : 2) +
           (point.y >= node.center.y ? 0 : 4);
  }
  static Vector3 ChildCenter(Vector3 center, float baseLength, int child) {
    const float quarter = baseLength / 4;
    return center + Vector3(child & 1 ? quarter : -quarter, child & 4 ? -quarter : quarter,
                            child & 2 ? quarter : -quarter);
  }
  // Looseness lets things near a border fit. With a base of 8 and a looseness of 0.25, a child's
  // cube is 5 long and reaches 0.5 past the middle, so a thing 1 long centred there still goes
  // into a child.
  bool FitsChild(const Node& node, int child, const Entry& entry) const {
    return LooseCube(ChildCenter(node.center, node.baseLength, child), node.baseLength / 2)
        .Encloses(entry.bounds_);
  }
  // Leaves children that exist as they are: Grow puts the old root in its place first and has the
  // other seven made here.
  void Split(Node& node) {
    for (int i = 0; i < 8; ++i)
      if (!node.children[i])
        node.children[i] =
            MakeNode(ChildCenter(node.center, node.baseLength, i), node.baseLength / 2, &node);
  }

  bool File(Entry& entry, Node* from);
  void Grow(Vector3 towards);
  void SubAdd(Node& node, Entry& entry);
  /// Returns the node it was in, if any.
  Node* TakeOut(Entry& entry);
  void MergeIfPossible(Node& node);
  static bool HasAnyObjects(const Node& node);

  // The planes are only referred to; they must outlive the query.
  struct Region {
    Box box;
    std::span<const Plane> planes;
  };
  /// What of a region cuts through a cube and has to be tested within: bit 0 stands for the box,
  /// the others for the planes.
  using Limits = std::uint64_t;
  /// False when the cube lies outside. Else strikes out the limits that it lies wholly within.
  static bool Narrow(const Box& cube, const Region& region, Limits& limits);
  static bool Meets(const Box& box, const Region& region, Limits limits);
  static void Collect(const Node& node, const Region& region, Limits limits,
                      std::vector<T>& results);
  static void DrawNode(const Node& node, float depth);

  // The order of these members matters: making the root needs `looseness_` and `nodesMade_` to be
  // set. `minSize_` is at least 1/1024 of the first size, so a tree begun at 4096 has cubes no
  // smaller than 4, ten halvings down.
  float initialSize_, minSize_, looseness_;
  int nodesMade_ = 0;
  std::unique_ptr<Node> root_;
  // Owns the entries. Nodes hold bare pointers, so an entry has to leave its node before it is
  // erased here.
  std::unordered_map<T, std::shared_ptr<Entry>> entries_;
};

/// Into the nearest cube that holds it, from `from` upwards. The root grows as far as needed.
template <class T>
bool LooseOctree<T>::File(Entry& entry, Node* from) {
  // The root's length times 2 to the 16th: a root of 10 accepts things up to 655360 from its
  // centre along each axis. Bounds that are NaN or infinite fail the test too; without it the loop
  // below would grow the root for ever.
  const float reach = std::ldexp(root_->baseLength, kMaxGrowths);
  const Vector3 farthest(reach, reach, reach);
  if (!Box{root_->center - farthest, root_->center + farthest}.Encloses(entry.bounds_)) {
    Log::Error("Something lies too far away to be filed by its place");
    return false;
  }
  for (;;) {
    for (Node* node = from; node; node = node->parent) {
      if (!node->cube.Encloses(entry.bounds_)) continue;
      SubAdd(*node, entry);
      return true;
    }
    // Even the root is too small. The next round starts at the new root, as the cubes below it
    // have failed already.
    Grow(entry.bounds_.Center());
    from = root_.get();
  }
}

// Doubles the root so that the old one becomes one of its eight children. With the old centre at x
// = 0, a base of 8 and a thing to the right, the new centre is 4 and the new base 16. Its left
// children are centred at 4 - 16 / 4 = 0, just where the old root lies.
template <class T>
void LooseOctree<T>::Grow(Vector3 towards) {
  const Node& old = *root_;
  const float half = old.baseLength / 2;
  auto direction = [&](float to, float from) { return to > from ? half : -half; };
  const Vector3 way(direction(towards.x, old.center.x), direction(towards.y, old.center.y),
                    direction(towards.z, old.center.z));

  auto root = MakeNode(old.center + way, old.baseLength * 2, nullptr);
  root_->parent = root.get();
  const int place = BestFitChild(*root, old.center);
  // The old root is moved, not copied, so its entries keep valid node pointers and `old` still
  // refers to it.
  root->children[place] = std::move(root_);
  Split(*root);
  root_ = std::move(root);
}

// The caller must make sure that the node's cube holds the entry. Cubes shorter than twice
// `minSize_` take any number of entries, and what fits no child stays here however many there are.
template <class T>
void LooseOctree<T>::SubAdd(Node& node, Entry& entry) {
  if (node.entries.size() >= kCapacity && node.baseLength >= 2 * minSize_) {
    if (!node.HasChildren()) {
      Split(node);
      // Backwards, so that erasing doesn't shift those still to be looked at.
      for (std::size_t i = node.entries.size(); i-- > 0;) {
        Entry& own = *node.entries[i];
        const int child = BestFitChild(node, own.bounds_.Center());
        if (!FitsChild(node, child, own)) continue;
        node.entries.erase(node.entries.begin() + i);
        SubAdd(*node.children[child], own);
      }
    }
    const int child = BestFitChild(node, entry.bounds_.Center());
    if (FitsChild(node, child, entry)) return SubAdd(*node.children[child], entry);
  }
  entry.node_ = &node;
  node.entries.push_back(&entry);
}

template <class T>
typename LooseOctree<T>::Node* LooseOctree<T>::TakeOut(Entry& entry) {
  Node* node = std::exchange(entry.node_, nullptr);
  if (node) std::erase(node->entries, &entry);
  return node;
}

// Pulls the children's entries up if all of them fit the capacity together: 3 here and 5 below
// merge, 3 and 6 don't. Grandchildren prevent it, so merging has to go from the bottom up.
template <class T>
void LooseOctree<T>::MergeIfPossible(Node& node) {
  if (!node.HasChildren()) return;
  std::size_t total = node.entries.size();
  for (const auto& child : node.children) {
    if (child->HasChildren()) return;
    total += child->entries.size();
  }
  if (total > kCapacity) return;
  for (auto& child : node.children) {
    for (Entry* entry : child->entries) {
      // The rule of the tree still holds, since a child's loose cube lies wholly within its
      // parent's.
      entry->node_ = &node;
      node.entries.push_back(entry);
    }
    child.reset();
  }
}

template <class T>
bool LooseOctree<T>::HasAnyObjects(const Node& node) {
  if (!node.entries.empty()) return true;
  if (!node.HasChildren()) return false;
  for (const auto& child : node.children)
    if (HasAnyObjects(*child)) return true;
  return false;
}

// The root entries and the filled children must all agree on one child, which then takes the
// root's place. In an empty tree `best` stays -1 and the root keeps its size.
template <class T>
void LooseOctree<T>::Shrink() {
  Node& root = *root_;
  if (root.baseLength < 2 * initialSize_) return;

  int best = -1;  // the one child that would hold everything
  for (const Entry* entry : root.entries) {
    const int child = BestFitChild(root, entry->bounds_.Center());
    if ((best >= 0 && child != best) || !FitsChild(root, child, *entry)) return;
    best = child;
  }
  if (root.HasChildren()) {
    for (int i = 0; i < 8; ++i) {
      if (!HasAnyObjects(*root.children[i])) continue;
      if (best >= 0 && i != best) return;
      best = i;
    }
  }
  if (best < 0) return;

  // No child exists to take over, so the root itself is moved and halved. Its entries were found
  // to fit above and stay filed in it.
  if (!root.HasChildren()) {
    root.center = ChildCenter(root.center, root.baseLength, best);
    root.baseLength /= 2;
    root.cube = LooseCube(root.center, root.baseLength);
    return;
  }
  // `old` keeps the former root alive to the end, as its entries are still read below.
  const auto old = std::exchange(root_, std::move(root.children[best]));
  root_->parent = nullptr;
  for (Entry* entry : old->entries) SubAdd(*root_, *entry);
}

template <class T>
bool LooseOctree<T>::Narrow(const Box& cube, const Region& region, Limits& limits) {
  // What a cube lies wholly within needn't be tested for anything inside it, because its entries
  // and children lie within it as well.
  if (limits & 1) {
    if (!region.box.Intersects(cube)) return false;
    if (region.box.Encloses(cube)) limits &= ~Limits{1};
  }
  // Each round clears the lowest bit left. Bit 3, say, stands for planes[2].
  for (Limits left = limits & ~Limits{1}; left; left &= left - 1) {
    const Side side = TestPlane(cube, region.planes[std::countr_zero(left) - 1]);
    if (side == kOutside) return false;
    if (side == kInside) limits &= ~(left & -left);
  }
  return true;
}

template <class T>
bool LooseOctree<T>::Meets(const Box& box, const Region& region, Limits limits) {
  if (limits & 1 && !region.box.Intersects(box)) return false;
  for (Limits left = limits & ~Limits{1}; left; left &= left - 1)
    if (TestPlane(box, region.planes[std::countr_zero(left) - 1]) == kOutside) return false;
  return true;
}

template <class T>
void LooseOctree<T>::Collect(const Node& node, const Region& region, Limits limits,
                             std::vector<T>& results) {
  // With no limits left this tests nothing, so whole branches inside the region are taken over as
  // they are.
  for (const Entry* entry : node.entries)
    if (Meets(entry->bounds_, region, limits)) results.push_back(entry->value);
  if (!node.HasChildren()) return;
  for (const auto& child : node.children) {
    if (child->entries.empty() && !child->HasChildren()) continue;
    // A copy for each child: what one lies within, its neighbour may still cross.
    Limits within = limits;
    if (Narrow(child->cube, region, within)) Collect(*child, region, within, results);
  }
}

template <class T>
typename LooseOctree<T>::Side LooseOctree<T>::TestPlane(const Box& box, const Plane& plane) {
  // How far the foremost and the hindmost corner lie in front of it.
  const Vector3 a = Vector3::Scale(plane.normal, box.min),
                b = Vector3::Scale(plane.normal, box.max);
  // The greater product on each axis adds up to the foremost corner. For the plane x = 2, with
  // normal (1, 0, 0) and distance -2, a box from x = 1 to 3 gives 1 and -1, so it crosses. A box
  // that only touches the plane from behind gives 0 and isn't outside.
  const Vector3 ahead = Vector3::Max(a, b), behind = Vector3::Min(a, b);
  if (ahead.x + ahead.y + ahead.z + plane.distance < 0) return kOutside;
  return behind.x + behind.y + behind.z + plane.distance < 0 ? kCrossing : kInside;
}

template <class T>
typename LooseOctree<T>::Side LooseOctree<T>::TestPlanes(const Box& box,
                                                         std::span<const Plane> planes) {
  // Without planes everything counts as inside.
  Side side = kInside;
  for (const Plane& plane : planes)
    if ((side = Mathf::Min(side, TestPlane(box, plane))) == kOutside) break;
  return side;
}

template <class T>
void LooseOctree<T>::DrawNode(const Node& node, float depth) {
  Gizmos::color = {0.5f, 0.5f, 0.5f, 0.25f};
  for (const Entry* entry : node.entries)
    Gizmos::DrawCube(entry->bounds_.Center(), entry->bounds_.max - entry->bounds_.min);
  // Depth 0 is green, depth 2 has 0.4 of red and blue, and from 5 on it is white.
  Gizmos::color = {Mathf::Min(depth / 5, 1.0f), 1, Mathf::Min(depth / 5, 1.0f)};
  Gizmos::DrawWireCube(node.center, node.cube.max - node.cube.min);
  if (!node.HasChildren()) return;
  for (const auto& child : node.children) DrawNode(*child, depth + 1);
}

template <class T>
void LooseOctree<T>::LogContents() const {
  Log::Info("Filed by place:");
  for (const auto& filed : entries_) {
    const T& value = filed.first;
    const Node* node = filed.second->node_;
    std::string name;
    // Only for values that point to something with a name; the others are turned into text
    // themselves.
    if constexpr (requires { value->Name(); }) {
      name = value ? value->Name() : "something destroyed";
    } else {
      name = Text(value);
    }
    Log::Info(node ? Text(name, " in cube ", node->id, node->HasChildren() ? ", split" : ", whole")
                   : Text(name, " in no cube"));
  }
}

}  // namespace halvorn
