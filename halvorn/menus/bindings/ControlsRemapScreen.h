#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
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
  std::string action;                 ///< as in the settings of the input: "Jump", "MoveX-"
  std::vector<std::string> sameKeys;  ///< further actions, which get what he chooses for it
  std::string onMap;  ///< moves a map beside a list, if need be with its first keys; may be none
  Ref<Label> nameText, keyText;
  std::vector<Ref<Image>> keyPictures;  ///< from the end of the row on
  Color unboundColour;                  ///< of the text while there is no key

  Ref<ControlsRemapScreen> screen;

  const InputAction* Find() const;  ///< null when there is no such action
  int ActionId() const;
  AxisRange Side() const;
  bool Shows(const ElementMap& binding) const;
  void Refresh();
  void ShowListening();

 protected:
  void Awake() override;
  void Start() override;

 private:
  void BeginRebind();
  /// Those with a picture stand at the end of the row, the names of the others before them.
  void ShowKeys(const std::vector<Ref<ElementMap>>& bindings, std::string_view more);

  Color boundColour_;

  TYPE(ControlsBindingRow, Behaviour)
};

/// Binds keys, or the buttons of a controller, to what the player does. One key does one thing; it
/// is taken away by pressing it again. Nothing is left without a key: what loses its last one gets
/// one of those that the other had.
class ControlsRemapScreen : public GameplayMenuPage {
 public:
  std::vector<ControllerKind> controllerTypes;
  std::vector<std::string> excludedElementNames;  ///< can't be bound at all
  std::vector<std::string> reservedActionNames;   ///< nothing else may have their keys
  std::vector<std::string> heldActionNames;       ///< for which the wheel is of no use
  int bindingLimit = 1;                           ///< keys for one thing
  Ref<GameObject> listeningPrompt;
  std::string listeningText;  ///< of its label, with {0} for what leaves all as it is
  float timeOut = 10;         ///< seconds to choose
  float coolDown = 0.3f;  ///< seconds until the next choice; a press isn't meant for the page, too

  void Open() override;

  void StartListening(ControlsBindingRow& row);
  void CancelListening();
  std::vector<Ref<ElementMap>> CollectElementMaps(const ControlsBindingRow& row) const;

  // To the row beside it.
  void MoveLeft() override { Cross(-1); }
  void MoveRight() override { Cross(1); }

 protected:
  void Leave() override;  ///< ignored while a key is being chosen
  void Awake() override;
  void Update() override;
  /// He may close the window without going back.
  void OnApplicationQuit() override { Keep(); }

 private:
  bool IsReady() const;
  void Keep();
  void OnControllersChanged(Controller& controller);
  std::vector<Ref<ElementMap>> Bindings() const;
  Ref<ControllerMap> FindMap(const InputMapData& data) const;
  void ShowPrompt();
  void EndListening();
  bool IsElementAllowed(const InputMapper::Candidate& candidate) const;
  static void OnConflictFound(InputMapper::Conflict& conflict);
  void OnInputMapped(Ref<ElementMap> added);
  void FillGaps();
  void PassOn();
  void Cross(float side);

  std::vector<Ref<ControlsBindingRow>> rows_;
  std::vector<std::unique_ptr<InputMapper>> mappers_;
  Ref<ControlsBindingRow> listeningRow_;
  float listeningSince_ = 0, readyTime_ = 0;  ///< real time

  TYPE(ControlsRemapScreen, GameplayMenuPage)
};

}  // namespace halvorn
