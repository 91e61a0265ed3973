#pragma once

#include <utility>

#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/shop/PanelLookupHelper.h"

namespace halvorn {

/// A page that is made of panels.
template <class T, class Page = MenuPage>
class PanelPage : public SingletonPage<T, Page>, public IPanelHost {
 public:
  float dimAlpha = 0.3f;  ///< of panels that aren't selected

  Ref<PanelLookupHelper> CurrentPanel() const { return currentPanel_; }
  void SetCurrentPanel(Ref<PanelLookupHelper> panel) override {
    if (!panel) return;
    if (const auto before = std::exchange(currentPanel_, panel)) before->Deselect();
  }
  float DimAlpha() const override { return dimAlpha; }

 private:
  Ref<PanelLookupHelper> currentPanel_;
};

}  // namespace halvorn
