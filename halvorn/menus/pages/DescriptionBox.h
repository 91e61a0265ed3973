#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Label;
class RectTransform;
}  // namespace engine

namespace halvorn {

class DescribableIcon;
class GridScreenBuilder;
class NavigableEntry;

/// Tells about what is chosen on the overview, beside it, and leads from one entry to the next.
class DescriptionBox : public Behaviour {
 public:
  Ref<CanvasGroup> canvasGroup;
  Ref<RectTransform> panel;  ///< stands level with what is chosen, as large as its texts
  Ref<DescribableIcon> icon;
  Ref<Label> title, body;
  float padding = 20;  ///< canvas units, above and below the texts

  Ref<NavigableEntry> target;  ///< what is chosen; may be none

  /// None hides it.
  void SetTarget(Ref<NavigableEntry> entry);
  void Hide();

 protected:
  void Awake() override;
  void Update() override;

 private:
  void Refresh();
  void ShowText(const std::string& name, const std::string& text);
  void Place() const;

  Ref<GridScreenBuilder> screen_;
  float width_ = 0;  ///< where the title doesn't need more

  TYPE(DescriptionBox, Behaviour)
};

}  // namespace halvorn
