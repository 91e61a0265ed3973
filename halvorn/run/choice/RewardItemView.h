#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Graphic;
class Image;
class Shadow;
}  // namespace engine

namespace halvorn {

struct ContentRoller;

/// A node on the map of the run. How nodes move is set on the board, for all of them.
class RewardItemView : public Behaviour {
 public:
  /// Nodes and ways are drawn a hundred times as large as they lie on the map: smooth edges are as
  /// wide as a unit.
  static constexpr float kUnit = 0.01f;

  Ref<Image> icon;    ///< of the kind of layout
  Ref<Graphic> halo;  ///< marks the node that the player points at
  Ref<Image> badge;   ///< of a great machine that waits there
  std::vector<Ref<Shadow>> outlines;
  Ref<CanvasGroup> group;  ///< fades it where the map ends; may be none

  Ref<ContentRoller> choice;  ///< none on floors that are still ahead
  float belowHighest = 0;     ///< how far the highest of its floor lies above it, on the map

  void ApplyChoice();
  void ShowColour();  ///< of its place, also after a key of the palette was used
  /// Sizes it by how deep its floor lies.
  void Place(int floor, float largeScale, float smallScale);
  void PlayShow() { Play(true); }
  void PlayHide() { Play(false); }
  void ShowNow() { Finish(true); }  ///< without its movement
  void HideNow() { Finish(false); }
  void ResetTimers() { time_ = 0; }  ///< of the movement that is being played

  // For whoever tries the board's curves: the next frame plays it.
  bool previewShow = false, previewHide = false;

 protected:
  void Update() override;
  void OnDestroy() override;

 private:
  void Play(bool show);
  void Finish(bool show);
  void SetHaloSize(float part);
  void FadeAtRim();
  Routine Animate(bool show);

  float time_ = 0;  ///< seconds

  TYPE(RewardItemView, Behaviour)
};

}  // namespace halvorn
