#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

// Lines and surfaces whose pictures run.

/// Keeps a line's picture as long as it is, however far its ends are apart, and lets it run along.
class LineTextureScroller : public Behaviour {
 public:
  bool scroll = false, fitTiling = false;
  float tilingPerUnit = 1;  ///< pictures a metre
  float scrollSpeed = 0;    ///< pictures a second
  float offsetBase = 0;

 protected:
  void Awake() override;
  void Update() override;

 private:
  Ref<LineRenderer> line_;
  float scrolled_ = 0;

  TYPE(LineTextureScroller, Behaviour)
};

/// An eye with a lid: a surface that shows one half of its picture, and slides over to the other.
/// Once it has opened it blinks now and then.
class TextureOffsetScroller : public Behaviour {
 public:
  int materialIndex = 0;
  float minDelay = 1, maxDelay = 1;  ///< seconds from one blink to the next, drawn once
  float slideTime = 1;               ///< seconds in which it opens, or closes
  float holdTime = 0;                ///< seconds that it stays closed
  bool revealed = false;             ///< it is open

  void Reveal();  ///< it opens

 protected:
  void Start() override;
  void Update() override;
  void OnDisable() override;

 private:
  Routine Open();
  Routine Blink();
  void EndMove();
  Routine Slide(float from, float to);
  void SetOffset(float offset);

  Ref<Material> lid_;            ///< its own, even while a hit shows another one
  float timer_ = 0, delay_ = 0;  ///< seconds
  bool armed_ = true;            ///< it doesn't move just now

  TYPE(TextureOffsetScroller, Behaviour)
};

/// Lightning to another place: an arc over its up axis, along which a picture runs. There is none
/// without that place.
class LightningArc : public Behaviour {
 public:
  Ref<Transform> arcTarget;
  float tilingPerTenUnits = 1;  ///< pictures in ten metres
  float offsetSpeed = 0;        ///< pictures a second
  int pointCount = 12;          ///< 2 or more
  float arcHeight = 1;          ///< metres, in the middle

 protected:
  void Awake() override;
  void LateUpdate() override;

 private:
  Ref<LineRenderer> line_;
  float randomOffset_ = 0;

  TYPE(LightningArc, Behaviour)
};

/// Lets what hangs on it swell with light every few seconds: the first half of a wave, then dark.
class ShaderTimePulse : public Behaviour {
 protected:
  void Awake() override;
  void Update() override;

 private:
  std::vector<Ref<Renderer>> renderers_;

  TYPE(ShaderTimePulse, Behaviour)
};

}  // namespace halvorn
