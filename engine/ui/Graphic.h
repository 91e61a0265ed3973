#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Shapes.h"
#include "engine/scene/Behaviour.h"

namespace engine {

class Sprite;
class Texture;
struct Sheet;

/// Something that a canvas shows.
class Graphic : public Behaviour {
 public:
  Color color = Color::White;
  bool raycastTarget = true;  ///< the pointer meets it

  /// Changes its tint, a second colour that is multiplied with `color`.
  void CrossFadeColor(Color target, float duration, bool ignoreTimeScale = true,
                      bool useAlpha = true);
  Color Tint() const;

  /// Puts its shapes on the sheet, in the space of its rectangle. The colours don't have the tint
  /// yet.
  virtual void Draw(Sheet& sheet) const = 0;

  /// The size it would like to have; below 0 it has no wish.
  virtual Vector2 PreferredSize() const { return {-1, -1}; }

 private:
  Color from_ = Color::White, to_ = Color::White;
  float start_ = 0, duration_ = 0;
  bool realTime_ = true;

  TYPE(Graphic, Behaviour)
};

/// A sprite; or without one a panel, disc or ring that is sharp at any size. A sprite with a border
/// keeps its corners when it is stretched.
class Image : public Graphic {
 public:
  enum FillMethod { Horizontal, Vertical, Radial };

  Ref<Sprite> sprite;
  // Without a sprite, in canvas units:
  float cornerRadius = 0;  ///< half of its height or more makes a disc or a lozenge
  float lineWidth = 0;     ///< shows only a line along its edge; 0 fills it
  FillMethod fillMethod = Horizontal;
  /// Where the fill starts. Horizontal: 0 left, 1 right; Vertical: 0 bottom, 1 top; Radial: 0
  /// bottom, 1 right, 2 top, 3 left, and on clockwise.
  int fillOrigin = 0;

  /// The part that is shown, 0 to 1.
  float FillAmount() const { return fillAmount_; }
  void SetFillAmount(float amount) { fillAmount_ = Mathf::Clamp01(amount); }

  void Draw(Sheet& sheet) const override;
  Vector2 PreferredSize() const override;

 private:
  void OnFieldsChanged() override { SetFillAmount(fillAmount_); }

  float fillAmount_ = 1;

  TYPE(Image, Graphic)
};

/// Any texture, or a part of one.
class RawImage : public Graphic {
 public:
  Ref<Texture> texture;
  Rect uvRect{0, 0, 1, 1};
  float cornerRadius = 0;  ///< canvas units; half of its height or more makes a disc

  void Draw(Sheet& sheet) const override;

  TYPE(RawImage, Graphic)
};

/// Draws the graphics of its object once more below them, in one colour and moved aside.
class Shadow : public Behaviour {
 public:
  Color effectColor{0, 0, 0, 0.5f};
  Vector2 effectDistance{1, -1};

  virtual int Copies() const { return 1; }
  /// Where a copy goes: the first as far as the distance says, the next ones mirrored.
  Vector2 Offset(int copy) const {
    return {copy & 1 ? -effectDistance.x : effectDistance.x,
            copy & 2 ? -effectDistance.y : effectDistance.y};
  }

  TYPE(Shadow, Behaviour)
};

/// A shadow on all four sides.
class Outline : public Shadow {
 public:
  int Copies() const override { return 4; }

  TYPE(Outline, Shadow)
};

}  // namespace engine
