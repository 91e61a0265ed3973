/*
 * Blurs the picture by how the camera has moved since the pose kept in before_. The mode
 * CameraMotion works from a single vector for the whole picture. The others first draw a velocity
 * texture, and the reconstruction modes also gather the fastest velocity of each tile and of the
 * tiles around it, before the final pass reads them. Render stores pose and frame number at its
 * end, so the next call can tell whether the kept pose is recent.
 */
#include "halvorn/lighting/film/CameraMotionBlurEffect.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(MotionBlurMode, CameraMotion, VelocityBlur, Reconstruction, ReconstructionCompute,
     ReconstructionAlternate)
DESCRIBE(CameraMotionBlurEffect,
         FIELDS(mode, preview, previewScale, movementScale, rotationScale, maxVelocity, minVelocity,
                velocityScale, softZDistance, velocityDownsample, excludedLayers, jitter,
                showVelocity, showVelocityScale))

struct MotionPass {
  enum {
    // The first five keep the order of MotionBlurMode, because Render casts the mode to a pass
    // number. A new mode needs its pass at the same place.
    kAlongCamera,
    kAlongOwn,
    kRebuild,
    kRebuildFinely,
    kRebuildEvenly,  // as the modes
    kVelocity,
    kFastest,
    kFastestAround,
    kShow
  };
};

void CameraMotionBlurEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                    Material& material) {
  const Pose now = Now();
  if (frame_ < Time::frameCount - 1) before_ = now;  // it was off: nothing blurs across the gap
  Matrix4x4 before = before_.viewProjection;
  // Pretends that the camera has moved, by a third of previewScale along its own axes, so the blur
  // shows while it stands still.
  if (preview)
    before = now.viewProjection * Matrix4x4::Translate(transform->Rotation() * previewScale / 3);

  // This is also the tile size that the velocity texture is divided by, so it must not reach 0.
  // The limits are written back to the field.
  maxVelocity = Mathf::Max(maxVelocity, 2.0f);
  if (mode >= MotionBlurMode::Reconstruction) maxVelocity = Mathf::Min(maxVelocity, MaxRadius);
  const int pass = static_cast<int>(mode), fineness = Fineness(*source);
  // The shutter is open as long however many frames there are.
  constexpr float kUsualRate = 60;
  // Scales a frame's movement to that of a 60th of a second: 0.5 at 30 frames a second, 2 at 120.
  // The lower bound keeps a time step of 0 from dividing by zero and caps the factor at 100.
  const float frames = preview ? 1 : 1 / Mathf::Max(Time::unscaledDeltaTime * kUsualRate, 0.01f);
  material.SetMatrix("before", before);
  material.SetVector("velocities", {maxVelocity, minVelocity, velocityScale * frames, jitter});
  material.SetFloat("fineness", static_cast<float>(fineness));
  material.SetFloat("softDistance", Mathf::Max(softZDistance, 0.00025f));

  if (mode == MotionBlurMode::CameraMotion && !showVelocity) {
    material.SetVector("motion", CameraMotion(now, static_cast<float>(source->width())));
    Graphics::Blit(source, target, &material, pass);
  } else {
    // Rounds up, so a rest at the edge gets a texel too: 1081 by 2 gives 541.
    const auto parts = [](int whole, int size) { return (whole + size - 1) / size; };
    const int step = Mathf::Max(velocityDownsample, 1) * fineness,
              tile = static_cast<int>(maxVelocity);
    const Scratch velocity(parts(source->width(), step), parts(source->height(), step),
                           RenderTextureFormat::RGHalf);
    Graphics::Blit(source, velocity, &material, MotionPass::kVelocity);
    // Has to come between the velocities and the tiles: it draws over the former, and the latter
    // would otherwise spread the speed of excluded things.
    if (excludedLayers) KeepExcludedSharp(velocity);

    const int columns = parts(velocity->width(), tile), rows = parts(velocity->height(), tile);
    const Scratch fastest(columns, rows, velocity->format());
    const Scratch around(columns, rows, velocity->format());
    // Each tile's velocity is read as it is, not mixed with the next one's.
    around->filterMode = FilterMode::Point;
    if (mode >= MotionBlurMode::Reconstruction) {
      Graphics::Blit(velocity, fastest, &material, MotionPass::kFastest);
      Graphics::Blit(fastest, around, &material, MotionPass::kFastestAround);
    }
    material.SetTexture("velocityTexture", velocity);
    material.SetTexture("aroundTexture", around);
    material.SetFloat("shownScale", showVelocityScale);
    Graphics::Blit(source, target, &material,
                   showVelocity ? static_cast<int>(MotionPass::kShow) : pass);
  }
  if (frame_ != Time::frameCount) before_ = now;  // several pictures in a frame have one past
  frame_ = Time::frameCount;
}

CameraMotionBlurEffect::Pose CameraMotionBlurEffect::Now() const {
  const auto camera = GetComponent<Camera>();
  return {camera->projectionMatrix() * camera->worldToCameraMatrix(), transform->Position(),
          transform->Forward(), transform->Up()};
}

Vector4 CameraMotionBlurEffect::CameraMotion(const Pose& now, float width) const {
  const float view = GetComponent<Camera>()->fieldOfView;
  if (preview)
    return {previewScale.y * view / 2, previewScale.x * view / 2, 0, previewScale.z * view / 2};
  // Pixels that the picture shifts for a degree of turning: a width of 1000, a view of 60 and a
  // rotationScale of 1 give 12.5.
  const float perDegree = width * 0.75f / view * rotationScale;
  // 1 for a level camera, 0 for one that looks straight down. It shares out the turning: level, it
  // moves the picture sideways; looking down, it spins the picture about its middle.
  const float upright = Vector3::Dot(now.up, Vector3::Up);
  const float turned = Vector3::Angle(now.forward, before_.forward) * perDegree;
  constexpr float kSmooth = 0.25f;  // of its way: it is drawn most of it towards the present
  const Vector3 way = (before_.position - now.position) * (kSmooth * movementScale * width * 0.5f);
  return {Vector3::Angle(now.up, before_.up) * perDegree + Vector3::Dot(now.up, way),
          turned * upright + Vector3::Dot(transform->Right(), way), turned * (1 - upright),
          Vector3::Dot(now.forward, way)};
}

/// Draws them once more, as things that don't move.
void CameraMotionBlurEffect::KeepExcludedSharp(Ref<RenderTexture> velocity) {
  // Made when first needed and kept for later frames. It is disabled so that it draws just when
  // told to below.
  if (!excludeCamera_) {
    const Ref<GameObject> eye = GameObject::Create("Sharp things");
    eye->transform->SetParent(transform, false);
    excludeCamera_ = eye->AddComponent<Camera>();
    excludeCamera_->SetEnabled(false);
  }
  // The copy comes first, as it would overwrite the settings that follow.
  excludeCamera_->CopyFrom(*GetComponent<Camera>());
  // Clearing would wipe out the velocities that are already in the target.
  excludeCamera_->clearFlags = CameraClearFlags::Nothing;
  excludeCamera_->depthTextureMode = DepthTextureMode::None;
  excludeCamera_->cullingMask = excludedLayers;
  excludeCamera_->rect = {0, 0, 1, 1};
  excludeCamera_->targetTexture = velocity;
  excludeCamera_->RenderWithShader(Shader::Find("effects/still"));
}

void CameraMotionBlurEffect::OnDisable() {
  if (excludeCamera_) Destroy(excludeCamera_->gameObject);
}

}  // namespace halvorn
