#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A row of a menu that leads into a scene, and is only there if the scene is.
class SceneRow : public Behaviour {
 public:
  std::string scene;

  void Open();
  /// For whoever leads out of the menu: `ComeBack` opens these pages again.
  static void KeepWayIn();
  /// In the menu: opens the page on which the last one was chosen, and chooses it again.
  static void ComeBack();

 protected:
  void Awake() override;

  TYPE(SceneRow, Behaviour)
};

/// Leads back to the menu with Escape or a click, in scenes without a player, shows the pointer,
/// and lets keys and controllers reach what else it alone does.
class SceneExit : public Behaviour {
 protected:
  void Start() override;
  void Update() override;
  void OnGUI() override;

  TYPE(SceneExit, Behaviour)
};

}  // namespace halvorn
