#pragma once

#include <vector>

#include "engine/graphics/surfaces/ShaderValues.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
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

/// Slides a surface's picture by half of it, holds it there, and slides it back.
class TextureOffsetScroller : public Behaviour {
 public:
  int materialIndex = 0;
  float duration = 1;  ///< seconds for each way
  float delay = 0;     ///< seconds in between
  float interval = 0;  ///< seconds from one round to the next; 0 runs when told

  void Run();   ///< there and back
  void Back();  ///< back alone
  bool IsDone() const { return done_; }

 protected:
  void OnEnable() override;

 private:
  Routine Repeat();
  Routine Round(bool forward);
  Routine Slide(float from, float to);
  void Begin(bool forward);

  RoutineHandle running_;
  bool done_ = true;

  TYPE(TextureOffsetScroller, Behaviour)
};

/// Lightning to another place: an arc over its up axis, along which a picture runs.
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
