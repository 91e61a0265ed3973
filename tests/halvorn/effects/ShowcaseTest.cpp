/*
 * Checks the showcase of effects by running a World for some frames and then reading the state of
 * its objects. Some tests build a component by hand or spawn a single prefab; others load the
 * "effects" scene and reach its pages through the ShowcaseCameraOrbit found in it. Input goes in
 * through InputEvents and is acted on as the world advances, so a test presses, steps and then
 * looks. OpenForClicks leads to the page that two of the tests share.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/World.h"
#include "engine/animation/Animator.h"
#include "engine/base/Application.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/effects/pools/EffectCommon.h"
#include "halvorn/effects/showcase/EffectLodBuilder.h"
#include "halvorn/effects/showcase/EffectShowcaseManager.h"
#include "halvorn/effects/showcase/ShowcaseBeams.h"
#include "halvorn/effects/showcase/ShowcaseCamera.h"
#include "halvorn/effects/showcase/ShowcaseFigures.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/effects/showcase/ShowcaseItems.h"
#include "halvorn/effects/showcase/ShowcaseRounds.h"
#include "halvorn/effects/showcase/ShowcaseShots.h"
#include "halvorn/menus/SceneRow.h"

namespace halvorn {
namespace {

TEST(EffectLodBuilder, PutsModelsTogetherBeforePlayOnly) {
  World world;
  const auto builder = world.Create<EffectLodBuilder>();
  builder->library = Resources::Load<ModelPresetLibrary>("effects/models");
  // While the game plays, Build must add nothing, so the builder still has no children after this
  // call.
  builder->Build(builder->library->presets[0]);
  EXPECT_EQ(builder->transform->ChildCount(), 0);

  Application::isPlaying = false;
  // Building twice must leave a single child: the second figure takes the place of the first and
  // doesn't pile up beside it.
  for (int i = 0; i < 2; ++i) builder->Build(builder->library->presets[0]);
  // The flag is static and belongs to no world, so it is put back before the ASSERT, which would
  // leave the test early if it failed.
  Application::isPlaying = true;
  ASSERT_EQ(builder->transform->ChildCount(), 1);
  EXPECT_TRUE(builder->transform->Find("Figure/Body/Neck/Head"));
  EXPECT_TRUE(builder->transform->Find("Figure/Body/Hand/Staff/Tip/Ember"));
  EXPECT_EQ(builder->GetComponentInChildren<SizeLevels>()->levels.size(), 2u);
  EXPECT_EQ(builder->GetComponent<ShowcaseCharacter>()->headObject->Name(), "Head");

  // A copy, so that switching setupAim off doesn't alter the preset in the loaded library.
  ModelPreset stiff = builder->library->presets[0];
  stiff.setupAim = false;
  Application::isPlaying = false;
  builder->Build(stiff);
  Application::isPlaying = true;
  // Building without aim doesn't take the character away: GetComponent must still find it, marked
  // as superseded.
  EXPECT_TRUE(builder->GetComponent<ShowcaseCharacter>()->superseded);
}

TEST(ShowcaseCharacter, NodsNoDeeperForWhatLiesBehindIt) {
  World world;
  const auto character = world.Create<ShowcaseCharacter>();
  character->bodyObject = character->gameObject;
  character->headObject = GameObject::Create("Head", character->transform);
  character->simpleAim = true;
  // Both limits get the same range, wide enough that the 45 degrees expected below aren't cut off.
  character->yawLimits = character->pitchLimits = {-60, 60};
  for (const float away : {6.f, -6.f}) {
    world.Step();
    // The point lies 6 below and 6 before or behind, so the nod is atan(6 / 6) = 45 degrees both
    // times. Pitch has to be measured against the horizontal distance; with a signed z the point
    // behind would ask for 135 degrees and end at the limit of 60.
    character->SetAimPoint({0.1f, -6, away});
    world.Run(5);
    EXPECT_NEAR(character->headObject->transform->LocalEulerAngles().x, 45, 0.1f) << away;
  }
}

TEST(ShowcaseCharacter, StandsUpAlsoWhileAnotherPageIsOpen) {
  World world;
  SceneManager::LoadSceneNow("effects");
  const auto orbit = Object::FindObjectOfType<ShowcaseCameraOrbit>();
  orbit->SelectEnvironment(2);
  world.Step();
  const auto hands = Object::FindObjectOfType<ShowcaseCharacterInput>();
  const auto figure = hands->characters[0]->animators[0];
  InputEvents::Press(KeyCode::Mouse1);
  // Press and release both arrive before the next step, so the figure must not stay in "Held" with
  // no later release to free it.
  InputEvents::Release(KeyCode::Mouse1);
  world.Run(0.1f);
  EXPECT_FALSE(figure->GetBool("Held")) << "after a click within one frame";
  InputEvents::Press(KeyCode::Mouse1);
  world.Step();
  EXPECT_TRUE(figure->GetBool("Held"));
  // No step follows before the check, so the change of page itself has to clear "Held".
  orbit->SelectEnvironment(0);
  EXPECT_FALSE(figure->GetBool("Held")) << "nobody will see there that he lets go";
}

TEST(EffectBeam, PushesAsHardAtAnyFrameRate) {
  // Gives the forward speed of a body five metres ahead after half a second in the beam. Each call
  // has its own world, so nothing carries over from one frame rate to the other.
  const auto push = [](float frame) {
    World world;
    const auto body = world.Create<Rigidbody>({0, 0, 5});
    body->useGravity = false;
    body->gameObject->AddComponent<BoxCollider>();
    const auto line = world.Create<LineRenderer>();
    line->SetMaterial(new Material("lit"));
    const auto beam = line->gameObject->AddComponent<EffectBeam>();
    // All bits set, so the beam hits bodies on any layer.
    beam->hitLayers = ~0;
    beam->pushStrength = 0.1f;
    // The loop may run over half a second by up to one frame, 1/30 s at worst. The tolerance of
    // 0.3 below leaves room for that, but not for a push given once per frame, which would be
    // almost five times as strong at 144 frames.
    for (float time = 0; time < 0.5f; time += frame) world.Step(frame);
    return body->Velocity().z;
  };
  EXPECT_GT(push(1 / 30.f), 2);
  EXPECT_NEAR(push(1 / 30.f), push(1 / 144.f), 0.3f);
}

TEST(AnimatedBeamEffect, ReachesItsMarkFromTheFirstMomentOfEachUse) {
  World world;
  world.Create<EffectCommon>();
  world.Create("Wall", {0, 0, 10.5f})->AddComponent<BoxCollider>();
  const auto beam = world.Spawn("effects/lightning");
  const auto line = beam->GetComponent<LineRenderer>();
  // The same object is used twice, as one taken from a pool would be. No step runs between
  // SetActive and the check, so the line must be laid out while the object is being enabled;
  // otherwise it would show its former length.
  for (const float z : {0.f, 6.f}) {
    beam->SetActive(false);
    beam->transform->SetPosition({0, 0, z});
    beam->SetActive(true);
    // The wall's near face is at z 10. Seen from the beam, its last point must lie at 10 in the
    // first use and at 4 in the second.
    EXPECT_NEAR(line->GetPosition(line->positionCount() - 1).z, 10 - z, 0.01f);
  }
}

TEST(EffectShowcase, BeginsSmallThingsAnewAndLeavesNoneOfThemBehind) {
  World world;
  SceneManager::LoadSceneNow("effects");
  world.Step();
  const auto orbit = Object::FindObjectOfType<ShowcaseCameraOrbit>();
  // Held by reference because the counts further down need the roots as they are then, whereas
  // before is a number fixed now.
  const auto& roots = Scene::Active().Roots();
  const auto before = roots.size();
  orbit->SelectEnvironment(4);
  world.Run(35);  // in their third round
  // The lambda is the projection that turns a root into its name. Five beads after several rounds
  // mean that those of earlier rounds were removed.
  EXPECT_EQ(std::ranges::count(roots, "Bead(Clone)",
                               [](const Transform* root) { return root->gameObject->Name(); }),
            5);
  orbit->SelectEnvironment(1);
  // A few frames go by before counting, so that what the former page left can disappear.
  world.Run(0.1f);
  EXPECT_EQ(roots.size(), before + 1);  // what can be broken there
  orbit->SelectEnvironment(0);
  world.Run(0.1f);
  EXPECT_EQ(roots.size(), before);
}

TEST(EffectShowcase, MayBeSeenFromBelow) {
  World world;
  const auto orbit = world.Create<ShowcaseCameraOrbit>();
  orbit->pivot = world.Create()->transform;
  orbit->cameraTransform = world.Create()->transform;
  // The pivot starts exactly at one end of its allowed pitch. Nothing asks it to turn, so half a
  // second later it must still be there and not have been clamped to somewhere else.
  const Quaternion up = Quaternion::Euler({orbit->pitchLimits.x, 0, 0});
  orbit->pivot->SetRotation(up);
  world.Run(0.5f);
  EXPECT_LT(Quaternion::Angle(orbit->pivot->Rotation(), up), 1);
}

TEST(EffectShowcase, AsksNoMoreOfAWeakComputer) {
  World world;
  // Set before the scene loads, since it is the loading and the first step that must not raise the
  // level again.
  QualitySettings::SetQualityLevel(0);
  SceneManager::LoadSceneNow("effects");
  world.Step();
  EXPECT_EQ(QualitySettings::GetQualityLevel(), 0);
}

TEST(Newcomers, AreKnownAlsoWhereSomethingStoodThatIsGone) {
  World world;
  std::vector<Ref<GameObject>> before, since;
  for (int i = 0; i < 20; ++i) before.push_back(world.Create());
  Newcomers newcomers;
  newcomers.Begin();
  // The old things go after Begin and the new ones come later, so new ones may take the places
  // that became free. Whatever Newcomers remembers of the old must not make it overlook these.
  for (const auto& thing : before) Object::Destroy(thing);
  world.Step();
  for (int i = 0; i < 20; ++i) since.push_back(world.Create());
  newcomers.Clear();
  world.Step();
  // A Ref turns false once its object is gone, so a count of zero means that Clear removed all
  // twenty.
  EXPECT_EQ(std::ranges::count_if(since, [](const auto& thing) { return bool(thing); }), 0);
}

TEST(EffectShowcase, IsLedByAControllerToo) {
  World world;
  const auto show = world.Create<EffectShowcaseManager>();
  show->effects.resize(3);
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const auto press = [&](const char* button) {
    // Down and up again, with a step after each value. Without the release, a second press of the
    // same button would be no change at all.
    for (const float value : {1.f, 0.f}) {
      InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, button)->id, value);
      world.Step();
    }
  };
  press("D-Pad Right");
  press("D-Pad Right");
  // Three effects: two steps right lead from 0 to 2, and one step left back to 1.
  EXPECT_EQ(show->CurrentEffect(), 2);
  press("D-Pad Left");
  EXPECT_EQ(show->CurrentEffect(), 1);

  world.Create<SceneExit>();
  press("Back");  // the page has "Previous", "Next"
  press("Back");
  press("Right Shoulder");
  // One past the effect that was chosen before, so two presses of "Back" must leave both the
  // choice and the shoulder button as they were.
  EXPECT_EQ(show->CurrentEffect(), 2);
}

/// The group whose effects begin where one clicks.
static Ref<ShowcaseCameraOrbit> OpenForClicks(World& world) {
  SceneManager::LoadSceneNow("effects");
  world.Step();
  const auto orbit = Object::FindObjectOfType<ShowcaseCameraOrbit>();
  orbit->SelectEnvironment(3);
  // Effects begun on this page become children of groupB, where the tests below count them and
  // look for them.
  orbit->SelectGroup(1);
  return orbit;
}

TEST(EffectShowcase, NeedsNoMouse) {
  World world;
  const auto orbit = OpenForClicks(world);
  const int before = orbit->groupB->transform->ChildCount();
  InputEvents::Press(KeyCode::F);
  world.Run(0.1f);
  EXPECT_EQ(orbit->groupB->transform->ChildCount(), before + 1);
  // No mouse has moved, so the aimed point has to be the middle of the view: its ray may differ
  // from the camera's forward direction by less than a degree.
  const Vector3 aimed(AimedPoint().x, AimedPoint().y, 0);
  const Vector3 ahead = Camera::main()->ScreenPointToRay(aimed).direction;
  EXPECT_LT(Vector3::Angle(ahead, Camera::main()->transform->Forward()), 1);

  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const auto push = [&](const char* element) {
    // The value stays at 1 and isn't released, so the trigger and the stick remain held for the
    // rest of the test.
    InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, element)->id, 1);
  };
  push("Right Trigger");
  world.Run(0.1f);
  // One more, though the trigger is still down: holding it for these few frames counts as a single
  // shot.
  EXPECT_EQ(orbit->groupB->transform->ChildCount(), before + 2);

  // The camera's local z is negative while it stands before the pivot, so coming closer means a
  // greater z.
  const float far = orbit->cameraTransform->LocalPosition().z;
  push("Left Stick Y");
  world.Run(0.5f);
  EXPECT_GT(orbit->cameraTransform->LocalPosition().z, far + 3);
  // With the stick held for five more seconds the camera would go far past the pivot unless its
  // approach is limited.
  world.Run(5);
  EXPECT_LT(orbit->cameraTransform->LocalPosition().z, 0) << "before what is on show";
}

TEST(EffectShowcase, SwitchesTheLightsOfWhatWasAlreadyClickedToo) {
  World world;
  const auto orbit = OpenForClicks(world);
  // The third round shows that hiding the lights doesn't take them away for good from bursts made
  // later.
  for (const bool lit : {true, false, true}) {
    orbit->SetLightsVisible(lit);
    orbit->groupB->SpawnAtScreenPoint(AimedPoint(), 14);
    const auto& group = orbit->groupB->transform;
    // The last child is the newest burst, the one that was just spawned.
    const auto burst = group->GetChild(group->ChildCount() - 1);
    EXPECT_EQ(bool(burst->gameObject->GetComponentInChildren<Light>()), lit);
  }
}

TEST(Whirl, GoesRoundItsMuzzleWhereverThatPoints) {
  const auto spin = [](float yaw) {  // square metres a second, on average
    World world;
    InputEvents::Press(KeyCode::Mouse0);  // it lasts while that is held
    const Quaternion turn = Quaternion::Euler(0, yaw, 0);
    const auto sparks = world.Spawn("effects/whirl", {}, turn)->GetComponent<ParticleSystem>();
    world.Run(1);
    // Position cross velocity, summed over the sparks and measured along the muzzle's axis. A
    // spark one metre from the axis that circles at 6 m/s adds 6, while one that flies straight
    // away from the muzzle adds nothing. This works because the muzzle stands at the origin.
    Vector3 sum;
    for (const Particle& spark : sparks->Particles())
      sum += Vector3::Cross(spark.position, spark.velocity);
    return Vector3::Dot(sum, turn * Vector3::Forward) / static_cast<float>(sparks->particleCount());
  };
  EXPECT_GT(spin(0), 5);
  // Turned by 90 degrees it must give the same, which it wouldn't if the sparks circled round a
  // fixed axis of the world.
  EXPECT_NEAR(spin(90), spin(0), 1);
}

TEST(ImpactProjectile, ShowsNothingThatItsPrefabHides) {
  World world;
  EXPECT_FALSE(world.Spawn("effects/moon")->GetComponent<MeshRenderer>()->enabled());
}

TEST(InterceptMath, MeetsWhatFliesAcross) {
  const Vector3 target(30, 0, 0), velocity(0, 0, 6);
  const Vector3 meeting = InterceptMath::InterceptPoint({}, target, velocity, 10);
  // Shot and target must need the same time to the meeting point. From 100 t² = 900 + 36 t² comes
  // t = 3.75, so they meet at (30, 0, 22.5): 37.5 / 10 and 22.5 / 6 are both 3.75.
  EXPECT_NEAR(meeting.Magnitude() / 10, (meeting - target).Magnitude() / 6, 0.001f);
  // The target flees at 20 from a shot that makes 10, so they can't meet and the answer falls back
  // to where the target is now.
  EXPECT_EQ(InterceptMath::InterceptPoint({}, target, {20, 0, 0}, 10), target);
}

}  // namespace
}  // namespace halvorn
