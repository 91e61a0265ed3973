/*
 * Checks meshes built from JSON recipes by measuring them instead of comparing stored vertices.
 * Inline recipes pass through Parts and BuildMesh, then three helpers look for gaps, wrong turning
 * and wrong normals. The other tests write asset files and load them through Resources, so links
 * between meshes, palettes and textures take part. Recipes that cannot be built must give no mesh
 * and a message in a LogCapture made before the load.
 */
#include "engine/graphics/shapes/recipes/MeshRecipe.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <map>

#include "engine/base/Log.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"
#include "tests/engine/Content.h"

namespace engine {
namespace {

using Edge = std::pair<std::array<float, 3>, std::array<float, 3>>;

/// Counts edges that don't have exactly one neighbour running the other way.
int OpenEdges(const Mesh& mesh) {
  // Each side of a triangle adds one to its own entry and takes one from the reverse. Where two
  // triangles meet these cancel; a side without a neighbour leaves +1 and -1, so it counts twice.
  std::map<Edge, int> balance;
  // Edges are matched by place, not index, because corners at one place may be separate vertices
  // with different normals.
  const auto key = [](Vector3 v) { return std::array{v.x + 0.f, v.y + 0.f, v.z + 0.f}; };
  const auto& indices = mesh.Triangles();
  for (std::size_t i = 0; i < indices.size(); ++i) {
    const Vector3 from = mesh.vertices[indices[i]];
    const Vector3 to = mesh.vertices[indices[i % 3 == 2 ? i - 2 : i + 1]];
    // A side whose ends coincide raises and lowers the same entry, so collapsed triangles do not
    // look like gaps.
    ++balance[{key(from), key(to)}];
    --balance[{key(to), key(from)}];
  }
  return static_cast<int>(
      std::ranges::count_if(balance, [](const auto& entry) { return entry.second != 0; }));
}

/// Positive when the triangles show their front outside.
float Volume(const Mesh& mesh) {
  const auto& indices = mesh.Triangles();
  // Sums signed tetrahedra between the origin and the triangles. On a closed body the parts
  // outside it cancel, wherever the origin lies; one turned inside out gives the same number below
  // zero.
  double volume = 0;
  for (std::size_t i = 0; i < indices.size(); i += 3)
    volume +=
        Vector3::Dot(mesh.vertices[indices[i]],
                     Vector3::Cross(mesh.vertices[indices[i + 1]], mesh.vertices[indices[i + 2]])) /
        6;
  return static_cast<float>(volume);
}

/// Triangles whose normal does not fit the way they turn.
int WrongNormals(const Mesh& mesh) {
  const auto& indices = mesh.Triangles();
  int wrong = 0;
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    const Vector3 a = mesh.vertices[indices[i]];
    const Vector3 across =
        Vector3::Cross(mesh.vertices[indices[i + 1]] - a, mesh.vertices[indices[i + 2]] - a);
    // The cross product is as long as twice the area; slivers are passed over because their
    // direction is mostly rounding error. Unit normals fail beyond about 26 degrees, where the
    // cosine drops to 0.9.
    if (across.Magnitude() > 1e-4f)
      wrong += Vector3::Dot(across.Normalized(), mesh.normals[indices[i]]) < 0.9f;
  }
  return wrong;
}

std::vector<MeshPart> Parts(const char* text) { return FromJsonText<std::vector<MeshPart>>(text); }

TEST(MeshRecipe, EveryShapeIsAClosedBodyWithItsFrontOutside) {
  // The volumes can be worked out by hand. Four stairs, each 4 wide and 1 deep, rise by 0.5: 4 *
  // (0.5 + 1 + 1.5 + 2) = 20. The tube tapering to nothing is a cone: pi * 0.25 * 3 / 3 = 0.785.
  // The last recipe has 3 repeats, mirrored to 12, at twice the height: 24.
  const struct {
    const char* recipe;
    float volume;
  } cases[] = {
      {R"([{"size": [2, 3, 4]}])", 24},
      {R"([{"size": [2, 3, 4], "bevel": 0.2}])", 23.32f},
      {R"([{"shape": "Disc", "size": [2, 2, 1]}])", 3.137f},
      {R"([{"shape": "Disc", "size": [2, 2, 1], "bevel": 0.1}])", 3.07f},
      // A ring, a half disc, and an arch whose opening reaches below its foot.
      {R"([{"shape": "Disc", "size": [4, 4, 1], "bevel": 0.1, "cuts": [{"size": [2, 2]}]}])", 9.2f},
      {R"([{"shape": "Disc", "size": [8, 8, 1.2], "bevel": 0.3,
            "cuts": [{"shape": "Box", "size": [9, 9], "at": [0, -4.5]}]}])",
       28.1f},
      {R"([{"size": [10, 6, 2], "bevel": 0.2, "cuts": [{"size": [6, 8], "at": [0, -3]}]}])", 80.8f},
      {R"([{"size": [9, 3, 1], "cuts": [{"size": [2, 2], "at": [-3, 0]}, {"size": [2, 2]},
                                        {"shape": "Box", "size": [1, 1], "at": [3, 0]}]}])",
       19.73f},
      {R"([{"shape": "Slab", "size": [0, 0, 2], "bevel": 0.1,
            "outline": [[0, 0], [3, 0], [3, 1], [1, 1], [1, 3], [0, 3]]}])",
       9.83f},
      {R"([{"shape": "Stairs", "size": [4, 2, 4], "steps": 4}])", 20},
      {R"([{"shape": "Stairs", "size": [4, 2, 4], "steps": 4, "bevel": 0.1}])", 19.8f},
      {R"([{"shape": "Lathe", "outline": [[1, 0], [1, 1], [0.5, 2]]}])", 4.97f},
      {R"([{"shape": "Lathe", "outline": [[0, 0], [1, 1], [0, 2]], "sides": 6, "bevel": 0.1}])",
       1.7f},
      // With round corners, and parts of rings.
      {R"([{"size": [4, 2, 1], "round": 1, "bevel": 0.1}])", 7.03f},
      {R"([{"size": [6, 4, 1], "cuts": [{"shape": "Box", "size": [4, 2], "round": 0.5}]}])", 16.2f},
      {R"([{"shape": "Disc", "size": [4, 4, 1], "from": 30, "to": 120, "cuts": [{"size": [2, 2]}]}])",
       2.356f},
      {R"([{"shape": "Lathe", "outline": [[1, 0], [2, 0], [2, 1], [1, 1], [1, 0]], "from": 0,
            "to": 90, "bevel": 0.1}])",
       2.33f},
      {R"([{"shape": "Lathe", "outline": [[1, 0], [1, 1], [2, 1], [2, 0], [1, 0]], "from": 0,
            "to": 90, "bevel": 0.1}])",
       2.33f},
      {R"([{"shape": "Lathe", "outline": [[1, 0], [1, 2]], "round": 0.5, "from": -90, "to": 90}])",
       3.14f},
      {R"([{"shape": "Tube", "size": [1, 1, 0], "path": [[0, 0, 0], [0, 0, 3], [0, 2, 5]]}])",
       4.4f},
      {R"([{"shape": "Tube", "size": [1, 1, 0], "path": [[0, 0, 0], [0, 3, 0]], "taper": 0}])",
       0.785f},
      {R"([{"shape": "Band", "size": [2, 0.5, 0], "path": [[0, 0, 0], [3, 0, 3], [0, 0, 9]],
            "smooth": 12, "bevel": 0.1}])",
       10.9f},
      {R"([{"parts": [{"size": [1, 1, 1], "at": [3, 0, 0], "repeat": 3, "stepTurn": [0, 30, 0]}],
            "mirror": "xz", "scale": [1, 2, 1], "turn": [0, 10, 0]}])",
       24},
  };
  for (const auto& [recipe, volume] : cases) {
    SCOPED_TRACE(recipe);
    Mesh mesh;
    ASSERT_NO_THROW(BuildMesh(mesh, Parts(recipe)));
    EXPECT_EQ(mesh.Fault(), "");
    EXPECT_EQ(OpenEdges(mesh), 0);
    EXPECT_EQ(WrongNormals(mesh), 0);
    EXPECT_NEAR(Volume(mesh), volume, volume * 0.01f);
  }
}

class MeshFile : public Content {};

TEST_F(MeshFile, TakesItsColoursFromThePaletteInTheKeyInUse) {
  Write("settings/Palette.asset",
        R"({ "type": "Palette", "colors": { "wall": "#FF0000", "deep": "#000000" },
             "keys": { "sea": { "wall": "#0000FF" } } })");
  Write("gate.mesh", R"({ "parts": [{ "color": "wall" }] })");
  const Ref<Mesh> gate = Resources::Load<Mesh>("gate");
  ASSERT_TRUE(gate);
  EXPECT_EQ(gate->colors[0], Color32(255, 0, 0));

  // Remembered before the key changes, as new colours must reach the vertices without counting as
  // a new shape.
  const auto shape = gate->ShapeVersion();
  Palette::UseKey("sea");
  EXPECT_EQ(gate->colors[0], Color32(0, 0, 255));
  EXPECT_EQ(gate->ShapeVersion(), shape) << "what it is made of would be worked out anew";
  EXPECT_EQ(Palette::Find("deep"), Color::Black);  // the key leaves it as it is

  Palette::UseKey("");
  Write("lamp.prefab", R"({ "components": { "Light": { "color": "wall" } } })");
  Write("glow.material", R"({ "shader": "lit", "values": { "color": ["wall", 0.5] } })");
  const Ref<Light> lamp = Resources::Load<GameObject>("lamp")->GetComponent<Light>();
  // Copied while wall is still red: the copy has to take over the link to the palette, not just
  // the colour of the moment.
  const Ref<Light> hanging = Object::Instantiate(lamp);
  const auto glow = Resources::Load<Material>("glow");
  EXPECT_EQ(lamp->color, Color::Red);
  const KeptColor kept = lamp->color;
  Palette::UseKey("sea");
  EXPECT_EQ(kept.Now(), Color::Blue);
  EXPECT_EQ(lamp->color, Color::Blue);
  EXPECT_EQ(hanging->color, Color::Blue);
  EXPECT_EQ(glow->color(), Color(0, 0, 1, 0.5f));
}

// Colour and slot given where a mesh is used are defaults for parts that have none. The first part
// of eye keeps its green and goes to slot 1; the second keeps slot 2 and becomes red. Added up,
// its slots would give 3 and a fourth sub-mesh.
TEST_F(MeshFile, UsesOtherMeshesAndGivesPartsMaterialsOfTheirOwn) {
  Write("eye.mesh", R"({ "parts": [{ "color": "#00FF00" }, { "slot": 2 }] })");
  Write("machine.mesh",
        R"({ "parts": [{}, { "use": "eye", "at": [5, 0, 0], "color": "#FF0000", "slot": 1 }] })");
  const Ref<Mesh> machine = Resources::Load<Mesh>("machine");
  ASSERT_TRUE(machine);
  EXPECT_EQ(machine->bounds.Max(), Vector3(5.5f, 0.5f, 0.5f));
  ASSERT_EQ(machine->SubMeshCount(), 3);
  const auto colorIn = [&](int slot) { return machine->colors[machine->Triangles(slot)[0]]; };
  EXPECT_EQ(colorIn(0), Color32(255, 255, 255));
  EXPECT_EQ(colorIn(1), Color32(0, 255, 0));
  EXPECT_EQ(colorIn(2), Color32(255, 0, 0));

  LogCapture log;
  Write("snake.mesh", R"({ "parts": [{ "use": "snake" }] })");
  EXPECT_FALSE(Resources::Load<Mesh>("snake"));
  EXPECT_TRUE(log.Contains("it uses this one"));
}

// If the sign fills the width, 8 pixels make one unit. Pixel (12, 8) is then near x = 0.56, where
// the blue box stands behind the red one, and (8, 1) is near y = -0.81, beyond the half height of
// 0.5. Turned by 90 degrees the sign covers (8, 1) and leaves (1, 8) free.
TEST_F(MeshFile, IsPaintedAsAnIcon) {
  Write("sign.mesh", R"({ "parts": [{ "size": [2, 1, 1], "color": "#FF0000", "glow": 1 },
                                    { "size": [1, 1, 1], "at": [0.5, 0, 1], "color": "#0000FF" }] })");
  Write("icon.texture",
        R"({ "size": [16, 16], "layers": [{ "pattern": "Picture", "mesh": "sign" }] })");
  Write("mark.texture", R"({ "size": [16, 16], "layers": [
          { "pattern": "Outline", "mesh": "sign", "colors": ["#00FF00"], "turn": [0, 0, 90] }] })");
  const auto icon = Resources::Load<Texture2D>("icon"), mark = Resources::Load<Texture2D>("mark");
  EXPECT_EQ(icon->GetPixel(12, 8), Color::Red);  // what is behind stays hidden
  EXPECT_EQ(icon->GetPixel(8, 1).a, 0);
  EXPECT_EQ(mark->GetPixel(8, 1), Color::Green);
  EXPECT_EQ(mark->GetPixel(1, 8).a, 0);
}

TEST_F(MeshFile, BlendsToItsShapes) {
  Write("lid.mesh", R"({ "parts": [{ "scale": [1, 0.01, 1] }, { "at": [5, 0, 0] }], "shapes": {
    "Shut": [{ "at": [0, 2, 0] }, { "at": [5, 0, 0] }] } })");
  const Ref<Mesh> lid = Resources::Load<Mesh>("lid");
  ASSERT_TRUE(lid);
  ASSERT_EQ(lid->blendShapes.size(), 1u);
  EXPECT_EQ(lid->blendShapes[0].name, "Shut");
  float top = 0;
  for (std::size_t i = 0; i < lid->vertices.size(); ++i) {
    // Blend shapes hold the way from the place at rest. The first part ends at x = 0.5 and the
    // second starts at 4.5, so x < 2 tells them apart.
    const Vector3 place = lid->vertices[i], way = lid->blendShapes[0].vertices[i];
    EXPECT_TRUE(place.x < 2 || way == Vector3::Zero);
    top = std::max(top, (place + way).y);
  }
  EXPECT_NEAR(top, 2.5f, 0.001f);

  Write("odd.mesh", R"({ "parts": [{}], "shapes": { "Shut": [{}, {}] } })");
  LogCapture log;
  EXPECT_FALSE(Resources::Load<Mesh>("odd"));
  EXPECT_TRUE(log.Contains("\"Shut\" has other parts"));
}

TEST_F(MeshFile, SaysWhatCannotBeBuilt) {
  // Each case passes one limit. A bevel of 0.6 is more than half of a side of 1; a height of 0.2
  // has no room for 0.2 from above and below; a hole of 0.8 leaves walls of 0.1, too thin for
  // bevels of 0.1 on both faces.
  const struct {
    const char *recipe, *fault;
  } cases[] = {
      {R"([{ "size": [1, 1, 1], "bevel": 0.6 }])", "part 1: the bevel is as deep as the part"},
      {R"([{}, { "parts": [{},
        { "size": [1, 0.2, 1], "bevel": 0.2 }] }])",
       "line 2: part 2: the bevel is too wide"},
      {R"([{ "bevel": 0.1, "cuts": [{ "size": [0.8, 0.8] }] }])", "too wide for its hole"},
      {R"([{},
        { "use": "nowhere" }])",
       "line 2: There is no Mesh \"nowhere\""},
      {R"([{ "shape": "Slab" }])", "a slab needs three points or more"},
      {R"([{ "shape": "Lathe", "sides": 1000000000 }])", "go up to 1000"},
      {R"([{ "scale": [1e30, 1, 1] }])", "too large"},
      {R"([{ "repeat": 1000, "parts": [{ "repeat": 1000, "step": [2, 0, 0] }] }])",
       "up to 1000000 triangles"},
      {R"([{ "shape": "Tube", "path": [[0, 0, 0], [0, 1, 0]], "smooth": 1000, "sides": 1000 }])",
       "too long"},
      {R"([{ "mirror": "xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx" }])", "mirror takes"},
      {R"([{ "cuts": [{ "shape": "Stairs" }] }])", "only a Box, a Disc or a Slab"},
  };
  for (const auto& [recipe, fault] : cases) {
    // Nothing put before the recipe contains a line break, so the line numbers expected in the
    // messages are those within the recipe.
    Write("broken.mesh", Text(R"({ "parts": )", recipe, "}"));
    // A new capture in each round keeps a message of an earlier case from passing for this one.
    LogCapture log;
    EXPECT_FALSE(Resources::Load<Mesh>("broken"));
    EXPECT_TRUE(log.Contains(fault)) << fault;
    Frame::Reset();
  }
}

}  // namespace
}  // namespace engine
