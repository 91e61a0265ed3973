#pragma once

#include "engine/scene/Behaviour.h"
#include "engine/ui/EventSystem.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
}

namespace halvorn {

class PanelLookupHelper;

/// The page of some panels: knows which of them gets the player's input.
class IPanelHost {
 public:
  /// The one before is deselected.
  virtual void SetCurrentPanel(Ref<PanelLookupHelper> panel) = 0;
  virtual float DimAlpha() const = 0;  ///< of panels that aren't selected

 protected:
  ~IPanelHost() = default;
};

/// A part of a page that can be selected, and hears then what the player does.
class PanelLookupHelper : public Behaviour {
 public:
  // Neighbours; may be none.
  Ref<PanelLookupHelper> previous, next;

  /// The equipment while it is open, else the shop; null when there is neither.
  static IPanelHost* CurrentHost();
  static float DimAlpha();  ///< as that one says; without any, nothing is dimmed

  virtual bool IsSelected() const { return selected_; }
  virtual void RefreshDim();
  virtual void Select();
  virtual void Deselect();
  virtual void SelectNext();
  virtual void SelectPrevious();

  // What the player does while it is selected.
  virtual void OnLeft() {}
  virtual void OnRight() {}
  void OnSubmit(const PointerEventData& = {}) override {}
  virtual void OnCancel() {}

  void ShowFull() { SetAlpha(1); }
  void Dim();
  void FadeToDim(float seconds);

 protected:
  void Awake() override;
  void SetAlpha(float alpha);

  Ref<CanvasGroup> group_;  ///< of its own object
  bool selected_ = false;

 private:
  void StepTo(Ref<PanelLookupHelper> panel);

  TYPE(PanelLookupHelper, Behaviour)
};

}  // namespace halvorn
