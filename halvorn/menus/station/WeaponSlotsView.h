#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ContentCatalog;
class WeaponItem;

/// Shows up to four weapons side by side.
class WeaponSlotsView : public Behaviour {
 public:
  std::vector<Ref<Transform>> slots;

  void ShowEquipped();  ///< what the player carries
  void ShowSet(Ref<ContentCatalog> character);
  void Show(int place, Ref<WeaponItem> weapon);  ///< or nothing there

 private:
  TYPE(WeaponSlotsView, Behaviour)
};

}  // namespace halvorn
