/*
 * Checks a text format that fills the described fields of a component. A type line names the
 * class, and the lines after it give a field and its value. Reading collects entries in a
 * TextDataSet, and Apply then puts them into a component; writing saves either a whole component
 * or what has changed since a Capture.
 */
#include "halvorn/core/profiles/TextDataSet.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"

namespace halvorn {
namespace {

class Kite : public Behaviour {
 public:
  float lift = 1;
  int tails = 2;
  bool flies = false;
  std::string motto = "up";
  Vector2 size{1, 2};
  Vector3 wind{1, 2, 3};
  Vector4 tint{1, 2, 3, 4};
  std::vector<int> colours;

  TYPE(Kite, Behaviour)
};
DESCRIBE(Kite, FIELDS(lift, tails, flies, motto, size, wind, tint, colours))

class BigKite : public Kite {
  TYPE(BigKite, Kite)
};
DESCRIBE(BigKite)

class Cord : public Behaviour {
 public:
  float lift = 1;  ///< another one than a kite's

  TYPE(Cord, Behaviour)
};
DESCRIBE(Cord, FIELDS(lift))

struct TextDataSetTest : testing::Test {
  bool Read(const std::string& text) {
    TextAsset asset;
    asset.SetName("kite");
    asset.text = text;
    return set.ReadFromAsset(asset);
  }

  World world;
  LogCapture log;
  TextDataSet set;
};

// Commas may group thousands, a later line for the same field wins, and TRUE may be in capitals. A
// comment inside a text value vanishes with the blanks around it, leaving one: "go higher".
TEST_F(TextDataSetTest, ReadsEveryKindOfValue) {
  EXPECT_TRUE(
      Read("\r\n  /* a comment\n over lines */ type Kite // its class\n"
           "lift 1,000.5\r\ntails +7\n tails 8\nflies TRUE\nmotto  go   /* now */ higher  \n"
           "size 1e1 .5//\nwind 4 -5 6\ntint 0 0 0 1"));
  const auto kite = world.Create<Kite>();
  EXPECT_TRUE(set.Apply(kite));
  EXPECT_EQ(kite->lift, 1000.5f);
  EXPECT_EQ(kite->tails, 8);
  EXPECT_TRUE(kite->flies);
  EXPECT_EQ(kite->motto, "go higher");
  EXPECT_EQ(kite->size, Vector2(10, 0.5f));
  EXPECT_EQ(kite->wind, Vector3(4, -5, 6));
  EXPECT_EQ(kite->tint, Vector4(0, 0, 0, 1));
  EXPECT_TRUE(log.Lines().empty());
  // A derived class is refused too, although a BigKite has all the fields of a Kite.
  EXPECT_FALSE(set.Apply(world.Create<BigKite>()));
  EXPECT_TRUE(log.Contains("don't fit BigKite"));
}

TEST_F(TextDataSetTest, ReportsWrongLinesAndGoesOn) {
  TextDataSet::relocatedFields->emplace("Kite.pull", TextDataSet::Relocation{"Kite", "lift"});
  // The wrong line always stands second, between the type and a good line. It must cost exactly
  // one message, while the reading succeeds and still takes the motto after it.
  const struct {
    const char *line, *message;
  } kCases[] = {
      {"lift", "lift takes 1 value"},
      {"lift high", "lift can't be high"},
      {"lift 0,5", "lift can't be 0,5"},
      {"lift 1 2", "lift takes 1 value"},
      {"tails 1.5", "tails can't be 1.5"},
      {"flies maybe", "flies can't be maybe"},
      {"wind 1 2", "wind takes 3 values"},
      {"wind 1 x 2", "wind can't be 1 x 2"},
      {"tials 3", "Kite has no field tials; did you mean \"tails\"?"},
      {"pull 3", "Kite.pull is now Kite.lift"},
      {"colours 1", "colours can't be changed by a text"},
  };
  for (const auto& it : kCases) {
    log.Clear();
    set = {};
    EXPECT_TRUE(Read(Text("type Kite\n", it.line, "\nmotto on")));
    EXPECT_TRUE(log.Contains(Text("kite, line 2: ", it.message))) << it.line;
    EXPECT_EQ(log.Lines().size(), 1u) << it.line;
    EXPECT_TRUE(set.FindEntry("motto"));
  }
  EXPECT_TRUE(Read("type Kite\n/* never closed"));
  // The set wasn't emptied, so it still knows its type from the text before and needs no type
  // line. The comment left open there doesn't reach into this text.
  EXPECT_TRUE(Read("lift 2"));
  EXPECT_TRUE(set.FindEntry("lift"));
}

// The result is the number of entries that stay. Cord has a lift of the same type, yet the entry
// goes, since it was read for a Kite.
TEST_F(TextDataSetTest, KeepsOnlyWhatSuitsTheClass) {
  Read("type Kite\nlift 2\ntails 3");
  EXPECT_EQ(set.PruneEntries(*world.Create<Kite>()), 2);
  EXPECT_EQ(*set.FindFieldType("tails")->type, typeid(int));
  EXPECT_EQ(set.PruneEntries(*world.Create<Cord>()), 0);
  EXPECT_FALSE(set.FindFieldType("tails"));
}

TEST_F(TextDataSetTest, NeedsItsTypeFirst) {
  EXPECT_FALSE(Read("lift 2\ntype Kite"));
  EXPECT_FALSE(Read("type BigKiet"));
  EXPECT_TRUE(log.Contains("no class BigKiet; did you mean \"BigKite\"?"));
  EXPECT_TRUE(set.entries.empty());
}

TEST_F(TextDataSetTest, WritesWhatItReadsBack) {
  const std::string all = Application::persistentDataPath() + "/all.txt",
                    changes = Application::persistentDataPath() + "/changes.txt";
  const auto kite = world.Create<Kite>();
  TextDataSet before;
  before.Capture(*kite);
  kite->lift = 0.1f;
  kite->flies = true;
  kite->wind = {0.1f, 1e-9f, -Mathf::kInfinity};
  // The folder must not hold this file yet: the writer returns a message instead of replacing one,
  // as the third call shows. An empty result means success.
  EXPECT_EQ(TextDataSet::WriteComponentToFile(*kite, all), "");
  EXPECT_EQ(TextDataSet::WriteChangesToFile(before, *kite, changes), "");
  EXPECT_EQ(TextDataSet::WriteComponentToFile(*kite, all), "all.txt exists already");

  EXPECT_TRUE(set.ReadFromFile(all));
  const auto copy = world.Create<Kite>();
  set.Apply(copy);
  EXPECT_EQ(copy->lift, 0.1f);
  EXPECT_EQ(copy->wind.y, 1e-9f);
  EXPECT_EQ(copy->wind.z, -Mathf::kInfinity);
  EXPECT_EQ(copy->motto, "up");
  set = {};
  EXPECT_TRUE(set.ReadFromFile(changes));
  // Just lift, flies and wind differ from what was captured.
  EXPECT_EQ(set.entries.size(), 3u);
  EXPECT_TRUE(log.Lines().empty());
}

}  // namespace
}  // namespace halvorn
