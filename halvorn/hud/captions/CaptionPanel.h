#pragma once

#include <string>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/hud/captions/CaptionSequence.h"

namespace engine {
class CanvasGroup;
class Label;
}  // namespace engine

namespace halvorn {

class BindingGlyph;

/// Shows what a line is about: words, and the keys to press for it on the controller in use. Its
/// keys beat when the player takes long.
class CaptionPanel : public Behaviour {
 public:
  Ref<CanvasGroup> canvasGroup;
  Ref<Label> textPrefab;
  Ref<BindingGlyph> keyPrefab;
  Ref<Transform> target;  ///< where it stands while the game waits
  float beatDelay = 8;    ///< seconds

  void Show(const CaptionLine& line);
  void Hide();
  void Translate();

  // Under something else, or where it doesn't hold.
  void HideTemporarily();
  void Restore();

  void SnapToTarget();
  void RestorePosition();  ///< above what is told

 protected:
  void Start() override;
  void Update() override;

 private:
  void OnKeySeen(const std::string& key);
  void ClearElements();

  struct Word {
    Ref<Label> label;
    CaptionPrompt prompt;
  };

  std::vector<Ref<GameObject>> elements_;
  std::vector<Word> words_;
  std::vector<Ref<BindingGlyph>> keys_;
  std::string waitKey_;  ///< of the line
  float shownTime_ = 0;  ///< seconds
  Vector2 homePosition_;
  bool isWanted_ = false;  ///< seen, unless something covers it

  TYPE(CaptionPanel, Behaviour)
};

}  // namespace halvorn
