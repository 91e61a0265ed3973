#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Sprite;
class SpriteRenderer;
class Texture2D;
}  // namespace engine

namespace halvorn {

struct ContentRoller;

/// Covers the map of the level and opens where the player has been. It lies flat above the level,
/// higher than he can see.
class SpriteEffect : public SingletonBehaviour<SpriteEffect> {
 public:
  Ref<SpriteRenderer> overlay;
  float extent = 1024;       ///< metres on each side
  int gridSize = 256;        ///< cells on each side
  float revealRadius = 45;   ///< metres
  float updateInterval = 1;  ///< seconds
  Color fillColour;

  /// It goes on uncovering while it is off: what he has seen stays open when a veil comes back.
  void SetVisible(bool visible);
  /// Covers the level that is being played, once.
  void BakeTexture();
  /// Whether the map shows what is there.
  bool IsRevealed(Vector3 position) const;
  void RevealAroundPlayer();

 protected:
  void Update() override;
  void OnDestroy() override;

 private:
  float CellSize() const { return extent / static_cast<float>(gridSize); }
  Vector3 Corner() const;
  void DropTexture();

  bool visible_ = false;
  Ref<ContentRoller> bakedFor_;
  std::vector<bool> revealed_;  ///< row by row, northwards
  Ref<Texture2D> texture_;
  Ref<Sprite> sprite_;
  float timer_ = 0;

  TYPE(SpriteEffect, SingletonBehaviour<SpriteEffect>)
};

}  // namespace halvorn
