#pragma once

#include <memory>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/hud/indicators/OffscreenIndicatorEntry.h"
#include "halvorn/hud/indicators/WaysOn.h"

namespace engine {
class CanvasGroup;
class Graphic;
class Image;
class RectTransform;
}  // namespace engine

namespace halvorn {

enum class IndicatorMode;

/// Marks what the player should find: at the edge of the picture or on a compass, as he has set it.
///
/// That is everything in his room, whoever fights him wherever that one is, the last machines of
/// the level, and the nearest one when nobody is left in his room. What is near is larger and
/// stronger, and lies above the rest.
class OffscreenIndicatorManager : public SingletonBehaviour<OffscreenIndicatorManager> {
 public:
  Ref<CanvasGroup> canvasGroup;
  Ref<Graphic> edgeArea, compassBar;  ///< hold the marks, each in its mode
  Ref<IndicatorElement> elementPrefab;
  Ref<Image> frame;             ///< of the inset layout; may be none
  float iconBaseSize = 25;      ///< canvas units of an icon of scale 1
  int lastMachines = 3;         ///< when so few are left, they are marked wherever they are
  float crosshairRadius = 110;  ///< canvas units round the middle without marks
  std::vector<Ref<RectTransform>> keptFree;  ///< no mark lies on these plates, or on any in a list

  void Follow();  ///< once in each frame, after all that moves

  void UseFullLayout();   ///< at the base
  void UseInsetLayout();  ///< in a level: clear of what is read there

  /// The ellipse grows for a moment. Seconds.
  void Pulse(float growTime, float holdTime, float shrinkTime);

  /// The door that leads to the machine he looks for; none where he can see it, or in a fight.
  Ref<Transform> WayOn() const;

  /// In the main camera's picture, at least so far from its rim, in parts of it.
  static bool IsOnScreen(Vector3 point, float margin);

 private:
  void FollowPlayer();
  void ApplyMode(IndicatorMode mode);
  IndicatorEllipse Ellipse() const;
  IndicatorView View(IndicatorMode mode) const;
  void DrawFrame(const IndicatorEllipse& ellipse) const;
  void FindTakenPlaces();
  void FitCompass();
  void FadeCompass() const;

  void GatherTargets();
  Ref<Transform> WayTo(const OffscreenIndicatorEntry& entry) const;
  bool Lead(OffscreenIndicatorEntry& entry) const;
  void LineUp(OffscreenIndicatorEntry& entry) const;
  void ShowTheWayOn();
  bool IsSought(const IndicatorTarget& target) const;
  bool LeadsToSleeper(const IndicatorTarget& target) const;
  void GatherLeaving();
  void AddBody(const StunnableBody& body);
  void AddTarget(IndicatorTarget& target);
  void ShowMarks(const IndicatorView& view, IndicatorMode mode);
  void SortMarks();
  OffscreenIndicatorEntry& EntryOf(IndicatorTarget& target);
  void CreateElement(OffscreenIndicatorEntry& entry, IndicatorMode mode) const;
  void DropStaleEntries();
  Routine PulseRoutine(float growTime, float holdTime, float shrinkTime);

  std::vector<std::unique_ptr<OffscreenIndicatorEntry>> entries_;
  std::vector<IndicatorTarget*> targets_;  ///< of this frame
  std::size_t staying_ = 0;                ///< of them; the rest fades
  Ref<StunnableBody> next_;                ///< to be looked for; none in a fight
  WaysOn ways_;                            ///< to it and the others
  bool staysInside_ = false;               ///< he can walk to the next machine
  bool areFew_ = false;                    ///< machines, so that all are marked
  std::vector<Rect> taken_;                ///< parts of the picture that are kept free
  double nextSurvey_ = 0;                  ///< real time, of those
  float widestCompass_ = 0;                ///< canvas units; 0 until it was read
  float compassHeight_ = 0;                ///< with marks of the usual size
  float compassOpacity_ = 0;               ///< of its line while there are marks
  IndicatorMode appliedMode_{-1};
  bool isInset_ = true;
  bool hidden_ = true;
  float scale_ = 1;  ///< of the ellipse
  RoutineHandle fade_, pulse_;

  TYPE(OffscreenIndicatorManager, SingletonBehaviour<OffscreenIndicatorManager>)
};

}  // namespace halvorn
