/*
 * Awake finds the camera on this object and the volume on or below it; the two Apply methods then
 * swap that volume's profile, so they need Awake to have run.
 */
#include "halvorn/util/MainCameraHolder.h"

#include "engine/graphics/Camera.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(MainCameraHolder, FIELDS(firstProfile, secondProfile), CALLS(ApplyFirst, ApplySecond))

void MainCameraHolder::Awake() {
  SingletonBehaviour::Awake();
  MainCamera = GetComponent<Camera>();
  volume_ = GetComponentInChildren<PostProcessVolume>();
}

void MainCameraHolder::ApplyFirst() { volume_->sharedProfile = firstProfile; }
void MainCameraHolder::ApplySecond() { volume_->sharedProfile = secondProfile; }

}  // namespace halvorn
