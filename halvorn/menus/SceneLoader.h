#pragma once

#include <string>
#include <string_view>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Canvas;
class CanvasGroup;
class Image;
}  // namespace engine

namespace halvorn {

class HudTextLabel;

/// Changes scenes behind a curtain, and lowers it while a level is built. There is one for the
/// whole game; a second one destroys itself.
class SceneLoader : public SingletonBehaviour<SceneLoader> {
 public:
  Ref<Canvas> canvas;
  Ref<CanvasGroup> fadeGroup;  ///< the curtain
  Ref<Image> progressFill;
  Ref<GameObject> loadingPanel;
  Ref<HudTextLabel> loadingLabel;
  Ref<GameObject> consoleOverlay;  ///< which build this is; a command shows it
  float progressShare = 0.5f;      ///< of the bar, for the scene; its level gets the rest
  float fadeInTime = 0.5f;         ///< seconds until it covers everything
  float fadeOutTime = 0.5f;

  ~SceneLoader() override;

  bool isLoading = false;     ///< from the order to load until the new scene is seen
  bool isSceneReady = false;  ///< the new scene lives; only its curtain is still down
  bool HidesAll() const { return phase_ == Phase::Loading; }
  /// It hides all else, or still some of it.
  bool IsCurtainDown() const { return phase_ == Phase::Loading || phase_ == Phase::Uncovering; }

  void LoadScene(std::string_view name, bool showProgress, bool showLoadingPanel = true);
  /// Covers what others load and build.
  void LoadWithoutFirstElement() { BeginLoad({}); }

 protected:
  void Awake() override;
  void Update() override;

 private:
  struct Request {
    std::string sceneName;  ///< empty for those that only wait for a level
    bool showProgress = false;
    bool showLoadingPanel = false;  ///< and fade the sound with the picture
  };
  enum class Phase { Idle, Covering, Loading, Uncovering };

  void BeginLoad(Request request);
  void Show();
  void Cover();
  void Uncover();
  /// True when the fade is over.
  bool Fade(float duration, bool covering);
  Routine LoadRoutine();
  Routine LoadRequestedScene();

  Request request_, next_;
  bool hasNext_ = false;  ///< asked for when it was too late for this load
  Phase phase_ = Phase::Idle;
  float fadeTimer_ = 0;  ///< real seconds

  TYPE(SceneLoader, SingletonBehaviour<SceneLoader>)
};

}  // namespace halvorn
