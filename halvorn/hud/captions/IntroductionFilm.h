#pragma once

#include "engine/base/Delegate.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

/// A short film on a stage of its own, which is drawn over the game. Any key tells how to skip it.
class IntroductionFilm : public Behaviour {
 public:
  float length = 6;           ///< seconds
  float fadeTime = 0.6f;      ///< seconds that it takes to give way to the game
  Ref<CanvasGroup> veil;      ///< between the two
  Ref<GameObject> stage;      ///< what is filmed, and by whom
  Ref<CanvasGroup> skipHint;  ///< comes up with the first key
  Ref<Label> skipText;        ///< in it
  Ref<Image> skipRing;        ///< fills while the key is held
  float skipTime = 0.5f;      ///< seconds that it has to be held

  Delegate<void(bool)> onEnded;  ///< with whether it was skipped

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  Routine GiveWay(bool skipped);

  float elapsed_ = 0, held_ = 0;  ///< seconds
  bool isOver_ = false;

  TYPE(IntroductionFilm, Behaviour)
};

}  // namespace halvorn
