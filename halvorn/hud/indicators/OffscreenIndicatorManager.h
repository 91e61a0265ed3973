#pragma once

#include <memory>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/hud/indicators/OffscreenIndicatorEntry.h"

namespace engine {
class CanvasGroup;
class Graphic;
}  // namespace engine

namespace halvorn {

enum class IndicatorMode;

/// Marks what the player should find: at the edge of the picture or on a compass, as he has set it.
///
/// That is everything in his room, whoever fights him wherever that one is, and the last machines
/// of the level. The most urgent ones come first, and only few at once.
class OffscreenIndicatorManager : public SingletonBehaviour<OffscreenIndicatorManager> {
 public:
  Ref<CanvasGroup> canvasGroup;
  Ref<Graphic> edgeArea, compassBar;  ///< hold the marks, each in its mode
  Ref<IndicatorElement> elementPrefab;
  float iconBaseSize = 25;      ///< canvas units of an icon of scale 1
  int mostShown = 6;            ///< marks at once
  int lastMachines = 3;         ///< when so few are left, they are marked wherever they are
  float crosshairRadius = 110;  ///< canvas units round the middle without marks

  /// The ellipse grows for a moment. Seconds.
  void Pulse(float growTime, float holdTime, float shrinkTime);

  /// In the main camera's picture, at least so far from its rim, in parts of it.
  static bool IsOnScreen(Vector3 point, float margin);

 protected:
  void LateUpdate() override;

 private:
  struct Candidate {
    IndicatorTarget* target;
    float urgency;  ///< the least comes first
  };

  void FollowPlayer();
  void ApplyMode(IndicatorMode mode);
  IndicatorEllipse Ellipse() const;
  IndicatorView View(IndicatorMode mode) const;

  void GatherTargets();
  void AddBody(const StunnableBody& body);
  void AddTarget(IndicatorTarget& target);
  void ShowMarks(const IndicatorView& view, IndicatorMode mode);
  bool HasRoomFor(Vector2& place, const IndicatorView& view, IndicatorMode mode) const;
  OffscreenIndicatorEntry& EntryOf(IndicatorTarget& target);
  void CreateElement(OffscreenIndicatorEntry& entry, IndicatorMode mode) const;
  void DropStaleEntries();
  Routine PulseRoutine(float growTime, float holdTime, float shrinkTime);

  std::vector<std::unique_ptr<OffscreenIndicatorEntry>> entries_;
  std::vector<Candidate> candidates_;  ///< of this frame
  std::vector<Vector2> taken_;         ///< places with a mark in this frame
  IndicatorMode appliedMode_{-1};
  bool hidden_ = true;
  float scale_ = 1;  ///< of the ellipse
  RoutineHandle fade_, pulse_;

  TYPE(OffscreenIndicatorManager, SingletonBehaviour<OffscreenIndicatorManager>)
};

}  // namespace halvorn
