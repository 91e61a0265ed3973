/*
 * Writes small content files, loads them and checks both what is built and what is logged. Assets,
 * prefabs and scenes go through Resources, World::Spawn and SceneManager, and the classes declared
 * here are registered by macros so that the files can name them and their fields. Most tests about
 * faults open a LogCapture before the load that should complain and then compare the number of
 * lines, since a fault is to be told once and with its file and place. What is sound around a
 * mistake should still be loaded.
 */
#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Color.h"
#include "engine/base/Log.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/WiredEvent.h"
#include "engine/services/Localization.h"
#include "tests/engine/Content.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::Pair;

namespace engine {
namespace {

enum class Tune { Dull, Bright };
// Makes the values known by name, which is why a wrong one can be answered with the list "Dull,
// Bright".
ENUM(Tune, Dull, Bright)

class Metal : public Asset {
 public:
  float density = 1;
  Color color = Color::White;
  // Lets two assets refer to each other in a circle.
  Ref<Metal> alloyedWith;
  bool isLoaded = false;

  void OnLoaded() override { isLoaded = true; }

  TYPE(Metal, Asset)
};
// Names the fields a file may set. isLoaded is left out, as OnLoaded alone sets it.
DESCRIBE(Metal, FIELDS(density, color, alloyedWith))

struct Stroke {
  // Used where an entry of the list leaves force out, as {} does in kTower.
  float force = 1;
  Ref<Transform> from;
};
RECORD(Stroke, force, from)

class TestBell : public Behaviour {
 public:
  float ringTime = 4;
  int size = 1;
  Tune tune = Tune::Dull;
  Ref<Metal> metal;
  std::vector<Ref<Metal>> coats;
  Ref<TestBell> partner;
  Ref<GameObject> spare;
  std::vector<Stroke> strokes;
  // Filled by files with entries of a target, a method and perhaps a value, such as ["#small",
  // "SetHeight", 3].
  WiredEvent onRung;
  int rung = 0;
  float height = 0;
  bool hasEcho = false;
  // A file that sets this without hasEcho gets a message that it does nothing.
  float echoTime = 0;

  // Shared by all bells and filled in the order they awake. ScenesComeAndGoByName relies on both
  // the order and the running total.
  static inline Static<std::vector<std::string>> awake;

  // Counts first and then makes the wired calls, so what they do is seen as soon as Ring returns.
  void Ring() {
    ++rung;
    onRung.Invoke();
  }
  void SetHeight(float to) { height = to; }

 protected:
  void Awake() override { awake->push_back(Name()); }

  TYPE(TestBell, Behaviour)
};
// CALLS lists the methods that a wired event may name, with Ring taking no value and SetHeight
// one. rung and height are no fields for files, so tests can read them as plain results.
DESCRIBE(TestBell,
         FIELDS(ringTime, size, tune, metal, coats, partner, spare, strokes, onRung, hasEcho,
                echoTime),
         CALLS(Ring, SetHeight))

TEST_F(Content, AssetsAreReadOnceAndSharedAndMayReferToEachOther) {
  Write("settings/bronze.asset", R"({ "type": "Metal", // comments are welcome
    "density": 8.7, "color": "#ff8000", "alloyedWith": "tin" })");
  // Tin refers back to bronze, so bronze must already be known by its name while its own fields
  // are being read; otherwise the two would load each other without end.
  Write("settings/tin.asset", R"({ "type": "Metal", "alloyedWith": "bronze" })");

  const auto bronze = Resources::Load<Metal>("bronze");
  ASSERT_TRUE(bronze);
  EXPECT_TRUE(bronze->isLoaded);
  EXPECT_FLOAT_EQ(bronze->density, 8.7f);
  // The hexadecimal 80 is 128, so green is 128 / 255 and not exactly a half.
  EXPECT_EQ(bronze->color, Color(1, 128 / 255.f, 0));
  EXPECT_EQ(bronze->alloyedWith->Name(), "tin");
  EXPECT_EQ(bronze->alloyedWith->alloyedWith, bronze);
  // Asking again gives the same object, not a second copy, and LoadAll adds none either.
  EXPECT_EQ(Resources::Load<Metal>("bronze"), bronze);
  EXPECT_EQ(Resources::LoadAll<Metal>().size(), 2u);
  EXPECT_EQ(Resources::NameOf(*bronze), "bronze");

  // No such name, a name of another type, and a path that climbs out of its folder: each gives an
  // empty reference.
  EXPECT_FALSE(Resources::Load<Metal>("gold"));
  EXPECT_FALSE(Resources::Load<GameObject>("bronze"));
  EXPECT_FALSE(Resources::Load<Metal>("../settings/bronze"));
}

TEST_F(Content, AssetsMayBeLikeOthersAndSayWhatDiffers) {
  Write("settings/bronze.asset", R"({ "type": "Metal", "density": 8.7, "color": "#00f" })");
  Write("settings/bell.asset", R"({ "like": "bronze", "color": "#f00" })");
  // Gong names its model after its own density, and that model has one in turn. Density 9 is its
  // own, red comes from bell and the type from bronze, so the order of keys in the file must not
  // matter.
  Write("settings/gong.asset", R"({ "density": 9, "like": "bell" })");
  const auto gong = Resources::Load<Metal>("gong");
  ASSERT_TRUE(gong);
  EXPECT_EQ(gong->Name(), "gong");
  EXPECT_FLOAT_EQ(gong->density, 9);
  EXPECT_EQ(gong->color, Color::Red);
  // What bell changed must not reach back into its model.
  EXPECT_EQ(Resources::Load<Metal>("bronze")->color, Color::Blue);

  // Loading hen leads to egg and from its second line back to hen. The fault is expected there,
  // where the circle closes.
  Write("settings/egg.asset", R"({ "type": "Metal",
    "like": "hen" })");
  Write("settings/hen.asset", R"({ "like": "egg" })");
  Write("settings/orphan.asset", R"({ "like": "nobody" })");
  LogCapture log;
  EXPECT_FALSE(Resources::Load<Metal>("hen"));
  EXPECT_FALSE(Resources::Load<Metal>("orphan"));
  EXPECT_TRUE(log.Contains("assets/settings/egg.asset: line 2: "));
  EXPECT_TRUE(log.Contains("assets/settings/orphan.asset: line 1: "));
}

// "#small" means the object with that id, "#small/Clapper" a child below it, and "#" the object
// the text stands in. Small has two bells, the second disabled, and gets layer 12 from the root,
// whereas Clapper sets its own layer back to 0. Ringing the first bell sets its height and
// switches Clapper off.
constexpr std::string_view kTower = R"({
  "layer": 12, "static": true,
  "components": { "TestBell": { "partner": "#small", "ringTime": 9 } },
  "children": [
    { "name": "Small", "id": "small", "position": [0, 6, 0], "scale": 2,
      "components": { "TestBell": [
        { "partner": "#", "onRung": [["#small", "SetHeight", 3], ["#small/Clapper", "SetActive", false]],
          "strokes": [{ "force": 2, "from": "#small" }, {}] },
        { "size": 2, "enabled": false } ] },
      "children": [{ "name": "Clapper", "layer": 0 }] }
  ]})";

TEST_F(Content, PrefabsBecomeIndependentTreesWithTheirOwnReferences) {
  Write("props/tower.prefab", kTower);
  // Two towers come from one prefab, so that a reference leading into the wrong copy or into the
  // prefab itself would show.
  const auto tower = world_.Spawn("props/tower", {1, 0, 0});
  const auto other = world_.Spawn("props/tower");

  EXPECT_EQ(tower->Name(), "tower(Clone)");
  const auto bell = tower->GetComponent<TestBell>();
  const auto small = bell->partner;
  ASSERT_TRUE(small);
  // The place of the tower, (1, 0, 0), plus the child's own (0, 6, 0).
  EXPECT_EQ(small->transform->Position(), Vector3(1, 6, 0));
  EXPECT_TRUE(small->transform->IsChildOf(*tower->transform));
  EXPECT_NE(small, other->GetComponent<TestBell>()->partner);
  EXPECT_EQ(small->gameObject->layer, 12);
  EXPECT_EQ(small->strokes.at(0).from, small->transform);
  // The second stroke is {} in the file and keeps the default of 1.
  EXPECT_FLOAT_EQ(small->strokes.at(1).force, 1);
  EXPECT_EQ(small->GetComponents<TestBell>().size(), 2u);
  EXPECT_FALSE(small->GetComponents<TestBell>()[1]->enabled());

  const auto clapper = small->transform->Find("Clapper");
  EXPECT_EQ(clapper->gameObject->layer, 0);
  EXPECT_TRUE(small->gameObject->isStatic);
  // Static is passed down to Small but withheld from Clapper, since a wired call there may switch
  // it off.
  EXPECT_FALSE(clapper->gameObject->isStatic) << "it would be merged, and seen when it is gone";
  small->Ring();
  EXPECT_FLOAT_EQ(small->height, 3);
  EXPECT_FALSE(clapper->gameObject->activeSelf());
  // The ringing changed its own tower alone.
  EXPECT_TRUE(other->transform->Find("Small/Clapper")->gameObject->activeSelf());
}

TEST_F(Content, NestedPrefabsAreOverriddenWhereTheyAreUsed) {
  Write("props/tower.prefab", kTower);
  // West is taken as it is. East changes the bell at its root through "components" and a child
  // through "overrides", and points with "#west/Small" into the other tower.
  Write("town.prefab", R"({ "layer": 3, "children": [
    { "prefab": "props/tower", "id": "west", "position": [-5, 0, 0] },
    { "prefab": "props/tower", "name": "East",
      "components": { "TestBell": { "ringTime": 1, "partner": "#west/Small" } },
      "overrides": { "Small": { "active": false, "components": { "TestBell": { "size": 7 } } } } }
  ]})");
  const auto town = world_.Spawn("town");
  // An instance without a name of its own goes by the prefab's file name, here without "(Clone)".
  const auto west = town->transform->Find("tower")->GetComponent<TestBell>();
  const auto east = town->transform->Find("East")->GetComponent<TestBell>();

  EXPECT_FLOAT_EQ(west->ringTime, 9);
  EXPECT_FLOAT_EQ(east->ringTime, 1);
  // The tower's own layer wins over the 3 of the town around it.
  EXPECT_EQ(west->gameObject->layer, 12);
  // West's bell points to its own Small, and East's was redirected to that same one.
  EXPECT_EQ(east->partner, west->partner);
  const auto small = east->transform->Find("Small");
  EXPECT_FALSE(small->gameObject->activeSelf());
  EXPECT_EQ(small->GetComponent<TestBell>()->size, 7);
  // Small's "#" still means itself: an override of other fields must not disturb references within
  // the nested prefab.
  EXPECT_EQ(small->GetComponent<TestBell>()->partner->transform, small.Get());
}

TEST_F(Content, PrefabsMayReferToPrefabsThatNestThem) {
  // Door merely refers to room, while room contains door. The reference must not build the room
  // inside the door, or loading would go round in circles; real nesting in itself is a fault, as
  // the next test expects.
  Write("door.prefab", R"({ "components": { "TestBell": { "spare": "room", "size": 5 } } })");
  Write("room.prefab", R"({ "children": [{ "prefab": "door" }] })");
  const auto door = world_.Spawn("door")->GetComponent<TestBell>();
  const auto room = Object::Instantiate(door->spare);
  EXPECT_EQ(room->GetComponentInChildren<TestBell>()->size, 5);
}

TEST_F(Content, FaultsAreToldInOneLineWithFileAndPlace) {
  // Each pair holds the text of a prefab and words its message must contain. Names close to a
  // known one get a proposal, such as ringTime for ringTimme. 5000000000 doesn't fit an int, which
  // ends at 2147483647, and "broken" is the name the text itself is saved under, so it nests
  // itself.
  const std::pair<const char*, const char*> faults[] = {
      {R"({ "components": { "TestBell": {
            "ringTimme": 3 } } })",
       "line 2: TestBell has no field \"ringTimme\"; did you mean \"ringTime\"?"},
      {R"({ "components": { "TestBell": { "weight": 3 } } })", "; it has ringTime, "},
      {R"({ "components": { "TestBell": { "echoTime": 2 } } })", "does nothing without \"hasEcho"},
      {R"({ "components": { "TestBell": { "ringTime": "long" } } })", "\"long\" is not a number"},
      {R"({ "components": { "TestBell": { "size": 1.5 } } })", "1.5 is not a whole number"},
      {R"({ "components": { "TestBell": { "size": 5000000000 } } })", "fits"},
      {R"({ "components": { "TestBell": { "tune": "Loud" } } })", "one of Dull, Bright"},
      {R"({ "components": { "TestBell": { "partner": "#clock" } } })", "no object \"#clock\""},
      {R"({ "id": "clock", "components": { "TestBell": { "partner": "#clok" } } })",
       "; did you mean \"#clock\"?"},
      {R"({ "id": "clock", "components": { "TestBell": { "partner": "clock" } } })", "\"#clock\""},
      {R"({ "id": "a", "children": [{ "name": "Hand" }],
            "components": { "TestBell": { "spare": "#a/Hnad" } } })",
       "; did you mean \"#a/Hand\"?"},
      {R"({ "id": "a", "components": { "TestBell": { "metal": "#a" } } })", "has no Metal"},
      {R"({ "components": { "TestBell": { "metal": 3 } } })", "name of a Metal"},
      {R"({ "components": { "TestBell": { "onRung": [["#", "Rnig"]] } } })",
       "; did you mean \"Ring\"?"},
      {R"({ "components": { "TestBell": { "onRung": [["#", "Ring", 1]] } } })", "takes a value"},
      {R"({ "components": { "TestBel": {} } })", "did you mean \"TestBell\"?"},
      {R"({ "components": { "Carillon": {} } })", "no component \"Carillon\"; a class"},
      {R"({ "components": { "Behaviour": {} } })", "no component \"Behaviour\""},
      {R"({ "children": [{ "prefab": "nowhere" }] })", "no prefab \"nowhere\""},
      {R"({ "children": [{ "prefab": "broken" }] })", "nested in itself"},
      {R"({ "children": [{ "name": "Tower", "children": [{ "name": "Bell" }] }],
            "overrides": { "Bell": {} } })",
       "to override; did you mean \"Tower/Bell\"?"},
      {R"({ "colour": "red" })", "\"colour\""},
      {R"({ "layer": "Sky" })", "no layer \"Sky\""},
      {R"({ "layer": 32 })", "32"},
      {R"({ "scale": "big" })", "\"big\" is not a number"},
      {R"({ "children": { "name": "a" } })", "\"children\" wants [ ... ]"},
      {R"({ "children": [{ "id": "a" }, { "id": "a" }] })", "\"a\" is taken"},
      {R"({ "children": [{ "name": "a" }], "overrides": { "a": 5 } })", "{ ... }, not in 5"},
      {R"(5)", "not like 5"},
      {R"({ "name": "a", "name": "b" })", "\"name\" stands here twice"},
      {R"({ "name": "a" )", "line 1"},
      {R"({ "name": "a" "tag": "b" })", "expected '}' or a comma"},
      {"", "line 1"},
  };
  bool canBeBuilt = true;  // all but the last
  for (const auto& [text, words] : faults) {
    SCOPED_TRACE(text);
    // Every case is written under the same name, so none may see the prefab of the one before.
    World world;
    LogCapture log;
    Write("broken.prefab", text);
    // Once the text "5" is reached this stays false, for it and for the four cases after it, whose
    // texts can't be read as one proper object. The cases before it still give a prefab, without
    // the faulty part.
    canBeBuilt &= text != std::string_view("5");
    EXPECT_EQ(bool(Resources::Load<GameObject>("broken")), canBeBuilt);
    // Loading again must neither change the answer nor add a second line to the log.
    EXPECT_EQ(bool(Resources::Load<GameObject>("broken")), canBeBuilt);
    ASSERT_EQ(log.Lines().size(), 1u);
    EXPECT_THAT(log.Lines()[0].text, HasSubstr(words));
    EXPECT_THAT(log.Lines()[0].text, HasSubstr("assets/broken.prefab: "));
  }
}

TEST_F(Content, AMistakeCostsNoMoreThanWhatItIsIn) {
  // The palette is needed later on: without a "signal" in it, the material's "signl" would have
  // nothing to be compared with.
  Write("settings/Palette.asset", R"({ "type": "Palette", "colors": { "signal": "#00FFFF" } })");
  Write("crate.prefab", R"({ "name": )");
  Write("tower.prefab", R"({
    "nme": "Tower",
    "components": { "TestBel": {}, "TestBell": { "ringTimme": 3, "ringTime": "long", "size": 7,
      "strokes": [{ "force": "hard", "from": "#post" }, 4, { "force": 5 }],
      "onRung": [["#", "Rnig"], ["#", "SetHeight", 4]] } },
    "overrides": { "Nobody": {} },
    "children": [{ "prefab": "crate" }, 3, { "name": "Post", "id": "post", "scale": "big" }]
  })");
  Write("scenes/town.scene", R"({ "objects": [{ "prefab": "nowhere" }, { "prefab": "tower" }] })");
  Write("bronze.asset", R"({ "type": "Metal", "color": "redd", "dense": 4, "density": 3 })");
  LogCapture log;
  ASSERT_TRUE(SceneManager::LoadSceneNow("town"));
  const auto bell = Object::FindObjectOfType<TestBell>();
  ASSERT_TRUE(bell);
  // The unreadable "long" leaves the default of 4, while size from the same component is taken.
  EXPECT_FLOAT_EQ(bell->ringTime, 4);
  EXPECT_EQ(bell->size, 7);
  // Of three entries the bare 4 is dropped. The one with the bad force remains, as its other field
  // is good, so the last stroke moves up to index 1.
  ASSERT_EQ(bell->strokes.size(), 2u);
  EXPECT_EQ(bell->strokes[0].from->Name(), "Post");
  EXPECT_FLOAT_EQ(bell->strokes[1].force, 5);
  // Post alone is left, in spite of its bad scale; the broken crate and the 3 give no child.
  EXPECT_EQ(bell->transform->ChildCount(), 1);
  bell->Ring();
  // The misspelt call is left out and the one after it still works.
  EXPECT_EQ(bell->height, 4);
  // One is the missing prefab in the scene and eleven are in or below the tower: nme, TestBel,
  // ringTimme, "long", "hard", the 4 among the strokes, Rnig, Nobody, the broken crate, the 3
  // among the children and "big".
  EXPECT_EQ(log.Lines().size(), 12u);

  EXPECT_FLOAT_EQ(Resources::Load<Metal>("bronze")->density, 3);
  // Two more, for "redd" and for "dense".
  EXPECT_EQ(log.Lines().size(), 14u);

  Write("tin.material", R"({ "values": { "color": "signl", "emission": 2 } })");
  EXPECT_EQ(Resources::Load<Material>("tin")->GetFloat("emission"), 2);
  EXPECT_TRUE(
      log.Contains("line 1: \"color\": \"signl\" is not a colour; did you mean \"signal\"?"));
  Write("dusk.profile", R"({ "Blom": {}, "Bloom": {} })");
  // Blom is skipped and Bloom kept.
  EXPECT_EQ(Resources::Load<PostProcessProfile>("dusk")->settings.size(), 1u);
  EXPECT_TRUE(log.Contains("dusk.profile: line 1: There is no effect \"Blom\"; did you mean"));

  Write("texts/menu.texts",
        R"({ "language": "German", "terms": { "Menu": { "Play": ["Los"], "Quit": "Ende" } } })");
  const auto& terms = Resources::Load<TermTable>("menu")->terms;
  // Play has a list where a word is wanted, so its whole row goes rather than staying empty.
  EXPECT_THAT(terms.at("Menu"), ElementsAre(Pair("Quit", "Ende"))) << "no row is without a word";
}

/// Each is a file of its own, so that none of them is deep.
TEST_F(Content, PrefabsInPrefabsNeverUseUpTheStack) {
  // Each file holds 80 levels and then names the next, so 300 files would make 24000 levels.
  // Reading them one inside the other must stop at a limit of its own and still return what was
  // built so far.
  for (int i = 0; i < 300; ++i) {
    std::string text = Text(R"({ "prefab": "nest)", i + 1, R"(" })");
    for (int level = 0; level < 80; ++level) text = Text(R"({ "children": [)", text, "] }");
    Write(Text("nest", i, ".prefab"), text);
  }
  LogCapture log;
  EXPECT_TRUE(Resources::Load<GameObject>("nest0"));
  EXPECT_TRUE(log.Contains("Too deeply nested"));
}

TEST_F(Content, MissingShapesAndPicturesHaveStandIns) {
  LogCapture log;
  // The texture stands on the second line, so that the place told for it differs from the one told
  // for the mesh.
  Write("stone.material", R"({ "values": {
    "mainTexture": "nowhere" } })");
  Write("gate.prefab",
        R"({ "components": { "MeshRenderer": { "material": "stone", "mesh": "nowhere" } } })");
  const auto gate = world_.Spawn("gate")->GetComponent<MeshRenderer>();
  EXPECT_TRUE(gate->sharedMesh());
  // A missing texture becomes a plain magenta one, so the material can still be drawn and the gap
  // is easy to see.
  EXPECT_EQ(gate->sharedMaterial()->mainTexture(), Texture2D::Magenta());
  EXPECT_TRUE(log.Contains("assets/gate.prefab: line 1: There is no Mesh \"nowhere\""));
  EXPECT_TRUE(log.Contains("assets/stone.material: line 2: There is no Texture"));
}

TEST_F(Content, GoesWithoutWhatIsMissing) {
  LogCapture log;
  Write("tin.asset", R"({ "type": "Metal" })");
  Write("bell.prefab", R"({ "components": { "TestBell": {
    "metal": "gold",
    "coats": ["silver", "tin"], "size": 3 } } })");
  const auto bell = world_.Spawn("bell")->GetComponent<TestBell>();
  EXPECT_FALSE(bell->metal);
  // The missing silver leaves no empty entry behind; the list holds tin alone.
  EXPECT_EQ(bell->coats, std::vector{Resources::Load<Metal>("tin")});
  EXPECT_EQ(bell->size, 3);
  // One line for gold and one for silver.
  ASSERT_EQ(log.Lines().size(), 2u);
  EXPECT_THAT(log.Lines()[0].text, HasSubstr("assets/bell.prefab: line 2: There is no Metal"));
}

TEST_F(Content, KnowsWhatIsMeantWithoutItsFolders) {
  Write("machines/mole/mole.asset", R"({ "type": "Metal" })");
  // Just one letter from "mole", so the proposals below must prefer a match of the name itself to
  // a similar one.
  Write("machines/mile.asset", R"({ "type": "Metal" })");
  // Folders left out, a folder too few, a letter too many, and the ending or the root folder
  // written along: all should lead to the one asset.
  for (const char* name : {"mole", "mole/mole", "machines/mole", "moles",
                           "machines/mole/mole.asset", "assets/machines/mole/mole.asset"})
    EXPECT_THAT(Resources::WhyNone(name, typeid(Metal)), HasSubstr("mean \"machines/mole/mole\""));
  // The folders agree but the last name is nothing like the others, so no proposal is made.
  EXPECT_THAT(Resources::WhyNone("machines/mole/bell", typeid(Metal)), Not(HasSubstr("mean")));
}

TEST_F(Content, TellsWhatElseHasTheNameOfWhatIsMissing) {
  Write("coin.texture", "{}");
  Write("coin.mesh", R"({ "parts": [] })");
  // A sprite with a similar name, which must not be proposed: that "coin" exists as other kinds is
  // the better hint. The expected endings are in alphabetical order, not in that of writing.
  Write("corn.sprite", R"({ "texture": "coin" })");
  EXPECT_EQ(Resources::WhyNone("coin", typeid(Sprite)),
            "There is no Sprite \"coin\", only its .mesh, .texture");
}

TEST_F(Content, GoesWithoutWhatIsOfAnotherKind) {
  LogCapture log;
  // The name is found, but it is a Palette where the field wants a Metal, so the reference stays
  // empty and the message tells of the kind.
  Write("bronze.asset", R"({ "type": "Palette" })");
  Write("gong.prefab", R"({ "components": { "TestBell": { "metal": "bronze" } } })");
  EXPECT_FALSE(world_.Spawn("gong")->GetComponent<TestBell>()->metal);
  EXPECT_TRUE(log.Contains("line 1: \"bronze\" is no Metal"));
}

TEST_F(Content, BrokenFilesAreToldOnce) {
  LogCapture log;
  Write("gate.mesh", R"({ "parts": [{ "siz": 3 }] })");
  // Two colliders use the faulty mesh, yet its fault counts once.
  Write("gate.prefab", R"({ "children": [{ "components": { "MeshCollider": { "mesh": "gate" } } },
                                         { "components": { "MeshCollider": { "mesh": "gate" } } }] })");
  EXPECT_TRUE(Resources::Load<GameObject>("gate"));
  EXPECT_EQ(log.Lines().size(), 1u);

  Write("crate.prefab", R"({ "layer": "Defaultt" })");
  // Two prefabs nest the same faulty crate. Both load, and the log grows by one line, from one to
  // two.
  for (const char* pile : {"low", "high"}) {
    Write(Text(pile, ".prefab"), R"({ "children": [{ "prefab": "crate" }] })");
    EXPECT_TRUE(Resources::Load<GameObject>(pile));
  }
  EXPECT_EQ(log.Lines().size(), 2u);
  EXPECT_TRUE(log.Contains("assets/crate.prefab: line 1: There is no layer \"Defaultt\"; did"));

  Write("post.mesh", R"({ "parts": [{ "color": "signall" }] })");
  EXPECT_TRUE(Resources::Load<Mesh>("post"));
  EXPECT_TRUE(log.Contains("assets/post.mesh: line 1: No colour named \"signall\" in the palette"));

  Write("dusk.environment", R"({ "beamColor": "#FF8000",
    "haze": [{ "color": "hazee" }] })");
  // The unknown colour is replaced by one that the palette has, so what uses it later finds a
  // valid entry.
  EXPECT_TRUE(Palette::Has(Resources::Load<Environment>("dusk")->haze[0].color));
  EXPECT_TRUE(log.Contains("assets/dusk.environment: line 2: No colour named \"hazee\""));
}

/// One comma too few in a list of names isn't the fault of all who use them.
TEST_F(Content, WhoNamesWhatABrokenFileHasIsNotToldOf) {
  LogCapture log;
  // Palette and layers lack a comma, the bank a colon, so none of the three can be read and the
  // names in them stay unknown.
  Write("settings/Palette.asset", R"({ "type": "Palette" "colors": { "light": "#FFFFFF" } })");
  Write("settings/Layers.asset", R"({ "type": "LayerNames" "layers": { "Solid": 9 } })");
  Write("shared/bells.bank", R"({ "events" { "Bell_Rings": [] } })");
  Write("post.mesh", R"({ "parts": [{ "color": "light" }] })");
  Write("gate.prefab", R"({ "layer": "Solid", "components": {
    "Light": { "color": "light" }, "MeshCollider": { "mesh": "post" } } })");
  EXPECT_TRUE(Resources::Load<GameObject>("gate"));
  EXPECT_EQ(SoundEngine::WhyNone("Bell_Rings"), "");
  // One for each broken file. The mesh and the prefab that use "light" and "Solid" add nothing, as
  // those names may well stand in the files that couldn't be read.
  EXPECT_EQ(log.Lines().size(), 3u);
}

TEST_F(Content, FaultsThatShowLaterAreToldWithTheirPlaceToo) {
  Write("settings/bronze.asset", R"({ "type": "Metal",
    "density": -1 })");
  Write("settings/bell.asset", R"({ "like": "bronze", "color": "red" })");
  const auto bell = Resources::Load<Metal>("bell");
  LogCapture log;
  // Bell has its density from bronze, so the message must lead to the line there and not to bell.
  Resources::TellFault(*bell, "density", "It would fly away");
  Resources::TellFault(*bell, "alloyedWith", "It is too soft");
  ASSERT_EQ(log.Lines().size(), 2u);
  EXPECT_EQ(log.Lines()[0].text, "assets/settings/bronze.asset: line 2: It would fly away");
  // No file sets alloyedWith, so there is no line to tell, just the asset's own file.
  EXPECT_EQ(log.Lines()[1].text, "assets/settings/bell.asset: It is too soft");

  Write("tower.prefab", R"({ "children": [
    { "prefab": "belfry" }] })");
  Write("belfry.prefab", R"({ "name": "Belfry",
    "components": { "TestBell": {} } })");
  // Consists of nothing but another prefab, yet the root is told under the name and place of
  // spire, as that is the file to look into.
  Write("spire.prefab", R"({ "prefab": "belfry" })");
  const auto tower = Object::Instantiate(Resources::Load<GameObject>("tower"));
  const auto hung = tower->GetComponentInChildren<TestBell>();
  log.Clear();
  Log::Warning("It is cracked", hung.Get());
  Log::Warning("It leans", hung->gameObject);
  Log::Warning("It is too high", Resources::Load<GameObject>("spire").Get());
  ASSERT_EQ(log.Lines().size(), 3u);
  // A component is told with the line where it stands itself, its object with the line where that
  // begins. Both lie in belfry.prefab, although tower was instantiated.
  EXPECT_EQ(log.Lines()[0].text, "It is cracked [Belfry, assets/belfry.prefab: line 2]");
  EXPECT_EQ(log.Lines()[1].text, "It leans [Belfry, assets/belfry.prefab: line 1]");
  EXPECT_EQ(log.Lines()[2].text, "It is too high [spire, assets/spire.prefab: line 1]");
}

class Doormat : public Behaviour {
 protected:
  // Acts on a trigger alone, so without a collider set as a trigger it is expected to be told as
  // useless.
  void OnTriggerEnter(Collider& /*other*/) override {}

  TYPE(Doormat, Behaviour)
};
DESCRIBE(Doormat)

class TurningCoin : public Doormat, public ActsOnTouch {
 protected:
  // Though it has an Update as well, the missing trigger is still to be told, so the class is
  // marked with ActsOnTouch.
  void Update() override {}

  TYPE(TurningCoin, Doormat)
};
DESCRIBE(TurningCoin)

class Clapper : public Behaviour {
 public:
  PropertyId shine = "shine";  ///< of a shader
  std::vector<PropertyId> glints;
  std::vector<int> notes, lengths;
  Ref<GameObject> rope;
  Vector3 swing = Vector3::Right;
  float weight = 1, heat = 1, damp = 0;

 protected:
  // Gives no object along, so the place in the message must come from the component whose Awake is
  // running.
  void Awake() override { Log::Warning("There is no wind"); }

  TYPE(Clapper, Behaviour)
};
// A clapper needs a TestBell beside it and a value in the four named fields. A zero number or
// vector, an empty name and an empty reference count as missing, as hall.prefab tries out one by
// one.
DESCRIBE(Clapper, FIELDS(shine, glints, notes, lengths, rope, swing, weight, heat, damp),
         NEEDS(TestBell), MUST_HAVE(shine, rope, swing, weight))
AT_START(NeedsOneOf("Clapper", {"heat", "damp"}));
// These lists belong together entry by entry, so they must be equally long.
AT_START(GoTogether("Clapper", {"notes", "lengths"}));

TEST_F(Content, SlipsThatWouldOnlyDoNothingAreTold) {
  LogCapture log;
  // Plain has edge and shine, while tide exists in the other shader alone. A name can thus be
  // known to some shader and still be wrong for the material at hand.
  Write("shaders/plain.shader", "uniform vec4 edge = vec4(1, 2, 3, 4), shine;\n#pass\n");
  Write("shaders/sea.shader", "uniform float tide;\n#pass\n");
  Write("tin.material", R"({ "shader": "plain", "values": { "shine": 1, "edg": 1 } })");
  const auto tin = Resources::Load<Material>("tin");
  EXPECT_TRUE(tin->HasProperty("shine"));
  // The misspelt "edg" sets nothing, so edge keeps the default written in the shader.
  EXPECT_EQ(tin->GetVector("edge"), Vector4(1, 2, 3, 4));
  EXPECT_TRUE(log.Contains("no value \"edg\"; did you mean \"edge\"?"));

  Write("box.mesh", R"({ "parts": [{}] })");
  // The root is in order, with a trigger under its Doormat. Each child stands on a line of its own
  // and has one slip, so that the line number in a message shows which one was found.
  Write("hall.prefab", R"({ "components": { "Doormat": {}, "BoxCollider": { "isTrigger": true } },
    "children": [{ "components": { "Doormat": {}, "BoxCollider": {} } },
                 { "components": { "TurningCoin": {} } },
                 { "components": { "Clapper": { "rope": "#", "swing": [0,0,0] }, "TestBell": {} } },
                 { "components": { "Clapper": { "rope": "#" } } },
                 { "components": { "Clapper": {}, "TestBell": {} } },
                 { "components": { "Clapper": { "rope": "#", "weight": 0 }, "TestBell": {} } },
                 { "components": { "Clapper": { "rope": "#", "shine": "shin" }, "TestBell": {} } },
                 { "components": { "Clapper": { "rope": "#", "shine": "" }, "TestBell": {} } },
                 { "components": { "Clapper": { "rope": "#", "notes": [1, 2], "lengths": [1] }, "TestBell": {} } },
                 { "components": { "Clapper": { "rope": "#", "shine": "tide" }, "TestBell": {}, "MeshRenderer": { "material": "tin" } } },
                 { "components": { "Clapper": { "rope": "#", "glints": ["edge", "tide"] }, "TestBell": {}, "MeshRenderer": { "material": "tin" } } },
                 { "components": { "Clapper": { "rope": "#", "heat": 0 }, "TestBell": {} } },
                 { "components": { "MeshRenderer": { "mesh": "box" } } }] })");
  const auto hall = Resources::Load<GameObject>("hall");
  EXPECT_TRUE(log.Contains("assets/hall.prefab: line 2: Doormat does nothing without"));
  EXPECT_TRUE(log.Contains("assets/hall.prefab: line 3: TurningCoin does nothing without"));
  EXPECT_TRUE(log.Contains("assets/hall.prefab: line 4: Clapper can't do without \"swing\""));
  EXPECT_TRUE(log.Contains("assets/hall.prefab: line 5: Clapper does nothing without a TestBell"));
  EXPECT_TRUE(log.Contains("assets/hall.prefab: line 6: Clapper can't do without \"rope\""));
  EXPECT_TRUE(log.Contains("assets/hall.prefab: line 7: Clapper can't do without \"weight\""));
  EXPECT_TRUE(log.Contains("line 8: No shader has a value \"shin\"; did you mean \"shine\"?"));
  EXPECT_TRUE(log.Contains("assets/hall.prefab: line 9: Clapper can't do without \"shine\""));
  EXPECT_TRUE(log.Contains("line 10: Clapper has 1 in \"lengths\", but 2 in \"notes\""));
  // The material beside it uses plain, which has no tide, though the name itself is known.
  EXPECT_TRUE(log.Contains("line 11: Clapper changes nothing: no material there has a value"));
  // One of the two glints, edge, does exist there; a single wrong one in the list is enough.
  EXPECT_TRUE(log.Contains("line 12: Clapper changes nothing: no material there has a value"));
  // damp is 0 by default, so a heat of 0 leaves neither of the two.
  EXPECT_TRUE(log.Contains("line 13: Clapper can't do without \"heat\" or \"damp\""));
  EXPECT_TRUE(log.Contains("line 14: MeshRenderer needs a material"));
  EXPECT_EQ(log.Lines().size(), 14u);

  log.Clear();
  Write("sign.sprite", "{}");
  EXPECT_TRUE(Resources::Load<Sprite>("sign"));
  ASSERT_EQ(log.Lines().size(), 1u);
  // No line is told, as the field that is missing stands nowhere in the file.
  EXPECT_EQ(log.Lines()[0].text, "assets/sign.sprite: Sprite can't do without \"texture\"");

  log.Clear();
  Object::Instantiate(hall);
  Log::Warning("It is dark");
  // Ten children have a Clapper, and each warns in Awake whatever its slip was; the eleventh line
  // is the one logged here.
  ASSERT_EQ(log.Lines().size(), 11u);
  EXPECT_THAT(log.Lines()[0].text, HasSubstr("no wind [Clapper of "));
  EXPECT_THAT(log.Lines()[0].text, HasSubstr(", assets/hall.prefab: line 4]"));
  // Logged outside of all components, so no object and no place are added.
  EXPECT_EQ(log.Lines()[10].text, "It is dark");
}

class Witness : public Tracked {
 public:
  std::vector<std::string> notices;
  void Loaded(Ref<Scene> scene, LoadSceneMode) {
    // The total of bells awoken so far shows that a scene's Awake calls come before this notice.
    notices.push_back("loaded " + scene->name + " with " + std::to_string(TestBell::awake->size()));
  }
  void Unloaded(Ref<Scene> scene) {
    // Counts the bells still found, which shows that those of the closed scene are gone before
    // this notice comes.
    const auto left = Object::FindObjectsOfType<TestBell>().size();
    notices.push_back("unloaded " + scene->name + ", left " + std::to_string(left));
  }
};

/// Leads to another scene when its own is closed.
class TrapDoor : public Behaviour {
 protected:
  void OnDestroy() override { SceneManager::LoadSceneNow("cellar"); }

  TYPE(TrapDoor, Behaviour)
};
DESCRIBE(TrapDoor)

TEST_F(Content, LastMessagesMayLoadAnotherScene) {
  // The door stands between two other objects, so the second load starts in the midst of closing
  // the town.
  Write("scenes/town.scene", R"({ "objects": [
    { "name": "A" }, { "name": "Door", "components": { "TrapDoor": {} } }, { "name": "B" }] })");
  Write("scenes/field.scene", R"({ "objects": [{ "name": "C" }] })");
  Write("scenes/cellar.scene", R"({ "objects": [{ "name": "D" }] })");
  SceneManager::LoadSceneNow("town");
  // Closing the town makes the door load the cellar. That later request wins, so the field gives
  // way and the outer call reports failure.
  EXPECT_FALSE(SceneManager::LoadSceneNow("field"));
  EXPECT_EQ(Scene::All().size(), 1u);
  EXPECT_EQ(SceneManager::GetActiveScene()->name, "cellar");
  EXPECT_TRUE(GameObject::Find("D"));
  // D's Transform is the only component left, so nothing of the town or of a half-loaded field has
  // stayed behind.
  EXPECT_EQ(Object::ComponentCount(), 1u);
}

TEST_F(Content, ScenesComeAndGoByName) {
  Write("scenes/town.scene", R"({ "objects": [
    { "name": "A", "components": { "TestBell": { "partner": "#b" } } },
    { "name": "B", "id": "b", "components": { "TestBell": {} } } ] })");
  Write("scenes/field.scene",
        R"({ "objects": [{ "name": "C", "components": { "TestBell": {} } }] })");
  Write("scenes/bad.scene", R"({ "objcts": [{ "name": "C" }] })");
  Witness witness;
  SceneManager::sceneLoaded->Add(Bind<&Witness::Loaded>(&witness));
  SceneManager::sceneUnloaded->Add(Bind<&Witness::Unloaded>(&witness));

  SceneManager::LoadScene("town");
  // LoadScene takes effect with the next step, unlike LoadSceneNow.
  EXPECT_FALSE(SceneManager::GetSceneByName("town"));
  world_.Step();
  const auto town = SceneManager::GetActiveScene();
  EXPECT_EQ(town->name, "town");
  EXPECT_THAT(*TestBell::awake, ElementsAre("A", "B"));
  EXPECT_EQ(GameObject::Find("A")->GetComponent<TestBell>()->partner->Name(), "B");

  {
    LogCapture log;
    EXPECT_FALSE(SceneManager::LoadSceneNow("bad"));
    EXPECT_FALSE(SceneManager::LoadSceneNow("nowhere"));
    EXPECT_TRUE(log.Contains("assets/scenes/bad.scene: line 1: "));
    EXPECT_TRUE(log.Contains("There is no scene \"nowhere\""));
    // A scene with a fault in its file and one that doesn't exist both fail before the current
    // scene is closed.
    EXPECT_TRUE(town);
  }

  const auto loading = SceneManager::LoadSceneAsync("field", LoadSceneMode::Additive);
  loading->allowSceneActivation = false;
  // A second is ample time for loading, so it is the switched-off activation that keeps progress
  // at 0.9 and C out of the world.
  world_.Run(1);
  EXPECT_FLOAT_EQ(loading->progress, 0.9f);
  EXPECT_FALSE(GameObject::Find("C"));
  loading->allowSceneActivation = true;
  world_.Step();
  EXPECT_TRUE(loading->isDone);
  EXPECT_EQ(GameObject::Find("C")->GetScene()->name, "field");
  // An additive scene joins the others without becoming the active one.
  EXPECT_EQ(SceneManager::GetActiveScene(), town);

  SceneManager::UnloadSceneAsync(town);
  world_.Step();
  // The reference turns empty as soon as the scene is gone, and the one that is left becomes
  // active.
  EXPECT_FALSE(town);
  EXPECT_EQ(SceneManager::GetActiveScene()->name, "field");
  SceneManager::LoadScene("town");
  world_.Step();
  EXPECT_EQ(Scene::All().size(), 1u);
  // A and B make 2, C makes 3, and the second visit to the town adds two more bells for 5. After
  // the town closes C is the one bell left. A plain load closes the old scene before the new one
  // is announced, and the two failed loads give no notice.
  EXPECT_THAT(witness.notices,
              ElementsAre("loaded town with 2", "loaded field with 3", "unloaded town, left 1",
                          "unloaded field, left 0", "loaded town with 5"));
}

}  // namespace
}  // namespace engine
