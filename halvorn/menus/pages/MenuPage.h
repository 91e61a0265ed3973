#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/hud/IMenuPage.h"

namespace engine {
class CanvasGroup;
}

namespace halvorn {

class SelectableElement;

/// Marks pages that open and close without a sound.
class ISilentPage {
 protected:
  ~ISilentPage() = default;
};

/// A screen of the menus: a canvas group with elements to choose from. Closed ones are inactive; an
/// open one fades in over whatever there was.
class MenuPage : public Behaviour, public IMenuPage {
 public:
  static constexpr float TweenTime = 0.3f;  ///< seconds that a page takes to come or go

  bool hidePrevious = true;  ///< off: the page before stays visible behind it, out of reach
  bool fade = true;
  bool verticalNavigation = true;     ///< up and down go from element to element
  bool horizontalNavigation = false;  ///< right acts as up and left as down, or as the page says
  bool showCursor = false;            ///< for those who use a mouse
  bool keepActive = false;            ///< its object stays active while it is closed
  bool backWithCancel = false;
  bool inputDisabled = false;  ///< it reads nothing by itself

  /// The page that gets the player's input; none while that is no page.
  static Ref<MenuPage> CurrentPage();
  /// Whether the player plays: nothing lies over the HUD.
  static bool IsAtRoot();

  void OpenPage() { Open(); }
  void Open() override;
  void Hide() override;
  void Close() override;
  void Back() final;  ///< does nothing while it isn't open, whoever asks
  /// There at once, without getting the input.
  void ShowNow();

  // Choosing.
  void SelectFirstActive();
  void Select(Ref<SelectableElement> element);
  virtual void SelectPrevious();
  virtual void SelectNext();
  virtual void MoveRight() { SelectPrevious(); }
  virtual void MoveLeft() { SelectNext(); }
  virtual void Submit();  ///< clicks what is selected

  /// Acts on what the player does; a page that wants that calls it in its Update.
  void HandleInput();
  static void HandleSubmit();

  bool selectionLocked = false;  ///< nothing can be chosen
  bool IsSelectionLocked() const override { return selectionLocked; }

  void EnableRaycasts();
  void DisableRaycasts();

  Ref<SelectableElement> FirstElement() const;
  Ref<SelectableElement> LastElement() const;
  /// In the order in which one walks through them: that of their rows.
  std::vector<Ref<SelectableElement>> elements;
  Ref<SelectableElement> selected;
  /// What is selected, or will be once the page is back.
  Ref<SelectableElement> KeptChoice() const { return selected ? selected : opensWith; }
  Ref<CanvasGroup> group;  ///< of its own object

  /// Brings a group to an opacity in the time of a page.
  static RoutineHandle FadeGroup(Ref<Behaviour> owner, Ref<CanvasGroup> group, float alpha);

 protected:
  virtual void Leave();  ///< what Back does
  void Awake() override;
  void Start() override;
  void LateUpdate() override;

  /// Looks for the elements below it; again after there are others.
  void LinkElements();

  /// What is chosen when it opens, if that can be; else the first row. Whoever comes back from
  /// another page finds what he left.
  Ref<SelectableElement> opensWith;

 private:
  /// Nobody can have seen it when he pressed what is read now.
  bool IsUnseen() const;
  void FadeTo(float alpha);
  Routine DeactivateLater();
  void Walk(Ref<SelectableElement> SelectableElement::*link);
  bool IsSilent() const;
  void FollowPointer();
  void LeaveAbsentRow();
  void KeepChoice();

  Ref<SelectableElement> chosen_;  ///< the last one that was selected
  bool isShown_ = false;           ///< from opening to hiding
  int openedIn_ = -9;              ///< the frame
  RoutineHandle deactivation_;
  Vector2 pointer_;  ///< pixels, in the last frame

  TYPE(MenuPage, Behaviour)
};

/// A page over the play: the player stands still while it is open.
class GameplayMenuPage : public MenuPage {
 protected:
  void Update() override { HandleInput(); }

  TYPE(GameplayMenuPage, MenuPage)
};

/// A page that exists once and is found by its class:
///
///   class RunStatsScreen : public SingletonPage<RunStatsScreen, GameplayMenuPage> { ... };
template <class T, class Page = MenuPage>
class SingletonPage : public Page {
 public:
  /// None while there is no such page.
  static Ref<T> Instance() { return *instance_; }

 protected:
  void Awake() override {
    Page::Awake();
    instance_ = static_cast<T*>(this);
  }

 private:
  static inline Static<Ref<T>> instance_;
};

}  // namespace halvorn
