#pragma once

#include <vector>

#include "engine/base/Delegate.h"
#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class Controller;
class Label;
}  // namespace engine

namespace halvorn {

/// Rows of settings; each shows what is stored whenever the page opens.
class OptionsPage : public GameplayMenuPage {
 public:
  std::vector<Ref<GameObject>> controllerRows;  ///< are there while a controller is

  void Open() override;

 private:
  void ShowControllerRows();
  void OnControllersChanged(Controller&) { ShowControllerRows(); }

  TYPE(OptionsPage, GameplayMenuPage)
};

/// The way to all settings; keeps them when the player leaves it.
class SettingsRootPage : public GameplayMenuPage {
 public:
  Ref<GameObject> controllerRow;  ///< is there while a controller is
  Ref<GameObject> feedbackRow;    ///< is there in builds that ask what players think

  void Open() override;
  static void OpenFeedback();

 protected:
  void Leave() override;

 private:
  void ShowControllerRow();
  void OnControllersChanged(Controller&) { ShowControllerRow(); }

  TYPE(SettingsRootPage, GameplayMenuPage)
};

/// Asks before something is done.
class ConfirmDialogPage : public GameplayMenuPage {
 public:
  Ref<Label> messageText;

  /// The player can only agree, or go back.
  void ShowNotice(std::string_view text, Delegate<void()> onConfirm) {
    ShowQuestion(text, onConfirm, {});
  }
  /// Going back is a no, too.
  void ShowQuestion(std::string_view text, Delegate<void()> onYes, Delegate<void()> onNo);

  void Confirm();

 protected:
  void Leave() override;

 private:
  void Answer(const Delegate<void()>& answer);

  Delegate<void()> onConfirm_, onCancel_;

  TYPE(ConfirmDialogPage, GameplayMenuPage)
};

/// Something that the player should know.
class MessagePage : public GameplayMenuPage {
 public:
  Ref<Label> messageText;

  void Show(std::string_view text);

  TYPE(MessagePage, GameplayMenuPage)
};

/// How hard the run is, and what that changes. In the main menu the run begins with the choice.
class DifficultySelectPage : public GameplayMenuPage {
 public:
  std::vector<Ref<Label>> choices;  ///< the texts, one for each difficulty

  void Open() override;
  void Choose(int index);

  TYPE(DifficultySelectPage, GameplayMenuPage)
};

/// Shows one of its panels at a time; always the first one when it opens.
class TabbedPage : public GameplayMenuPage {
 public:
  Ref<GameObject> currentPanel;
  std::vector<Ref<Transform>> tabAnchors;  ///< where the marker stands, one for each panel
  std::vector<Ref<GameObject>> panels;
  Ref<Transform> marker;

  void Open() override;
  void ShowTab(int index);

 private:
  Routine ShowFirstTab();

  TYPE(TabbedPage, GameplayMenuPage)
};

/// Is walked through as the ordered links of its elements say, not from row to row.
class OrderedMenuPage : public GameplayMenuPage {
 public:
  Ref<SelectableElement> firstElement;  ///< chosen when it opens

  void SelectPrevious() override;
  void SelectNext() override;

 protected:
  void Awake() override;

 private:
  void Walk(Ref<SelectableElement> SelectableElement::*link);

  TYPE(OrderedMenuPage, GameplayMenuPage)
};

}  // namespace halvorn
