/*
 * Exercises how a behaviour swaps its field values by named profiles, how it ends only after its
 * sounds have faded, and how a root hub passes switches down to the behaviours below it. Engine is
 * the subject in nearly all tests and counts its own notifications, while Profile builds the
 * parameter text that is read into its fields. Several tests fill in an object while it is
 * inactive and only then activate it, because the values and profiles present at that moment are
 * what it starts from. The sound tests depend on world.Run, since a delayed end needs frames to
 * arrive.
 */
#include "halvorn/core/FrameworkBehaviour.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/core/router/RootHandlerHub.h"
#include "halvorn/core/router/TimedToggle.h"
#include "tests/engine/Content.h"

namespace halvorn {
namespace {

class Engine : public FrameworkBehaviour {
 public:
  float power = 1;
  float noise = 2;
  int changes = 0;
  int ends = 0;
  void OnParametersChanged() override { ++changes; }

 protected:
  void OnDeactivated() override { ++ends; }

  TYPE(Engine, FrameworkBehaviour)
};
// These two fields can be set by a profile's text. The counters are left out, so switching
// profiles does not disturb them.
DESCRIBE(Engine, FIELDS(power, noise))

ParameterProfile Profile(std::string name, std::string text, std::vector<int> suppresses = {}) {
  ParameterProfile profile;
  profile.name = std::move(name);
  auto* asset = new TextAsset;
  // The heading names the class that the values are meant for, and each further line holds a field
  // and its value.
  asset->text = "type Engine\n" + text;
  profile.textAsset = asset;
  // These are positions in the owner's list of profiles: {0} silences the first one while this
  // profile is active.
  profile.suppresses = std::move(suppresses);
  return profile;
}

class Ship : public RootHandlerHub {
 public:
  // The name is what ties the toggle to the profiles: activating it switches on the profile called
  // "Boost" in the engines below.
  TimedToggle Boost{this, "Boost"};

 protected:
  void Awake() override {
    RootHandlerHub::Awake();
    RegisterTarget(Boost);
  }

  TYPE(Ship, RootHandlerHub)
};
DESCRIBE(Ship)

TEST(FrameworkBehaviour, SwitchesItsValuesByProfile) {
  World world;
  const auto object = world.Create();
  object->SetActive(false);
  const auto engine = object->AddComponent<Engine>();
  // This value is there before activation, so it becomes the engine's own value, to which
  // ReloadParameters returns later.
  engine->power = 3;  // as set in a scene
  engine->profiles = {Profile("Boost", "power 9"), Profile("Quiet", "power 5\nnoise 0", {0})};
  object->SetActive(true);
  EXPECT_EQ(engine->power, 3);

  engine->SetProfileActive("Boost", true);
  EXPECT_EQ(engine->power, 9);
  // A profile changes only the fields its text mentions, so noise keeps its 2.
  EXPECT_EQ(engine->noise, 2);
  engine->SetProfileActive("Quiet", true);  // suppresses the first
  EXPECT_EQ(engine->power, 5);
  engine->profiles[1].suppresses.clear();
  // Editing the list does not act by itself. After the reload both profiles count: power comes
  // from Boost, which stands first, and noise from Quiet, the only one to set it.
  engine->Parameters().ReloadAll();
  EXPECT_EQ(engine->power, 9);  // the first in the list wins
  EXPECT_EQ(engine->noise, 0);

  const int before = engine->changes;
  engine->SetProfileActive("Unknown", true);
  // An unknown name leaves the values alone and does not even cause a change notification.
  EXPECT_EQ(engine->changes, before);
  EXPECT_FALSE(engine->IsProfileActive("Unknown"));
  LogCapture log;
  // The default values cannot be switched off, and trying it earns a warning.
  engine->SetProfileActive("Default", false);
  EXPECT_EQ(log.Count(LogLevel::Warning), 1);
  // Reloading also switches off the profiles that were active, which brings back 3 and 2.
  engine->ReloadParameters();
  EXPECT_EQ(engine->power, 3);
  EXPECT_EQ(engine->noise, 2);
  EXPECT_FALSE(engine->IsProfileActive("Quiet"));

  engine->profiles = {Profile("Night", "noise 1")};  // another list while it runs
  engine->SetProfileActive("Night", true);
  EXPECT_EQ(engine->noise, 1);
  engine->profiles.clear();
  engine->ReloadParameters();
  EXPECT_TRUE(engine->IsProfileActive("Default"));
}

TEST(FrameworkBehaviour, TellsWhoGaveItValuesOfAnotherClass) {
  World world;
  LogCapture log;
  world.Create<Engine>()->ApplyDataSet({});
  EXPECT_TRUE(log.Contains("FrameworkBehaviour::ApplyDataSet"));
}

using EngineFile = Content;

// The alias gives these tests a suite name of their own on top of the Content fixture.
TEST_F(EngineFile, TellsOfProfilesThatChangeNothing) {
  LogCapture log;
  Write("full.txt", "type Engine\npower 9");
  // Full has a text and Quiet suppresses an existing entry, so neither is reported. Slow has no
  // text and suppresses nothing, and Off points at number 1 in a list that holds only number 0.
  Write("ship.prefab", R"({ "components": { "Engine": { "profiles": [
    { "name": "Full", "textAsset": "full" }, { "name": "Quiet", "suppresses": [0] } ] } },
    "children": [{ "components": { "Engine": { "profiles": [{ "name": "Slow" }] } } },
                 { "components": { "Engine": { "profiles": [{ "name": "Off", "suppresses": [1] }] } } }] })");
  ASSERT_TRUE(Resources::Load<GameObject>("ship"));
  ASSERT_EQ(log.Lines().size(), 2u);
  EXPECT_TRUE(log.Contains("line 3: The profile \"Slow\" changes nothing"));
  EXPECT_TRUE(log.Contains("line 4: The profile \"Off\" suppresses number 1"));
}

TEST(FrameworkBehaviour, PutsItsOwnValuesLast) {
  World world;
  const auto object = world.Create();
  object->SetActive(false);
  const auto engine = object->AddComponent<Engine>();
  ParameterProfile own;
  own.name = "Default";
  engine->profiles = {own, Profile("Quiet", "noise 0"), Profile("Boost", "power 9", {0, 1})};
  LogCapture log;
  object->SetActive(true);
  EXPECT_TRUE(log.Lines().empty());
  EXPECT_EQ(engine->profiles[2].name, "Default");
  // Default moves from the front to the end, so Quiet goes from 1 to 0 and Default from 0 to 2.
  // The positions in suppresses are renumbered to match, turning {0, 1} into {2, 0}.
  EXPECT_EQ(engine->profiles[1].suppresses, (std::vector{2, 0}));  // the same two as before
}

TEST(FrameworkBehaviour, VanishesAtOnceButEndsWithItsSounds) {
  World world;
  const auto object = world.Create();
  const auto renderer = object->AddComponent<MeshRenderer>();
  const auto source = object->AddComponent<AudioSource>();
  const auto engine = object->AddComponent<Engine>();
  source->clip = new AudioClip;
  // Half a second of samples: the sound is still playing after 0.3 s and is over after 0.8 s.
  source->clip->SetSamples(std::vector<float>(AudioClip::kRate / 2, 0.5f));

  source->Play();
  engine->NotifyActiveChanged(false);
  // The object disappears from view immediately, while OnDeactivated waits for the sound.
  EXPECT_FALSE(renderer->enabled());
  world.Run(0.3f);
  EXPECT_EQ(engine->ends, 0);
  world.Run(0.5f);
  EXPECT_EQ(engine->ends, 1);
  engine->NotifyActiveChanged(true);
  EXPECT_TRUE(renderer->enabled());

  source->loop = true;  // nobody waits for these
  source->Play();
  engine->NotifyActiveChanged(false);
  // A looping sound would never finish, so the end comes at once and the renderer is not hidden
  // for a wait.
  EXPECT_EQ(engine->ends, 2);
  EXPECT_TRUE(renderer->enabled());
}

TEST(FrameworkBehaviour, ComesBackWithAllThatWaitsForTheEndOfItsSounds) {
  World world;
  const auto object = world.Create();
  const auto renderer = object->AddComponent<MeshRenderer>();
  const auto hidden = GameObject::Create("", object->transform)->AddComponent<MeshRenderer>();
  // This renderer is off before anything happens and must still be off after the return, so coming
  // back may not simply enable every renderer.
  hidden->SetEnabled(false);
  const auto source = object->AddComponent<AudioSource>();
  const auto left = object->AddComponent<Engine>(), right = object->AddComponent<Engine>();
  left->GatherParts();
  source->clip = new AudioClip;
  source->clip->SetSamples(std::vector<float>(AudioClip::kRate, 0.5f));
  source->Play();
  left->NotifyActiveChanged(false);
  world.Run(0.05f);
  EXPECT_FALSE(renderer->enabled());
  // Returning in the middle of the 1 s sound calls off the pending end. The run of 1.5 s goes well
  // past the sound to show that it does not come late.
  left->NotifyActiveChanged(true);
  world.Run(1.5f);
  EXPECT_TRUE(renderer->enabled());
  EXPECT_FALSE(hidden->enabled());
  EXPECT_EQ(left->ends + right->ends, 0);
}

TEST(FrameworkBehaviour, GivesCopiesItsOwnValues) {
  World world;
  const auto engine = world.Create<Engine>();
  engine->profiles = {Profile("Boost", "power 9")};
  engine->SetProfileActive("Boost", true);
  const auto copy = Object::Instantiate(engine);
  copy->ReloadParameters();
  // The copy is made while Boost has raised power to 9. It must return to the original's own 1 and
  // not take the 9 for its own value.
  EXPECT_EQ(copy->power, 1);
}

TEST(RootHandlerHub, SwitchesProfilesWithItsActivities) {
  World world;
  const auto ship = world.Create("Ship");
  ship->SetActive(false);
  const auto hub = ship->AddComponent<Ship>();
  std::vector<Ref<Engine>> engines;  // one below the other
  // Each new engine becomes the parent of the next, giving a chain three deep.
  for (Ref<Transform> parent = ship->transform; engines.size() < 3;) {
    const auto object = GameObject::Create("Engine", parent);
    engines.push_back(object->AddComponent<Engine>());
    engines.back()->profiles = {Profile("Boost", "power 9")};
    parent = object->transform;
  }
  ship->SetActive(true);
  // The hub lists one component although three engines hang below it, yet the switch also reaches
  // the second of them.
  ASSERT_EQ(hub->Components().size(), 1u);
  EXPECT_EQ(engines[0]->childParts.size(), 1u);
  EXPECT_EQ(engines[0]->rootParts.size(), 2u);

  engines[2]->SetEnabled(false);
  hub->Boost.TryActivate();
  EXPECT_EQ(engines[1]->power, 9);
  // A disabled engine is passed over and keeps its own value.
  EXPECT_EQ(engines[2]->power, 1);
  hub->Boost.Deactivate();
  EXPECT_EQ(engines[1]->power, 1);

  LogCapture log;
  // No profile has this misspelt name, and the hub warns instead of ignoring it.
  hub->Broadcast("Bost", true);
  EXPECT_EQ(log.Count(LogLevel::Warning), 1);
  GameObject::Create("Boat", ship->transform)->AddComponent<Ship>();
  EXPECT_EQ(log.Count(LogLevel::Error), 1) << "two of them in one tree";
}

}  // namespace
}  // namespace halvorn
