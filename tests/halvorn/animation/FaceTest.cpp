/*
 * Tries what moves a face: eyes that look about or follow, lids that blink, heads that change
 * their pose, and a mouth that follows a voice. Faces are renderers whose blend shapes have names
 * but move no vertices, so tests read weights and the directions of bones. Random timing is either
 * fixed through equal limits or counted over a minute with some tolerance. The last test covers a
 * machine without a microphone.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Bus.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "halvorn/animation/faces/LipSyncDriver.h"
#include "halvorn/animation/faces/RandomFacialAnimator.h"
#include "halvorn/animation/faces/RandomHeadAnimator.h"

namespace halvorn {
namespace {

/// A face that can blink, open its mouth, and make it wide or round.
Ref<SkinnedMeshRenderer> AddFace(World& world) {
  const auto face = world.Create<SkinnedMeshRenderer>();
  face->sharedMesh = new Mesh;
  for (const char* name : {"Blink", "Open", "Wide", "Round"})
    face->sharedMesh->blendShapes.push_back({name, {}, {}});
  return face;
}

/// Two tones, where a mouth resounds.
Ref<AudioClip> Sing(float first, float second) {
  // One second of sound.
  std::vector<float> values(AudioClip::kRate);
  for (std::size_t i = 0; i < values.size(); ++i) {
    const float time = 2 * Mathf::kPi * static_cast<float>(i) / AudioClip::kRate;
    // The two tones together reach at most 0.75, so they don't clip.
    values[i] = 0.5f * std::sin(time * first) + 0.25f * std::sin(time * second);
  }
  const Ref<AudioClip> clip = new AudioClip;
  clip->SetSamples(std::move(values));
  return clip;
}

/// Also one that has stood aside from the start, and if the face was away for a moment.
TEST(RandomFacialAnimator, FollowsNothingFurtherThanItsEyesTurn) {
  World world;
  const auto animator = world.Create<RandomFacialAnimator>();
  for (int i = 0; i < 2; ++i)
    animator->eyes.push_back(GameObject::Create("Eye", animator->transform)->transform);
  animator->randomLook = false;
  animator->followTarget = true;
  animator->maxEyeDeviation = 10;
  // This is 45 degrees aside, far more than the eyes may turn.
  animator->lookTarget = world.Create("Seen", {5, 0, 5})->transform;
  world.Run(0.1f);
  // Coming back must neither lose the target nor take the turned eyes for their rest, from which
  // they could turn another 10 degrees.
  animator->gameObject->SetActive(false);
  world.Run(1);
  animator->gameObject->SetActive(true);
  world.Run(1);
  EXPECT_NEAR(Vector3::Angle(animator->eyes[0]->Forward(), Vector3::Forward), 10, 0.5f);
}

TEST(RandomFacialAnimator, BlinksAndLooksAbout) {
  World world;
  const auto face = AddFace(world);
  face->transform->SetEulerAngles({0, 90, 0});
  const auto animator = face->gameObject->AddComponent<RandomFacialAnimator>();
  animator->faceRenderer = face;
  animator->blinkShapeName = "Blink";
  animator->openWeight = 0.3f;
  for (int i = 0; i < 2; ++i)
    animator->eyes.push_back(GameObject::Create("Eye", face->transform)->transform);
  int blinks = 0, looks = 0;
  bool wasShut = false;
  float sight = 0;
  for (float time = 0; time < 60; time += 1 / 60.f) {
    world.Step();
    const bool isShut = face->GetBlendShapeWeight(0) > 90;
    // Counts the frame in which the lids close, not each frame in which they are closed.
    blinks += isShut && !wasShut;
    wasShut = isShut;
    // An openWeight of 0.3 keeps the lids at 30 of 100 even between blinks.
    EXPECT_GE(face->GetBlendShapeWeight(0), 30) << "it is tired";
    const float angle = Vector3::Angle(animator->eyes[1]->Forward(), face->transform->Forward());
    // Both turns together: the cosine of 20 degrees squared is 0.883, which belongs to just under
    // 28 degrees.
    EXPECT_LE(angle, 28);  // 20 to each side and up
    // Counts each frame with a new angle, so eyes that glide instead of jumping would give far too
    // many.
    looks += angle != sight;
    sight = angle;
  }
  // About one in three seconds.
  EXPECT_NEAR(blinks, 20, 5);
  EXPECT_NEAR(looks, 20, 5);
}

TEST(RandomFacialAnimator, FollowsAsFarAsItsEyesTurn) {
  World world;
  const auto animator = world.Create<RandomFacialAnimator>();
  animator->randomLook = false;
  for (int i = 0; i < 2; ++i)
    animator->eyes.push_back(GameObject::Create("Eye", animator->transform)->transform);
  const auto target = world.Create("Target", {0, 0, 5});
  animator->lookTarget = target->transform;
  world.Run(0.5f);
  target->transform->SetPosition({5, 0, 5});
  world.Step();
  // A single step after the target leaps 45 degrees aside, the eyes must already be at their
  // limit, which is left at its default here.
  EXPECT_NEAR(Vector3::Angle(animator->eyes[0]->Forward(), Vector3::Forward), 10, 0.5f);
}

TEST(RandomHeadAnimator, ChangesItsPoseBehindAnExpressionThoughTheGameIsHalted) {
  World world;
  const auto face = AddFace(world);
  const auto animator = face->gameObject->AddComponent<RandomHeadAnimator>();
  animator->primaryRenderer = face;
  animator->rampTime = 0.2f;
  // Equal limits leave nothing to chance: the change comes after one second and turns by exactly
  // 15 degrees.
  animator->minInterval = animator->maxInterval = 1;
  animator->minAngles = animator->maxAngles = {0, 15, 0};
  animator->headBones = {world.Create("Head")->transform, world.Create("Hat")->transform};
  // The animator has to go by a clock that doesn't stop with the game.
  Time::timeScale = 0;
  world.Run(1.1f);
  // Early in the change the expression already shows while the bones still wait. Half a second
  // later it is gone and the pose is new, so the leap happens behind it.
  EXPECT_GT(face->GetBlendShapeWeight(0), 10);
  EXPECT_EQ(animator->headBones[1]->EulerAngles().y, 0);
  world.Run(0.5f);
  EXPECT_NEAR(face->GetBlendShapeWeight(0), 0, 10);
  EXPECT_NEAR(animator->headBones[1]->EulerAngles().y, 15, 0.01f);
}

/// Without a ramp, or in long frames: a lid that went twice as far back stood out above the head.
TEST(RandomHeadAnimator, GoesHardlyFurtherThanTheShape) {
  for (const float ramp : {0.f, 0.08f}) {
    World world;
    const auto face = AddFace(world);
    const auto animator = face->gameObject->AddComponent<RandomHeadAnimator>();
    animator->primaryRenderer = face;
    animator->rampTime = ramp;
    for (int frame = 0; frame < 10; ++frame) {
      world.Step(0.07f);
      // Allows -26 to 126, a little beyond the shape at either end. Frames of 0.07 seconds are
      // nearly as long as the longer ramp, so a step that isn't limited would overshoot.
      EXPECT_NEAR(face->GetBlendShapeWeight(0), 50, 76) << ramp << ' ' << frame;
    }
  }
}

TEST(LipSyncDriver, OpensTheMouthAsTheVoiceSounds) {
  World world;
  const auto face = AddFace(world);
  const auto voice = face->gameObject->AddComponent<AudioSource>();
  voice->spatialBlend = 0;
  const auto driver = face->gameObject->AddComponent<LipSyncDriver>();
  driver->voiceSource = voice;
  driver->faceRenderer = face;
  driver->mode = LipSyncMode::JawAndVisemes;
  driver->faceTemplate = 1;
  // The misspelt shape must be reported, and must not keep the others from moving.
  driver->visemeShapes = {{"Wide", "Lowd", "Round"}, "Open"};
  driver->maxVisemeWeight = 100;
  driver->jawSensitivity = 0.8f;
  // The mouth has to move even if the player has turned voices off, so it can't go by what is
  // finally heard.
  Bus::SetVolume(voice->bus, "a player who reads", 0);
  const auto weight = [&](const char* shape) {
    return face->GetBlendShapeWeight(face->FindBlendShape(shape));
  };

  voice->clip = Sing(350, 2700);  // "ee"
  voice->Play();
  // Begins before the world runs, so that it catches the message about the missing shape.
  LogCapture log;
  world.Run(0.6f);
  EXPECT_TRUE(log.Contains("\"Lowd\"")) << "who has misspelt it looks for this";
  EXPECT_GT(weight("Open"), 10);
  // Both vowels open the mouth, but the higher second tone has to make it wide, and the lower one
  // below has to make it round.
  EXPECT_GT(weight("Wide"), 2 * weight("Round"));
  voice->clip = Sing(380, 830);  // "oo"
  voice->Play();
  world.Run(0.6f);
  EXPECT_GT(weight("Round"), 2 * weight("Wide"));
  voice->Stop();
  world.Run(1);
  EXPECT_LT(weight("Open"), 1);
}

TEST(MicrophoneCapture, LetsTheGameGoOnWithoutAMicrophone) {
  // SDL reads this when it opens its audio, so it is set before the world exists. It replaces any
  // value that was there and stays for the rest of the process.
  setenv("SDL_AUDIODRIVER", "none", true);  // nor is that of whoever runs the tests listened to
  World world;
  LogCapture log;
  const auto source = world.Create<AudioSource>();
  source->gameObject->AddComponent<MicrophoneCapture>();
  world.Run(4);
  // Exactly one in four seconds: an attempt repeated in each frame would fill the log.
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  EXPECT_TRUE(log.Contains("There is no microphone"));
  EXPECT_FALSE(source->isPlaying());
}

}  // namespace
}  // namespace halvorn
