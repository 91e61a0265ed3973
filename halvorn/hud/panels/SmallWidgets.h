#pragma once

#include <functional>
#include <string>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Image;
class Label;
class Sprite;
}  // namespace engine

namespace halvorn {

/// Something that can be told of in a box: texts for players, and a picture.
class IDescribable {
 public:
  virtual ~IDescribable() = default;
  virtual std::string Name() const = 0;
  virtual std::string Description() const = 0;
  virtual Ref<Sprite> Icon() const = 0;
};

/// Shows the picture of whatever it is given.
class DescribableIcon : public Behaviour {
 public:
  Ref<Image> image;

  void SetSource(const IDescribable& source);

  TYPE(DescribableIcon, Behaviour)
};

/// Gives all shadows below it one colour.
class ShadowColourSetter : public Behaviour {
 public:
  Color colour;

 protected:
  void Start() override;

  TYPE(ShadowColourSetter, Behaviour)
};

/// Something short to read. It comes softly, and goes so before its time is over.
class FadingNotice : public Behaviour {
 public:
  Ref<CanvasGroup> group;
  std::function<bool()> isTrue;  ///< if it can become untrue before its time; it leaves then

  /// For so long from now on. What was there goes on from how it looks.
  void Show(float seconds, bool wasThere);
  void Leave();  ///< before its time, as softly
  bool IsLeaving() const;

 protected:
  void Update() override;

 private:
  float elapsed_ = 0, lifetime_ = 0;  ///< seconds
  bool onPage_ = false;               ///< told while one was open

  TYPE(FadingNotice, Behaviour)
};

/// Shows what the player has to spend.
class CurrencyLabel : public Behaviour {
 public:
  Ref<Label> text;

 protected:
  void Start() override;

 private:
  void Refresh();

  TYPE(CurrencyLabel, Behaviour)
};

}  // namespace halvorn
