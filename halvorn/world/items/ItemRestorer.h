#pragma once

#include <memory>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
class LineRenderer;
}  // namespace engine

namespace halvorn {

class WorldItem;
struct CollectedItemLink;

/// On items of the kind Restorer: brings back what was collected, the last thing first.
class ItemRestorer : public Behaviour {
 public:
  Ref<GameObject> markerPrefab;  ///< where the item will be; has a WorldPercentText
  float restoreTime = 60;        ///< seconds
  Color lineColour = Color::White;

  std::shared_ptr<CollectedItemLink> Current() const { return current_; }
  void UpdateLine();

 protected:
  void Start() override;
  void Update() override;
  void OnDestroy() override;

 private:
  std::shared_ptr<CollectedItemLink> FindLatest() const;
  void Claim(std::shared_ptr<CollectedItemLink> link);
  void Restore();

  Ref<WorldItem> item_;
  std::shared_ptr<CollectedItemLink> current_;
  Ref<LineRenderer> line_;

  TYPE(ItemRestorer, Behaviour)
};

/// Says how far the item has come that appears in its place.
class WorldPercentText : public Behaviour {
 public:
  Ref<Label> text;

  void SetLink(std::weak_ptr<CollectedItemLink> link) { link_ = std::move(link); }

 protected:
  void Update() override;

 private:
  std::weak_ptr<CollectedItemLink> link_;
  int shownPercent_ = -1;

  TYPE(WorldPercentText, Behaviour)
};

}  // namespace halvorn
