#include "halvorn/hud/map/MapViewCamera.h"

#include "engine/graphics/Camera.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/map/SpriteEffect.h"
#include "halvorn/menus/base/ActiveStateToggle.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/run/LevelPrefabSettings.h"

namespace halvorn {

DESCRIBE(MapViewCamera, FIELDS(openHeight, cutHeight, zoom, levelCamera, signCamera))

constexpr float kDepth = 60;   // metres below the player that are drawn
constexpr float kSigns = 200;  // metres above him from which on all is a sign

void MapViewCamera::Start() {
  LevelManager::LevelReady.AddListener(Bind<&MapViewCamera::CoverLevel>(this));
}

void MapViewCamera::CoverLevel() {
  if (!SpriteEffect::Instance()) Instantiate(LevelPrefabSettings::Instance()->spriteEffectPrefab);
  const auto cover = SpriteEffect::Instance();
  if (!cover) return;
  cover->BakeTexture();
  cover->SetVisible(true);
}

void MapViewCamera::LateUpdate() {
  const auto hud = HudManager::Instance();
  const auto player = PlayerCharacter::Instance();
  const bool isOpen = hud && hud->pauseOverlayOpen && player;
  if (std::exchange(wasOpen_, isOpen) != isOpen) SharedEnableSwitch::SetAllEnabled(!isOpen);
  for (Camera* camera : {levelCamera.Get(), signCamera.Get()}) {
    if (!camera) continue;
    camera->SetEnabled(isOpen);
    if (!isOpen) continue;
    camera->transform->SetPositionAndRotation(
        player->transform->Position() + Vector3::Up * openHeight, Quaternion::Euler({90, 0, 0}));
    camera->orthographicSize = zoom;
  }
  if (!isOpen) return;
  if (levelCamera) {
    levelCamera->nearClipPlane = openHeight - cutHeight;
    levelCamera->farClipPlane = openHeight + kDepth;
  }
  if (signCamera) signCamera->farClipPlane = openHeight - kSigns;
}

}  // namespace halvorn
