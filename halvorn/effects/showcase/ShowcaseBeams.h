#pragma once

#include <vector>

#include "engine/physics/Physics.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
class Texture;
}  // namespace engine

namespace halvorn {

/// A beam on show, along its z axis up to what it meets. Its line lies in its own space.
class EffectBeam : public Behaviour {
 public:
  LayerMask hitLayers;               ///< none meets nothing
  float maxLength = 50;              ///< metres
  float tilingPerTenUnits = 1;       ///< pictures in ten metres
  float scrollSpeed = 0;             ///< pictures a second
  std::vector<Ref<Texture>> frames;  ///< shown one after the other
  float frameInterval = 0.05f;       ///< seconds
  bool repeatFrames = false;         ///< begins again after the last one
  Ref<Transform> startMarker, endMarker;

  bool castOnEnableOnly = false;  ///< hits once instead of all the time
  int showcaseEffect = -1;        ///< whose impact it makes
  float impactOffset = 0;         ///< metres in front of what was hit
  float pushStrength = 0;         ///< metres a second: once, or 60 times a second

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

  LineRenderer& Line() const;
  float Length() const { return length_; }
  void NextFrame();
  /// Draws it as long as it is now.
  virtual void Lay();
  /// The picture that comes next.
  virtual int ChooseFrame() const { return frameIndex_; }

 private:
  void CastBeam();

  Ref<LineRenderer> line_;
  int frameTimer_ = -1;
  int frameIndex_ = 0;
  float length_ = 0, scrollPhase_ = 0;
  float untilImpact_ = 0;  ///< seconds

  TYPE(EffectBeam, Behaviour)
};

/// A beam that trembles: a jagged line, anew every few moments, or pictures that change.
class AnimatedBeamEffect : public EffectBeam {
 public:
  bool jaggedLine = true;  ///< off: straight
  int pointsPerTenUnits = 4;
  float jitter = 0.2f;           ///< metres to each side
  float jaggedInterval = 0.05f;  ///< seconds
  bool animateFrames = false;    ///< steps through its pictures for as long as it is there
  float frameStep = 0.05f;       ///< seconds, then
  bool randomFrames = false;     ///< shows any of them in turn

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  void Lay() override;
  int ChooseFrame() const override;
  void RebuildLine();

  int jaggedTimer_ = -1;
  float sinceFrame_ = 0;
  bool isLaid_ = false;  ///< since it was switched on

  TYPE(AnimatedBeamEffect, EffectBeam)
};

}  // namespace halvorn
