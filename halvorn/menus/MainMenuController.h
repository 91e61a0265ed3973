#pragma once

#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class Canvas;
class Label;
}  // namespace engine

namespace halvorn {

class ConfirmDialogPage;
class MessagePage;
class RectLayoutHelper;
class SceneLoader;

/// The menu that the game starts with.
class MainMenuController : public SingletonPage<MainMenuController> {
 public:
  Ref<Label> startButtonLabel;
  Ref<GameObject> newRunRow;           ///< is there while there is an old run
  Ref<RectLayoutHelper> layoutFitter;  ///< makes room for the rows that are there; may be none
  Ref<MenuPage> difficultyPage;
  Ref<MenuPage> shortcutPage;  ///< opens and closes with a button of its own; may be none
  Ref<MessagePage> messagePage;
  Ref<ConfirmDialogPage> confirmDialog;
  Ref<GameObject> consoleButtonA, consoleButtonB;  ///< shown only by switches of the console
  Ref<GameObject> firstWebRow, secondWebRow;       ///< are there when they lead somewhere
  float startDelay = 0.7f;                         ///< seconds from the choice to the load

  static constexpr const char* GameScene = "run";
  /// Real time at which the menu came up; for a second from then on only its music is heard.
  static inline Static<float> soundHoldStart{-1.f};
  /// The game is being left for the menu; nobody acts any more.
  static inline Static<bool> isReturning;

  /// Ends what is played; it goes on from what is stored.
  static void ReturnToMainMenu();
  // All of the menu, off the picture and back; it goes on meanwhile.
  static void HideRootCanvas() { SetRootCanvasShown(false); }
  static void ShowRootCanvas() { SetRootCanvasShown(true); }
  /// Whether he has never played, so that he is asked first how hard it shall be.
  static bool IsFreshStart();

  void Play();
  void StartGame();
  void RefreshButtons();

  // In the browser; see PlatformSettings.
  static void OpenFirstWebPage();
  static void OpenSecondWebPage();

  void ShowNewRunDialog();
  void ShowResetProfileDialog();
  void ShowQuitDialog();

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  static void SetRootCanvasShown(bool shown);
  static Routine LoadGame(Ref<SceneLoader> loader, float delay);
  Routine WatchShortcut();
  void ShowSaveNotices();
  void StartNewRun();
  void ResetProfile();
  void OpenFeedbackForm();
  static void QuitNow();

  Ref<Canvas> rootCanvas_;
  float welcomeTime_ = -1;  ///< real time; below 0 none is due
  bool isLeaving_ = false;  ///< he is on his way into the game

  TYPE(MainMenuController, SingletonPage)
};

}  // namespace halvorn
