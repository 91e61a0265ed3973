#pragma once

#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class GameObject;
class Label;
}  // namespace engine

namespace halvorn {

class ConfirmDialogPage;
class ViewEffects;

/// The menu over a paused game.
class MenuScreenSet : public SingletonPage<MenuScreenSet, GameplayMenuPage>,
                      public ISilentPage {  // it has sounds of its own
 public:
  Ref<GameObject> giveUpRow;     ///< is there in a level
  Ref<GameObject> equipmentRow;  ///< is there while he carries something
  Ref<Label> endRunLabel;        ///< of the way to the main menu
  Ref<ConfirmDialogPage> confirmDialog;
  Ref<ViewEffects> view;  ///< of the play, behind it and all pages over it

  static bool IsMenuOpen() { return Instance() && Instance()->isOpen_; }
  /// Something else has the player's attention; the menu can't be opened now.
  static bool IsGameplayBlocked();
  /// Goes back from the page that is open, whichever it is.
  static void BackCurrent();
  /// Opens the overview over the level.
  static void SetMenuInputBlocking();

  void Open() override;
  void Close() override;

  /// Whether the run goes on after a visit to the main menu: a level in progress is lost by that.
  static bool CanKeepRun();
  /// Closes itself and shows what he carries. Whoever goes back from there is here again.
  void OpenEquipment();
  void ComeBackFromEquipment();
  void ShowGiveUpDialog();
  void ShowEndRunDialog();
  void ShowQuitDialog();

  // Behind a menu the picture is dark and out of focus.
  static void EffectsOn();
  static void EffectsOff();

 protected:
  void Leave() override;
  void Awake() override;

 private:
  void NameWayToMenu();
  void FadeView(float alpha);
  void GiveUp();
  void KeepRun();
  void AbandonRun();

  bool isOpen_ = false;  ///< also while a page lies over it

  TYPE(MenuScreenSet, SingletonPage)
};

}  // namespace halvorn
