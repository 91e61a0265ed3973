/*
 * Runs command lines against two small components and checks what they print, change or refuse,
 * then does the same through the console with typed keys. DESCRIBE and its kin publish fields,
 * calls and statics, and RunCommand, CompleteCommand and FindCommands look them up by name. A
 * command on an object needs one in the test's World. The console test feeds InputEvents and steps
 * the world, so that each key meets a frame.
 */
#include "engine/services/Console.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/input/Input.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/Describe.h"
#include "engine/services/CommandLine.h"

namespace engine {
namespace {

enum class Mood { Calm, Cross };
ENUM(Mood, Calm, Cross)

struct Perch {
  std::string wood;
  float height = 1;
};
RECORD(Perch, wood, height)

struct Parrot : Behaviour {
  static inline Static<bool> allSilent;
  // A plain static: it keeps the 1.5 that a command gives it until the process ends.
  static inline float pitch = 1;
  static int Count(int first, int second) { return first + second; }

  Vector3 colour;
  Mood mood = Mood::Calm;
  std::vector<std::string> songs;
  Perch perch;
  std::vector<Vector3> nests;
  std::string Say(const std::string& words, int times) {
    // Lets the tests see that what a call throws reaches whoever ran the command.
    if (times < 0) throw std::out_of_range("It can't unsay anything");
    std::string said;
    while (times--) said += words;
    return said;
  }
  void SetMood(Mood now) { mood = now; }
  void Fly() {}
  TYPE(Parrot, Behaviour)
};
DESCRIBE(Parrot, FIELDS(colour, mood, songs, perch, nests), CALLS(Say, SetMood, Fly, Count),
         STATICS(allSilent, pitch))

struct Gull : Behaviour {
  void Fly() {}
  void Count() {}
  TYPE(Gull, Behaviour)
};
DESCRIBE(Gull, CALLS(Fly, Count))

TEST(CommandLine, CallsAndSetsByName) {
  World world;
  const auto parrot = world.Create<Parrot>();
  struct Case {
    const char* line;
    const char* printed;
  };
  // The lines run in order on one parrot and build on each other: mood prints Cross because
  // SetMood ran just before, and allSilent is false until the next line turns it on. Infinity is
  // written as a string, as JSON has no number for it.
  for (const auto& [line, printed] : {
           Case{"Say \"oh no\" 2", "oh nooh no"},
           {"  parrot.say hi 1 ", "hi"},
           {"Say \"\" 3", ""},
           {"Count 2 40", "42"},
           {"SetMood Cross", ""},
           {"Parrot.mood", "Parrot.mood = \"Cross\""},
           {"Parrot.colour [3,2,1]", "Parrot.colour = [3,2,1]"},
           {"Parrot.colour 1,0.5,-2", "Parrot.colour = [1,0.5,-2]"},
           {"Parrot.songs dawn,dusk", "Parrot.songs = [\"dawn\",\"dusk\"]"},
           {"Parrot.songs [\"noon\",\"rain\"]", "Parrot.songs = [\"noon\",\"rain\"]"},
           {"Parrot.songs []", "Parrot.songs = []"},
           {"Parrot.nests []", "Parrot.nests = []"},
           {"Parrot.perch {\"wood\":\"old oak\",\"height\":\"Infinity\"}",
            "Parrot.perch = {\"wood\":\"old oak\",\"height\":\"Infinity\"}"},
           {"Say \"[a] \" 1", "[a] "},
           {"allSilent", "Parrot.allSilent = false"},
           {"allsilent ON", "Parrot.allSilent = true"},
           {"pitch Infinity", "Parrot.pitch = \"Infinity\""},
           {"pitch 1.5", "Parrot.pitch = 1.5"},
           {"", ""},
       })
    EXPECT_EQ(RunCommand(line), printed) << line;
  EXPECT_EQ(parrot->colour, Vector3(1, 0.5f, -2));
  EXPECT_TRUE(*Parrot::allSilent);
}

TEST(CommandLine, SaysWhatIsWrong) {
  World world;
  world.Create<Parrot>();
  struct Case {
    const char* line;
    const char* words;
  };
  // Each line must throw, and the message must contain the words beside it: "Parrot.colour 1 2 3"
  // has to be answered with 1,2,3.
  for (const auto& [line, words] : {
           Case{"Sing", "Sing"},
           {"Parrot.Sing", "Parrot.Sing"},
           {"cuont 1 2", "did you mean \"Count\""},
           {"Fly", "Gull.Fly, Parrot.Fly"},
           {"Gull.Fly", "no Gull"},
           {"Say hi", "2 arguments: word number"},
           {"Say hi often", "often"},
           {"Say \"hi 2", "quote"},
           {"Say hi -1", "unsay"},
           {"SetMood sad", "sad"},
           {"allSilent maybe", "maybe"},
           {"Parrot.colour 1,2", "3"},
           {"Parrot.colour 1 2 3", "1,2,3"},
           {"Parrot.songs dawn dusk", "word,word"},
       }) {
    try {
      RunCommand(line);
      // Reached only if the line ran without an exception; it notes the failure and lets the other
      // lines run.
      ADD_FAILURE() << line;
    } catch (const std::exception& error) {
      EXPECT_NE(std::string_view(error.what()).find(words), std::string_view::npos) << error.what();
    }
  }
}

TEST(CommandLine, FindsWhoIsMeant) {
  World world;
  const auto asleep = world.Create<Parrot>();
  // The sleeping parrot is the oldest, so a command that took the first one made would change it.
  asleep->gameObject->SetActive(false);
  const auto first = world.Create<Parrot>(), second = world.Create<Parrot>();
  second->gameObject->SetName("Perch");
  RunCommand("Parrot.colour 1,1,1");
  // The name before the colon picks the object, whatever its case.
  RunCommand("perch:Parrot.colour 2,2,2");
  EXPECT_EQ(asleep->colour, Vector3::Zero);
  EXPECT_EQ(first->colour, Vector3::One);
  EXPECT_EQ(second->colour, Vector3::One * 2);
  EXPECT_THROW(RunCommand("Nest:Parrot.colour 3,3,3"), std::runtime_error);
}

// There is no World here, so names come from the descriptions alone, and Fly, which needs an
// object, is not offered for an empty line.
TEST(CommandLine, KnowsWhatMayComeNext) {
  const auto completes = [](std::string_view begin, const char* whole) {
    const auto all = CompleteCommand(begin);
    // Exactly one, so a name that is offered twice fails as well.
    return std::count(all.begin(), all.end(), whole) == 1;
  };
  EXPECT_TRUE(completes("alls", "allSilent"));
  EXPECT_TRUE(completes("parr", "Parrot."));
  EXPECT_TRUE(completes("parrot.col", "Parrot.colour"));
  EXPECT_TRUE(completes("Perch:parrot.s", "Perch:Parrot.Say"));
  EXPECT_FALSE(completes("", "Fly")) << "it needs a bird";
  EXPECT_TRUE(CompleteCommand("Parrot.x").empty());
  EXPECT_EQ(FindCommands("llsil"), std::vector<std::string>{"allSilent on|off"});
}

TEST(Console, OpensByItsKeyAndRunsWhatIsTyped) {
  // Declared before the world, so it outlives the console that is bound to it.
  struct Listener : Tracked {
    void Count() { ++opened; }
    int opened = 0;
  } listener;
  World world;
  EXPECT_FALSE(Console::Instance());
  const auto parrot = world.Create<Parrot>();
  const auto console = world.Create<Console>();
  console->Opened.Add(Bind<&Listener::Count>(&listener));
  EXPECT_EQ(Console::Instance(), console);

  // Text and key arrive in the same frame, so the text must be in the line before Return runs it.
  // The release gets a frame of its own, and the next press counts as new.
  auto type = [&](std::string_view text, KeyCode key) {
    InputEvents::Type(text);
    InputEvents::Press(key);
    world.Step();
    InputEvents::Release(key);
    world.Step();
  };
  type("`", console->toggleKey);
  EXPECT_TRUE(console->IsOpen());
  LogCapture log;
  // The backspace takes the x away again. A backtick left in the line from opening would spoil the
  // command too.
  type("SetMood Crossx\b", KeyCode::Return);
  EXPECT_EQ(parrot->mood, Mood::Cross);
  type("Say hi -1", KeyCode::Return);
  EXPECT_TRUE(log.Contains("It can't unsay anything"));
  type("help ", KeyCode::Return);
  EXPECT_TRUE(log.Contains("Help door")) << "and no complaint";
  // Tab must complete this to Parrot.mood and leave a gap, or Calm would stick to the name.
  type("parrot.mo", KeyCode::Tab);
  type("Calm", KeyCode::Return);
  EXPECT_EQ(parrot->mood, Mood::Calm);
  for (const KeyCode key : {KeyCode::P, KeyCode::Mouse0}) {
    InputEvents::Press(key);
    world.Step();
    EXPECT_FALSE(Input::GetKey(key)) << "neither a letter nor a click pushes anybody over";
    InputEvents::Release(key);
  }
  type("", console->toggleKey);
  EXPECT_FALSE(console->IsOpen());
  world.Step();
  InputEvents::Press(KeyCode::P);
  world.Step();
  EXPECT_TRUE(Input::GetKey(KeyCode::P));
  // Closing must not count as opening.
  EXPECT_EQ(listener.opened, 1);

  console->SetOpen(true);
  // Down and up before a single step, and still the console must notice. It stays open for that
  // frame and closes in the next.
  InputEvents::Press(KeyCode::Escape);
  InputEvents::Release(KeyCode::Escape);  // within a long frame
  world.Step();
  EXPECT_TRUE(console->IsOpen()) << "or the same press opens a menu";
  world.Step();
  EXPECT_FALSE(console->IsOpen());
}

}  // namespace
}  // namespace engine
