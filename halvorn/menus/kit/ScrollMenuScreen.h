#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "halvorn/menus/shop/PanelPage.h"
#include "halvorn/platform/input/InputManager.h"

namespace engine {
class Camera;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

class EquipmentSlotPanel;
class HealthPipsPanel;
class SlotHint;
class SortedEntryScreen;

/// What the player carries, place by place. Choosing a place opens the list of what else he could
/// have there. He himself stands beside it, drawn by a camera of his own.
class ScrollMenuScreen : public PanelPage<ScrollMenuScreen, GameplayMenuPage> {
 public:
  bool overGameplay = false;           ///< hands his weapons and his view back when it closes
  Ref<GameObject> gameplayOnlyObject;  ///< not there over the play; may be none

  Ref<Transform> modelObject;  ///< he stands below it, and shows in his hand what is marked
  Ref<Camera> modelCamera;
  int hiddenLayer = 0, shownLayer = 0;  ///< of the model

  Ref<Image> loadoutIcon;
  Ref<Label> loadoutTitle;
  Ref<HealthPipsPanel> health;
  Ref<CanvasGroup> detailsGroup;  ///< about a gadget that works by itself
  Ref<Label> detailsName, detailsDescription, detailsSubtitle;

  std::vector<Ref<EquipmentSlotPanel>> weaponSlots;  ///< four
  std::vector<Ref<EquipmentSlotPanel>> gadgetSlots;  ///< one
  std::vector<Ref<EquipmentSlotPanel>> itemPanels;
  Ref<SlotHint> slotHint;
  Ref<CanvasGroup> slotsGroup, listGroup;
  Ref<SortedEntryScreen> entryScreen;
  Color normalOutlineColour, highlightOutlineColour;
  std::string promptAction = "Confirm";
  Ref<Label> promptText;  ///< how to change something; may be none

  bool leadsToMenu = false;  ///< he came from the pause menu, and goes back there

  static bool IsOpen() { return Instance() && Instance()->view_ != View::Closed; }

  void Open() override;
  void OpenSlots();
  void Close() override;
  void HidePage();
  void ShowPage();

  void RefreshSlots();
  void RefreshLoadout();
  void SelectPanel(Ref<EquipmentSlotPanel> panel);
  void OpenSlotList(Ref<EquipmentSlotPanel> panel);
  void ShowDetails(Ref<EquipmentSlotPanel> panel);
  void NextGroup();
  void PreviousGroup();

  std::string PromptText() const;
  bool IsListOpen() const { return view_ == View::List; }

 protected:
  void Leave() override;
  void Start() override;
  void Update() override;
  void OnDisable() override;

 private:
  void ShowModel(bool shown);
  static void LowerHands(float part);
  void SlideModel();
  void LeaveList();
  void RefreshDevice();
  void HandleButtons();

  enum class View { Closed, Slots, List };  ///< all slots, or the list of what fits into one
  View view_ = View::Closed;
  Ref<EquipmentSlotPanel> listSlot_;
  Ref<GameObject> model_;  ///< he
  Vector3 modelHome_;
  bool lastUsingJoystick_ = false;
  BindingLabel keyboardPrompt_, joystickPrompt_;
  float lastBackTime_ = -1;  ///< real seconds

  TYPE(ScrollMenuScreen, PanelPage)
};

}  // namespace halvorn
