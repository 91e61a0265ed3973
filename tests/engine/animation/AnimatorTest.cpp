/*
 * Plays clips, state tables and limb solvers in a small world and checks poses, events and log
 * lines after a known time. The fixture writes tables and clips as files, builds a chest with a
 * child named Lid, and puts a Listener beside the animator; clips find the lid by that name and
 * call the listener's methods. Tests let frames pass with Run or Step and compare the lid with
 * what the keys give at that moment. The solvers are tested in a bare World without files.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/animation/Animation.h"
#include "engine/animation/Animator.h"
#include "engine/animation/InverseKinematics.h"
#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "tests/engine/Content.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace engine {
namespace {

/// Writes down what clips call.
class Listener : public Behaviour {
 public:
  std::vector<std::string> heard;
  void Creak() { heard.push_back("Creak"); }
  void Step(int foot) { heard.push_back("Step " + std::to_string(foot)); }

  TYPE(Listener, Behaviour)
};
DESCRIBE(Listener, CALLS(Creak, Step))

class LightsUp : public AnimatorStateBehaviour {
 public:
  static inline Static<std::vector<std::string>> told;
  void OnEnterState(Animator&, const AnimatorStateInfo& state, int) override {
    told->push_back("in " + std::string(state.name));
  }
  void OnExitState(Animator&, const AnimatorStateInfo& state, int) override {
    told->push_back("out " + std::string(state.name));
  }

  TYPE(LightsUp, AnimatorStateBehaviour)
};
DESCRIBE(LightsUp)

/// Gives its animator a smaller table when a clip says so.
class Juggler : public Behaviour {
 public:
  // Called by an event of the clip that is being played, so the animator's table changes in the
  // middle of its own update.
  void Swap() {
    const auto animator = GetComponent<Animator>();
    animator->controller = Resources::Load<AnimatorController>("small");
    animator->Play("A");
  }

  TYPE(Juggler, Behaviour)
};
DESCRIBE(Juggler, CALLS(Swap))

/// Switches something on once a frame's animations are over.
class LateWaker : public Behaviour {
 public:
  Ref<GameObject> sleeper;

 protected:
  // The animations of this frame are over by now, so the sleeper has its right pose at the end of
  // the step only if waking poses it.
  void LateUpdate() override { sleeper->SetActive(true); }

  TYPE(LateWaker, Behaviour)
};
DESCRIBE(LateWaker)

class Animated : public Content {
 protected:
  Animated() {
    // Each key is a time followed by x, y and z: the lid turns from 0 to 90 degrees about z in
    // half a second. The events lie at the start, the middle and the very end, so both edges are
    // tested.
    Write("open.clip", R"({ "length": 0.5,
      "tracks": { "Lid": { "rotation": [[0, 0, 0, 0], [0.5, 0, 0, 90]] } },
      "events": [[0, "Step", 1], [0.25, "Creak"], [0.5, "Step", 2]] })");
    Write("spin.clip", R"({ "length": 1, "loop": true,
      "tracks": { "Lid": { "position": [[0, 0, 0, 0], [0.5, 0, 2, 0], [1, 0, 0, 0]] } },
      "events": [[0.5, "Creak"], [0.6, "Craek"]] })");
    // "after": 1 means one whole length of the clip. Opening runs at the pace of "haste" and fades
    // into Spinning for 0.2 seconds.
    Write("chest.animator", R"({
      "floats": { "haste": 1 }, "bools": { "locked": false }, "triggers": ["use"],
      "layers": [{ "start": "Closed",
        "states": {
          "Closed": { "next": [{ "to": "Opening", "when": ["use", "!locked"], "fade": 0 }] },
          "Opening": { "clip": "open", "speedBy": "haste", "behaviours": ["LightsUp"],
                       "next": [{ "to": "Spinning", "after": 1, "fade": 0.2 }] },
          "Spinning": { "clip": "spin" } } }] })");
    chest = world_.Create("Chest");
    lid = GameObject::Create("Lid", chest->transform)->transform;
    listener = chest->AddComponent<Listener>();
  }

  // The chest sleeps while the animator is added, so that the controller is there when the
  // animator wakes.
  Ref<Animator> Animate() {
    chest->SetActive(false);
    const auto animator = chest->AddComponent<Animator>();
    animator->controller = Resources::Load<AnimatorController>("chest");
    chest->SetActive(true);
    return animator;
  }

  Ref<GameObject> chest;
  Ref<Transform> lid;
  Ref<Listener> listener;
};

TEST_F(Animated, AStateWaitsForTheEndOfItsClip) {
  const auto animator = Animate();
  animator->SetBool("locked", true);
  animator->SetTrigger("use");
  world_.Run(0.1f);
  EXPECT_TRUE(animator->GetCurrentState().IsName("Closed"));
  EXPECT_TRUE(animator->GetBool("use")) << "a trigger waits until it is used";

  animator->SetBool(Animator::StringToHash("locked"), false);
  world_.Step();
  EXPECT_TRUE(animator->GetCurrentState().IsName("Opening"));
  EXPECT_FALSE(animator->GetBool("use"));
  // 0.25 of 0.5 seconds is half of the clip, hence 0.5 and 45 degrees. 0.2 more make 0.45, still
  // Opening; another 0.1 passes the end at 0.5 and begins the fade.
  world_.Run(0.25f);
  EXPECT_NEAR(animator->GetCurrentState().normalizedTime, 0.5f, 0.01f);
  EXPECT_FLOAT_EQ(animator->GetCurrentClip()->length, 0.5f);
  EXPECT_NEAR(lid->LocalEulerAngles().z, 45, 2);
  world_.Run(0.2f);
  EXPECT_TRUE(animator->GetCurrentState().IsName("Opening"));
  world_.Run(0.1f);
  EXPECT_TRUE(animator->GetCurrentState().IsName("Spinning"));
  EXPECT_TRUE(animator->IsInTransition());
  EXPECT_GT(lid->LocalEulerAngles().z, 20) << "the old pose fades out";
  // The fade of 0.2 seconds is over. Spin has no track for the rotation, so the lid goes back to
  // its rest at 0 instead of staying at 90.
  world_.Run(0.2f);
  EXPECT_FALSE(animator->IsInTransition());
  EXPECT_NEAR(lid->LocalEulerAngles().z, 0, 0.1f);

  EXPECT_THAT(listener->heard, ElementsAre("Step 1", "Creak", "Step 2"));
  EXPECT_THAT(*LightsUp::told, ElementsAre("in Opening", "out Opening"));
  LogCapture log;
  world_.Run(1);
  EXPECT_EQ(listener->heard.size(), 4u) << "a loop calls once a round";
  EXPECT_TRUE(log.Contains("The clip spin calls \"Craek\", which nothing beside it has [Chest"));
}

TEST_F(Animated, StatesArePlayedByNameAndFromAnyMoment) {
  const auto animator = Animate();
  animator->speed = 0;
  animator->Play("Opening", 0, 0.5f);
  world_.Run(1);
  EXPECT_NEAR(lid->LocalEulerAngles().z, 45, 1);
  // Without a time, Play leaves a state that is already playing where it is.
  animator->Play("Opening");
  EXPECT_FLOAT_EQ(animator->GetCurrentState().normalizedTime, 0.5f);

  animator->speed = 1;
  // Haste 2 makes 0.1 seconds count as 0.2, which is 0.4 of the clip: 0.5 + 0.4 = 0.9.
  animator->SetFloat("haste", 2);
  world_.Run(0.1f);
  EXPECT_NEAR(animator->GetCurrentState().normalizedTime, 0.9f, 0.01f);

  LogCapture log;
  for (int i = 0; i < 3; ++i) animator->SetBool("nonsense", true);
  EXPECT_EQ(log.Lines().size(), 1u);
  animator->SetFloat("hsate", 2);
  EXPECT_TRUE(log.Contains("did you mean \"haste\"?"));
}

TEST_F(Animated, AStateWithoutAClipKeepsThePoseThatTheLastOneLeft) {
  Write("gate.animator", R"({ "layers": [
    { "start": "Opening", "states": { "Opening": { "clip": "open", "next": [{ "to": "Open", "after": 1 }] },
                                      "Open": {} } },
    { "start": "Idle", "states": { "Idle": {} } }] })");
  const auto animator = Animate();
  animator->controller = Resources::Load<AnimatorController>("gate");
  world_.Run(2);
  EXPECT_TRUE(animator->GetCurrentState().IsName("Open"));
  EXPECT_NEAR(lid->LocalEulerAngles().z, 90, 0.1f);
}

TEST_F(Animated, LayersMoveThingsByTheirWeightAndChooseByNumbers) {
  Write("lamp.animator", R"({ "ints": { "kind": 1 }, "layers": [
    { "start": "Still", "states": { "Still": {} } },
    { "start": "Shut", "states": { "Shut": { "next": [{ "to": "Open", "when": ["kind == 2"], "fade": 0 }] },
                                   "Open": { "clip": "open" } } }] })");
  const auto animator = Animate();
  animator->controller = Resources::Load<AnimatorController>("lamp");
  world_.Run(1);
  EXPECT_TRUE(animator->GetCurrentState(1).IsName("Shut"));
  // 1 + 1 meets "kind == 2". The upper layer has its full weight so far, so open takes the lid to
  // 90; at a third, 90 / 3 = 30 are left, as the layer below moves nothing.
  animator->SetInteger("kind", animator->GetInteger("kind") + 1);
  world_.Run(1);
  EXPECT_NEAR(lid->LocalEulerAngles().z, 90, 0.1f);
  animator->SetLayerWeight(1, animator->GetLayerWeight(1) / 3);
  world_.Step();
  EXPECT_NEAR(lid->LocalEulerAngles().z, 30, 1);
}

TEST_F(Animated, ABrokenTableSaysWhatIsWrongAndStillPlays) {
  // Two slips: a comparison that doesn't exist and a state that doesn't. Neither transition may be
  // taken, or A would be left long before its end. The third one holds: A has no clip but a length
  // of 2, so it is still there after 1.9 seconds and gone after 2.1.
  Write("broken.animator", R"({ "layers": [{ "start": "A", "states": {
    "A": { "length": 2, "next": [{ "to": "B", "when": ["speed >> 2"] }, { "to": "Nowhere" },
                                 { "to": "B", "after": 1 }] },
    "B": {} } }], "floats": { "speed": 0 } })");
  LogCapture log;
  const auto animator = Animate();
  animator->controller = Resources::Load<AnimatorController>("broken");
  EXPECT_EQ(log.Count(LogLevel::Error), 2);
  EXPECT_TRUE(log.Contains("broken"));
  world_.Run(1.9f);
  EXPECT_TRUE(animator->GetCurrentState().IsName("A"));
  world_.Run(0.2f);
  EXPECT_TRUE(animator->GetCurrentState().IsName("B"));
}

TEST_F(Animated, FacesMoveByTheNamesOfTheirShapes) {
  Write("blink.clip", R"({ "length": 1,
    "blendShapes": { "Lid": { "Shut": [[0, 0], [1, 100]], "Missing": [[0, 50]] },
                     "Lit": { "Shut": [[0, 50]] } } })");
  const Ref<Mesh> face = new Mesh;
  face->blendShapes = {{"Smile", {}, {}}, {"Shut", {}, {}}};
  const auto renderer = lid->gameObject->AddComponent<SkinnedMeshRenderer>();
  renderer->sharedMesh = face;
  const auto animation = chest->AddComponent<Animation>();
  animation->clip = Resources::Load<AnimationClip>("blink");
  LogCapture log;
  animation->Play();
  EXPECT_TRUE(log.Contains("shape \"Missing\""));
  EXPECT_TRUE(log.Contains("\"Lit\""));
  world_.Run(0.5f);
  EXPECT_NEAR(renderer->GetBlendShapeWeight(1), 50, 2);
  EXPECT_FLOAT_EQ(renderer->GetBlendShapeWeight(0), 0);
}

TEST_F(Animated, SingleClipsPlayForwardsAndBackwards) {
  const auto animation = chest->AddComponent<Animation>();
  animation->clip = Resources::Load<AnimationClip>("open");
  animation->clips = {animation->clip, Resources::Load<AnimationClip>("spin")};
  animation->Play();
  world_.Run(0.6f);
  EXPECT_FALSE(animation->isPlaying());
  EXPECT_NEAR(lid->LocalEulerAngles().z, 90, 0.1f);

  // Backwards it has to begin at the end: from 1, 0.25 seconds lead back to 45 degrees and 0.3
  // more to 0, where it stops.
  animation->State("open").speed = -1;
  animation->State("open").normalizedTime = 1;
  animation->Play("open");
  world_.Run(0.25f);
  EXPECT_TRUE(animation->isPlaying());
  EXPECT_NEAR(lid->LocalEulerAngles().z, 45, 2);
  world_.Run(0.3f);
  EXPECT_FALSE(animation->isPlaying());
  EXPECT_NEAR(lid->LocalEulerAngles().z, 0, 0.1f);

  animation->State("open").speed = 1;
  animation->Play("open");
  world_.Run(0.25f);
  chest->SetActive(false);
  chest->SetActive(true);
  EXPECT_NEAR(lid->LocalEulerAngles().z, 90, 0.1f) << "it doesn't stay half open";

  animation->CrossFade("spin", 0.5f);
  world_.Run(0.25f);
  EXPECT_NEAR(lid->LocalPosition().y, 0.5f, 0.1f) << "half of the way to half of two metres";
  LogCapture log;
  animation->Play("nonsense");
  EXPECT_EQ(log.Lines().size(), 1u);
}

TEST_F(Animated, ClipsAreSeenFromTheFrameInWhichTheirObjectsCome) {
  // Nobody calls Play: the clip starts by itself when its object wakes. The lid's 90 degrees, set
  // by hand, must give way to the first key, 0, in the same frame.
  chest->AddComponent<Animation>()->clip = Resources::Load<AnimationClip>("open");
  chest->SetActive(false);
  lid->SetLocalRotation(Quaternion::Euler(0, 0, 90));
  world_.Create<LateWaker>()->sleeper = chest;
  world_.Step();
  EXPECT_NEAR(lid->LocalEulerAngles().z, 0, 0.1f);
}

TEST_F(Animated, TablesAreSeenFromTheFrameInWhichTheirObjectsCome) {
  const auto animator = Animate();
  // The state and its moment, the end of open, outlast the sleep; so after one step the lid is at
  // 90 again, not at the identity set by hand.
  animator->Play("Opening", 0, 1);
  chest->SetActive(false);
  lid->SetLocalRotation(Quaternion::Identity);
  world_.Create<LateWaker>()->sleeper = chest;
  world_.Step();
  EXPECT_NEAR(lid->LocalEulerAngles().z, 90, 0.1f);
}

TEST_F(Animated, TablesAndClipsMayGoWhileTheyPlay) {
  Write("swap.clip", R"({ "events": [[0, "Swap"]] })");
  // The upper layer starts at D, the fourth of its states, and small has one state in that layer:
  // a number kept from the old table would point past the end of the new one. Open has a Step at
  // time 0, which must not be heard once D is gone.
  Write("large.animator", R"({ "layers": [
    { "start": "A", "states": { "A": { "clip": "swap" } } },
    { "start": "D", "states": { "A": {}, "B": {}, "C": {}, "D": { "clip": "open" } } }] })");
  Write("small.animator", R"({ "layers": [
    { "start": "A", "states": { "A": {} } }, { "start": "A", "states": { "A": {} } }] })");
  const auto animator = Animate();
  chest->AddComponent<Juggler>();
  animator->controller = Resources::Load<AnimatorController>("large");
  world_.Step();
  EXPECT_EQ(animator->controller->Name(), "small");
  EXPECT_THAT(listener->heard, ElementsAre()) << "of a state that the new table doesn't have";

  const auto bereft = world_.Create<Animation>(), other = chest->AddComponent<Animation>();
  bereft->clip = Resources::Load<AnimationClip>("open");
  other->clip = Resources::Load<AnimationClip>("spin");
  bereft->Play();
  other->Play();
  Object::DestroyImmediate(bereft->clip);
  world_.Run(0.5f);
  EXPECT_FALSE(bereft->isPlaying());
  EXPECT_NEAR(lid->LocalPosition().y, 2, 0.1f);
}

TEST(InverseKinematics, LimbsReachAndHeadsTurnAsFarAsTheirWeightSays) {
  World world;
  const auto target = world.Create("Target", {1, 0, 1})->transform;
  const auto upper = world.Create("Upper")->transform;
  const auto lower = GameObject::Create("Lower", upper)->transform;
  const auto end = GameObject::Create("End", lower)->transform;
  lower->SetLocalPosition({0, -1, 0.01f});
  end->SetLocalPosition({0, -1, -0.01f});
  const auto limb = upper->gameObject->AddComponent<LimbSolver>();
  limb->upper = upper, limb->lower = lower, limb->end = end, limb->target = target;

  const auto head = world.Create("Head")->transform;
  const auto look = head->gameObject->AddComponent<LookAtSolver>();
  look->target = target;
  // The target lies 45 degrees to the side, and half the weight makes 22.5. Added to the last
  // frame's pose instead of the rest, the second frame would already give 33.75.
  look->weight = 0.5f;
  world.Run(0.5f);
  EXPECT_LT(Vector3::Distance(end->Position(), target->Position()), 0.01f);
  EXPECT_NEAR(Vector3::Distance(lower->Position(), upper->Position()), 1, 0.01f);
  EXPECT_NEAR(head->EulerAngles().y, 22.5f, 0.5f) << "it must not turn further every frame";

  look->limit = 10;
  look->weight = 1;
  target->SetPosition({0, -5, 0});
  world.Step();
  EXPECT_NEAR(Vector3::Angle(head->Forward(), Vector3::Forward), 10, 0.1f);
  EXPECT_NEAR(end->Position().y, -2, 0.02f) << "out of reach it is stretched";
  // Both places are almost straight behind, about 1.1 degrees to either side. Turning to the
  // nearer side would throw the head from 10 degrees right to 10 left.
  target->SetPosition({0.1f, 0, -5});
  world.Step();
  const Vector3 left = head->Forward();
  target->SetPosition({-0.1f, 0, -5});
  world.Step();
  EXPECT_LT(Vector3::Angle(left, head->Forward()), 2) << "what passes behind it turns no head";

  // Without any bend, upper, lower and target lie on one line, which says nothing about the way to
  // bend. The target is 1 away, so the limb of 2 must fold.
  lower->SetLocalPosition(Vector3::Down);
  end->SetLocalPosition(Vector3::Down);
  target->SetPosition(Vector3::Down);
  world.Step();
  EXPECT_LT(Vector3::Distance(end->Position(), target->Position()), 0.01f) << "straight ones bend";

  look->fadeTime = 0.5f;  // switched off and on, or towards another and away, it turns softly
  const auto other = world.Create("Other", {9, 0, 1});
  look->limit = 80;
  world.Step();
  float fastest = 0, farthest = 0;
  // Something changes at every 60th frame up to 300: off, on, off, on, another target, and that
  // target destroyed. No frame may turn the head by 6 degrees or more; switched off at once it
  // would be 80.
  for (int frame = 0; frame < 360; ++frame) {
    if (frame == 0 || frame == 120) look->SetEnabled(false);
    if (frame == 60 || frame == 180) look->SetEnabled(true);
    // The other is atan(9 / 1) = 83.7 degrees aside, so the limit of 80 still shows in farthest;
    // once it is destroyed, the head finds its way back to 0.
    if (frame == 240) look->target = other->transform;
    if (frame == 300) Object::DestroyImmediate(other);
    const Vector3 before = head->Forward();
    world.Step();
    fastest = std::max(fastest, Vector3::Angle(before, head->Forward()));
    farthest = std::max(farthest, Vector3::Angle(head->Forward(), Vector3::Forward));
  }
  EXPECT_LT(fastest, 6);
  EXPECT_NEAR(farthest, 80, 0.1f);
  EXPECT_NEAR(Vector3::Angle(head->Forward(), Vector3::Forward), 0, 0.1f);
}

}  // namespace
}  // namespace engine
