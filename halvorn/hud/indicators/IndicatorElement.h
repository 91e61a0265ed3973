#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Graphic;
class Image;
class Shadow;
}  // namespace engine

namespace halvorn {

/// One mark on the HUD. Its colours tell whether its target sleeps, is awake, fights the player or
/// is about to strike, and change within a moment.
class IndicatorElement : public Behaviour {
 public:
  Ref<Image> icon;
  Ref<Graphic> disc;  ///< behind the icon, seen as well as it is
  Ref<Graphic> aboveArrow, belowArrow;
  Ref<Graphic> beak;                 ///< on the disc's rim, to the right; may be none
  std::vector<Ref<Shadow>> effects;  ///< the rim, in a colour of its own
  Ref<CanvasGroup> group;            ///< fades it with the distance; may be none

  void Hide();
  /// With that part of its opacity, if it was hidden.
  void Show(float alpha);

  /// Its target is gone: it fades, and goes too.
  void Leave();

  void SetNormal();
  void SetEngaged();
  void SetIdle();
  /// Its disc shines, and the icon is dark.
  void SetWarning();

  void SetAlpha(float alpha);
  void SetColour(Color colour);

  void ShowAbove() { ShowArrows(true, false); }
  void ShowBelow() { ShowArrows(false, true); }
  void HideArrows() { ShowArrows(false, false); }
  /// Its beak grows or shrinks a frame further, turned so many degrees to the left.
  void Point(bool out, float degrees);

 protected:
  void Awake() override;
  void Update() override;

 private:
  enum class Look { None, Normal, Engaged, Idle, Warning };
  struct Paints {
    Color icon, rim, plate;
  };
  void Take(Look look);
  Paints PaintsOf(Look look) const;
  void Paint(const Paints& paints);
  void ShowArrows(bool above, bool below);

  Color plate_;  ///< of the disc, as it is made
  Look look_ = Look::None;
  Paints from_, shown_;
  float changed_ = 1;  ///< 0 to 1, from those to its look
  bool hidden_ = false, leaves_ = false;

  TYPE(IndicatorElement, Behaviour)
};

}  // namespace halvorn
