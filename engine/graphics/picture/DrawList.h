#pragma once

#include <compare>
#include <optional>
#include <vector>

#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Layers.h"

namespace engine {

/// A renderer, or a guest of one frame, as it stands in the world now.
struct Subject {
  Bounds bounds;
  Renderer* renderer = nullptr;  ///< null for guests
  int guest = -1;
  int layer = 0;
  ShadowCastingMode casts = ShadowCastingMode::On;
  bool isPrepared = false;
  mutable std::uint64_t print = 0;  ///< of what throws its shadow, once somebody has asked

  /// Brings up to date what is drawn of it, once for each camera, and the box around that.
  void Prepare(const Camera& camera);
};

/// Things to draw, put in an order in which equal ones become a single draw.
class DrawList {
 public:
  enum { kTransparent = 2500 };  ///< render queues from here on are see-through

  struct Item {
    std::uint64_t key = 0;
    const Mesh* mesh = nullptr;
    int subMesh = 0;
    const std::shared_ptr<const MaterialState>* material = nullptr;
    const std::shared_ptr<const MaterialPropertyBlock>* properties = nullptr;
    bool mirrored = false;
    bool twoSided = false;  ///< as a thing that throws shadows, whatever its shader says
    command::Instance instance;
    const Subject* subject = nullptr;
    std::uint32_t tie = 0;  ///< orders equal keys, so that these don't swap places while they live
  };

  void Add(const Item& item) { items_.push_back(item); }
  void Clear() {
    items_.clear();
    order_.clear();
  }
  bool IsEmpty() const { return items_.empty(); }
  void Sort();  ///< once all have been added

  /// The same as long as everything in it stands where it did.
  std::uint64_t Fingerprint() const;

  /// With their materials: every pass but those named "depth". The replacement, if there is one,
  /// draws them all.
  void Record(CommandBuffer& commands,
              const std::shared_ptr<const MaterialState>& replacement) const;
  /// Once more, only what a lamp adds to those that it reaches.
  void RecordLamp(CommandBuffer& commands, const Bounds& reach, LayerMask layers) const;
  /// Only how far they are: by the pass "depth" of their shader, or a plain one for all.
  void RecordDepth(CommandBuffer& commands, bool forShadows) const;

 private:
  /// Where an item belongs: far smaller than the item, which stays where it is.
  struct Place {
    std::uint64_t key;
    std::uint32_t tie, index;
    auto operator<=>(const Place&) const = default;
  };
  template <class Wanted>
  std::vector<const Item*>& Choose(Wanted isWanted) const;

  std::vector<Item> items_;
  std::vector<Place> order_;  ///< none while they are in no order
};

}  // namespace engine
