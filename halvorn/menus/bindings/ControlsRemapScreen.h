#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/input/InputMapper.h"
#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class Image;
class Label;
}  // namespace engine

namespace halvorn {

class ControlsRemapScreen;

/// What is bound to one action. A click lets the player choose anew.
class ControlsBindingRow : public Behaviour {
 public:
  std::string action;  ///< as in the settings of the input: "Jump", "MoveX-"
  Ref<Label> nameText, keyText;
  Ref<Image> keyPicture;

  Ref<ControlsRemapScreen> screen;
  Ref<ElementMap> elementMap;  ///< none while nothing is bound

  int ActionId() const;
  AxisRange Side() const;
  bool Shows(const ElementMap& binding) const;
  void Refresh();
  void ShowListening();

 protected:
  void Start() override;

 private:
  const InputAction* Find() const;
  void BeginRebind();

  TYPE(ControlsBindingRow, Behaviour)
};

/// Binds keys, or the buttons of a controller, to what the player does.
class ControlsRemapScreen : public GameplayMenuPage {
 public:
  std::vector<ControllerKind> controllerTypes;
  std::vector<std::string> reservedActionNames;  ///< nothing else may have their keys
  Ref<GameObject> listeningPrompt;
  float timeOut = 10;     ///< seconds to choose
  float coolDown = 0.3f;  ///< seconds until the next choice; a press isn't meant for the page, too

  void Open() override;
  /// Ignored while a key is being chosen.
  void Back() override;

  void StartListening(ControlsBindingRow& row);
  void CancelListening();
  Ref<ElementMap> FindFirstElementMap(const ControlsBindingRow& row) const;

 protected:
  void Update() override;

 private:
  bool IsReady() const;
  std::vector<Ref<ElementMap>> Bindings() const;
  void EndListening();
  bool IsElementAllowed(const InputMapper::Candidate& candidate) const;
  static void OnConflictFound(InputMapper::Conflict& conflict);
  void OnInputMapped(Ref<ElementMap> elementMap);

  std::vector<Ref<ControlsBindingRow>> rows_;
  std::vector<std::unique_ptr<InputMapper>> mappers_;
  Ref<ControlsBindingRow> listeningRow_;
  float readyTime_ = 0;  ///< real time

  TYPE(ControlsRemapScreen, GameplayMenuPage)
};

}  // namespace halvorn
