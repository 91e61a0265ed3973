#pragma once

#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
}

namespace halvorn {

struct OwnedObject {
  std::string key;  ///< of something in the run inventory
  Ref<GameObject> object;
  Ref<Label> label;  ///< shows the key; may be none
};

/// Shows things at the base that the player owns.
class ActiveStateToggle : public Behaviour {
 public:
  std::vector<OwnedObject> entries;
  bool useInventory = false;  ///< off: nothing is shown

  /// What is owned has changed.
  static void MarkDirty() { ++*changes_; }
  void HideAll();

 protected:
  void Start() override;
  void Update() override;

 private:
  void Refresh();

  static inline Static<int> changes_;
  int seenChanges_ = 0;

  TYPE(ActiveStateToggle, Behaviour)
};

/// Switches the other behaviour of its object, together with all others of its kind: lights and
/// probes that the map must not show.
class SharedEnableSwitch : public Behaviour {
 public:
  Ref<Behaviour> target;

  static void SetAllEnabled(bool enabled);

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  static inline Static<std::vector<Ref<SharedEnableSwitch>>> all_;

  TYPE(SharedEnableSwitch, Behaviour)
};

}  // namespace halvorn
