/*
 * Keeps a square texture of one colour lying flat over the level and makes its cells transparent
 * round the player as he moves. BakeTexture has to come first: without a texture nothing is
 * uncovered and every place counts as revealed. From then on Update uncovers at intervals.
 * revealed_ and the alpha of the pixels describe the same grid and change together, while Corner
 * and CellSize turn world positions into its cells.
 */
#include "halvorn/hud/map/SpriteEffect.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(SpriteEffect, FIELDS(overlay, extent, gridSize, revealRadius, updateInterval, fillColour),
         CALLS(SetVisible, BakeTexture, RevealAroundPlayer), MUST_HAVE(overlay))

constexpr int kMostCells = 1024;

void SpriteEffect::SetVisible(bool visible) {
  visible_ = visible;
  if (overlay) overlay->SetEnabled(visible);
}

void SpriteEffect::BakeTexture() {
  const auto level = LevelManager::Instance();
  // A further call for the same level ends here, so what has been uncovered survives; another
  // levelChoice starts a new cover.
  if (!level || !overlay || (texture_ && bakedFor_ == level->levelChoice)) return;
  bakedFor_ = level->levelChoice;
  DropTexture();
  gridSize = std::clamp(gridSize, 1, kMostCells);
  const std::size_t cells = std::size_t(gridSize) * gridSize;
  revealed_.assign(cells, false);
  texture_ = new Texture2D(gridSize, gridSize);
  texture_->filterMode = FilterMode::Bilinear;
  texture_->wrapMode = TextureWrapMode::Clamp;
  texture_->SetPixels32(std::vector(cells, Color32(fillColour)));
  texture_->Apply();
  const auto size = static_cast<float>(gridSize);
  // The last argument is pixels per metre: 1024 metres over 256 cells make cells of 4 metres, so
  // 0.25, and the sprite spans the whole extent.
  sprite_ = Sprite::Create(texture_, {0, 0, size, size}, {0.5f, 0.5f}, 1 / CellSize());
  overlay->sprite = sprite_;
  const float height = GameSettings::Props().propsValueB;
  // Corner reads this position back, so moving the overlay later would shift which cell belongs to
  // a place.
  overlay->transform->SetPositionAndRotation(level->AverageRoomPosition() + Vector3::Up * height,
                                             Quaternion::Euler({90, 0, 0}));
}

void SpriteEffect::DropTexture() {
  Destroy(std::exchange(sprite_, {}));
  Destroy(std::exchange(texture_, {}));
}

void SpriteEffect::OnDestroy() {
  DropTexture();
  SingletonBehaviour::OnDestroy();
}

Vector3 SpriteEffect::Corner() const {
  return overlay->transform->Position() - Vector3(extent / 2, 0, extent / 2);
}

bool SpriteEffect::IsRevealed(Vector3 position) const {
  if (!visible_ || !texture_) return true;
  const Vector3 at = (position - Corner()) / CellSize();
  const auto cell = [&](float way) {
    return std::clamp(static_cast<int>(way), 0, gridSize - 1);  // outside, the nearest one
  };
  return revealed_[std::size_t(cell(at.z)) * gridSize + cell(at.x)];
}

void SpriteEffect::Update() {
  if (!texture_) return;
  timer_ += Time::deltaTime;
  const auto player = PlayerCharacter::Instance();
  if (timer_ <= updateInterval || !player || player->outOfPlay) return;
  // Carries over one interval at most: after 10 seconds without a player, one more uncovering
  // follows on the next frame, not a burst.
  timer_ = std::min(timer_ - updateInterval, updateInterval);
  RevealAroundPlayer();
}

void SpriteEffect::RevealAroundPlayer() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !texture_) return;
  const Vector3 at = (player->transform->Position() - Corner()) / CellSize();
  const float radius = revealRadius * player->mapRevealFactor / CellSize();
  // The square round the circle, cut to the grid: 45 metres are 11.25 cells of 4 metres, so from
  // 128 it runs from 116 to 139. Far outside the grid the range is empty.
  const auto from = [&](float way) { return std::max(static_cast<int>(way - radius), 0); };
  const auto to = [&](float way) { return std::min(static_cast<int>(way + radius), gridSize - 1); };

  std::vector<Color32> pixels = texture_->Pixels32();
  bool changed = false;
  for (int z = from(at.z); z <= to(at.z); ++z)
    for (int x = from(at.x); x <= to(at.x); ++x) {
      const std::size_t cell = std::size_t(z) * gridSize + x;
      const float distance = std::hypot(x + 0.5f - at.x, z + 0.5f - at.z);
      if (revealed_[cell] || distance >= radius) continue;
      revealed_[cell] = changed = true;
      pixels[cell].a = 0;  // its colour would still show along the edge
    }
  if (!changed) return;
  texture_->SetPixels32(std::move(pixels));
  texture_->Apply();
}

}  // namespace halvorn
