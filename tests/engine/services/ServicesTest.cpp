/*
 * Tests the services around a game: texts, preferences, achievements, the browser, feedback
 * reports and video. Several tests break something outside the program, such as a file, a folder
 * or an environment variable, and check that the service throws, logs or carries on. Where the log
 * is checked, LogCapture is made before the step that writes to it. Environment variables belong
 * to the whole process, so the tests leave PATH as it was and LC_ALL at C.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Preferences.h"
#include "engine/services/Browser.h"
#include "engine/services/FeedbackForm.h"
#include "engine/services/Localization.h"
#include "engine/services/SteamClient.h"
#include "engine/services/VideoPlayer.h"

namespace engine {
namespace {

TEST(LanguageSource, FallsBackFromLanguageToLanguage) {
  TermTable english, german, bavarian;
  english.language = "English";
  english.terms = {{"Menu", {{"Play", "Play"}, {"Quit", "Quit"}, {"Rest", "Rest"}}}};
  german.language = "German";
  german.fallback = "English";
  german.terms = {{"Menu", {{"Play", "Spielen"}, {"Quit", "Beenden"}}}};
  bavarian.language = "Bavarian";
  bavarian.fallback = "German";
  bavarian.terms = {{"Menu", {{"Quit", "Pfiat di"}}}};
  LanguageSource source;
  // Bavarian is added before the languages it falls back to, so Add can't demand that they are
  // known yet.
  for (const TermTable* table : {&bavarian, &english, &german}) source.Add(*table);

  EXPECT_EQ(source.Languages()[0], "English");
  EXPECT_EQ(source.Translate("Menu/Quit", "Bavarian"), "Pfiat di");
  EXPECT_EQ(source.Translate("Menu/Play", "Bavarian"), "Spielen");
  // Goes two steps: neither Bavarian nor German has Rest, so the text comes from English.
  EXPECT_EQ(source.Translate("Menu/Rest", "Bavarian"), "Rest");
  EXPECT_EQ(source.Translate("Menu/Sleep", "Bavarian"), std::nullopt);
  EXPECT_EQ(source.Translate("Menu/Play", "Klingon"), std::nullopt);

  // Closes the ring English, Bavarian, German, English. Sleep is in none of them, so the search
  // passes through all three and must stop there.
  english.fallback = "Bavarian";
  source.Add(english);
  EXPECT_EQ(source.Translate("Menu/Sleep", "German"), std::nullopt) << "a ring of fallbacks ends";
}

TEST(LanguageSource, TellsOfTextsThatTwoFilesGive) {
  TermTable first, second;
  first.language = second.language = "German";
  first.terms = {{"Menu", {{"Play", "Spielen"}, {"Quit", "Beenden"}}}};
  second.terms = {{"Menu", {{"Play", "Spielen"}, {"Quit", "Ende"}}}};
  LanguageSource source;
  source.Add(first);
  LogCapture log;
  source.Add(second);
  // Only Quit differs, Beenden against Ende; Play is the same in both and must stay silent.
  ASSERT_EQ(log.Lines().size(), 1u);
  EXPECT_TRUE(log.Contains("\"Beenden\" for \"Quit\""));
}

TEST(LanguageSource, TellsOfPlacesThatNothingComesInto) {
  TermTable english, german;
  english.language = "English";
  english.code = "en";
  german.language = "German";
  german.code = "de";
  german.fallback = "English";
  // Swapping {0} and {1} is fine, as word order differs between languages. "noch {1}" is reported
  // because its key offers only {0}. Sum passes although its key names no place at all.
  german.terms = {{"Menu", {{"{0} of {1}", "{1}: {0}"}, {"{0} left", "noch {1}"}, {"Sum", "{0}"}}}};
  LanguageSource source;
  source.Add(english);
  source.Add(german);
  LogCapture log;
  source.Check();
  ASSERT_EQ(log.Lines().size(), 1u);
  EXPECT_TRUE(log.Contains("{1} of the German text \"noch {1}\""));
}

TEST(Localization, WritesNumbersAndDates) {
  World world;
  // Digits are grouped from five on: 1250 stays whole, 12500 is parted. The sign is no digit, so
  // -123456 must not become -,123,456.
  const struct {
    double number;
    int decimals;
    std::string english, german;
  } kCases[] = {
      {1250, 0, "1250", "1250"},
      {12500, 0, "12,500", "12.500"},
      {-1234567.25, 2, "-1,234,567.25", "-1.234.567,25"},
      {-123456, 0, "-123,456", "-123.456"},
      {0.5, 1, "0.5", "0,5"},
  };
  // No language has been chosen yet, and English is expected.
  for (const auto& it : kCases)
    EXPECT_EQ(Localization::NumberText(it.number, it.decimals), it.english);
  Localization::SetCurrentLanguage("German");
  for (const auto& it : kCases)
    EXPECT_EQ(Localization::NumberText(it.number, it.decimals), it.german);
  // 40 days after 1 January 1970 is 10 February, at midnight in UTC. Only the day is left open.
  EXPECT_TRUE(Localization::DateText(86400 * 40).ends_with(".02.1970, 00:00"))
      << Localization::DateText(86400 * 40);
}

TEST(Localization, SpeaksAsTheSystemDoesUntilOneIsChosen) {
  setenv("LC_ALL", "de_AT.UTF-8", true);
  World world;
  EXPECT_EQ(Localization::CurrentLanguage(), "German");
  setenv("LC_ALL", "xx", true);
  EXPECT_EQ(Localization::SystemLanguage(), "xx");
  EXPECT_FALSE(Localization::IsSupported("xx"));
  // LC_ALL outranks LC_MESSAGES, which outranks LANG. An empty value counts as unset, so emptying
  // the first two lets LANG decide.
  for (const char* variable : {"LC_ALL", "LC_MESSAGES"}) setenv(variable, "", true);
  setenv("LANG", "de_DE.UTF-8", true);  // all that most systems set
  EXPECT_EQ(Localization::SystemLanguage(), "German");
  Localization::SetCurrentLanguage("English");
  EXPECT_EQ(Preferences::GetString("language"), "English");
  // Outranks the LANG left behind above, so later tests don't find German.
  setenv("LC_ALL", "C", true);
}

TEST(Preferences, SetAsideWhatCanNotBeRead) {
  World world;
  const std::string path = Application::persistentDataPath() + "/preferences.json";
  // With a folder in its place the file can't be read or written. The folder has to move to
  // .damaged1 to make room, and the new value must still be saved.
  std::filesystem::create_directories(path);  // an owner's file without rights fails the same way
  LogCapture log;
  Preferences::SetString("language", "German");
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  EXPECT_NE(File::Read(path)->find("German"), std::string::npos);
  EXPECT_TRUE(std::filesystem::exists(path + ".damaged1"));
}

TEST(SteamClient, KeepsAchievementsInAFile) {
  World world;
  // Init has to fail here; the calls below must work without it.
  EXPECT_THROW(SteamClient::Init(1), std::runtime_error);
  EXPECT_FALSE(SteamClient::IsAchieved("FirstSteps"));
  SteamClient::Achieve("FirstSteps");
  SteamClient::Achieve("SecondWind");
  EXPECT_TRUE(SteamClient::IsAchieved("FirstSteps"));

  const std::string path = Application::persistentDataPath() + "/achievements.json";
  // JSON that breaks off. Its text must survive under another name, while ThirdRail is still
  // recorded.
  File::Write(path, "{ half");
  LogCapture log;
  SteamClient::Achieve("ThirdRail");
  EXPECT_TRUE(SteamClient::IsAchieved("ThirdRail"));
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  EXPECT_EQ(File::Read(path + ".damaged1"), "{ half");
}

TEST(Browser, RefusesWhatIsNoWebPage) {
  // They fail for different reasons: nothing at all, another scheme, none, or, in the last, a
  // blank after a good beginning.
  for (const char* address :
       {"", "file:///etc/passwd", "halvorn.example", "javascript:alert(1)", "https://a --help"})
    EXPECT_THROW(OpenInBrowser(address), std::runtime_error) << address;
}

TEST(Browser, SaysWhenThereIsNone) {
  // Copied into a string, since setenv may change what getenv points to.
  const std::string path = std::getenv("PATH");
  setenv("PATH", "/nowhere", 1);
  EXPECT_THROW(OpenInBrowser("https://halvorn.example"), std::runtime_error);
  // EXPECT_THROW goes on after a failure, so PATH is put back then too.
  setenv("PATH", path.c_str(), 1);
}

// Adds a section and a file, then fails. What it added before must still be in the report.
struct Notes : FeedbackElement {
  void FillReport() override {
    Form()->report.AddSection("Run", order).AppendLine("Floor 3");
    // The path climbs out of the report's folder; the test expects the file inside it, as plain
    // profile.json.
    Form()->report.AttachFile("../../profile.json", "{}");
    throw std::runtime_error("no more to say");
  }
  TYPE(Notes, FeedbackElement)
};
DESCRIBE(Notes)

TEST(FeedbackForm, WritesReportsIntoAFolderOfTheirOwn) {
  World world;
  const auto form = world.Create<FeedbackForm>();
  form->gameObject->AddComponent<Notes>();
  LogCapture log;
  for (const char* message : {"It is too dark", "It is still too dark"}) {
    form->Open(message);
    form->Send();
    world.Step();
    EXPECT_FALSE(form->IsShown());
  }
  const std::string reports = Application::persistentDataPath() + "/reports";
  int count = 0;
  for (const auto& report : std::filesystem::directory_iterator(reports)) {
    ++count;
    const std::string text = File::Read(report.path() / "report.txt").value();
    // Folders are listed in no fixed order, so this looks for the words that both messages end in.
    EXPECT_NE(text.find("too dark\n"), text.npos);
    EXPECT_NE(text.find("Run\nFloor 3"), text.npos);
    EXPECT_EQ(File::Read(report.path() / "profile.json"), "{}");
    EXPECT_TRUE(File::Read(report.path() / "log.txt")) << "what went wrong before";
  }
  EXPECT_EQ(count, 2);
}

TEST(FeedbackForm, KeepsWhatWasTypedUntilItCanBeWritten) {
  World world;
  const auto form = world.Create<FeedbackForm>();
  form->gameObject->AddComponent<Notes>();
  LogCapture log;
  const std::string reports = Application::persistentDataPath() + "/reports";
  std::filesystem::remove_all(reports);
  // A file where the folder belongs makes the first Send fail. The form must keep its text, as the
  // second Send is given none.
  File::Write(reports, "in its place");
  form->Open("It is too dark");
  form->Send();
  EXPECT_TRUE(form->IsShown());
  std::filesystem::remove(reports);
  form->Send();
  world.Step();
  EXPECT_FALSE(form->IsShown());
  const auto written = std::filesystem::directory_iterator(reports)->path() / "report.txt";
  // Run appears once although Send ran twice, so the failed try must leave nothing behind in the
  // report.
  EXPECT_EQ(File::Read(written), "\n\nIt is too dark\n\nRun\nFloor 3\n");
}

TEST(VideoPlayer, EndsInTimeAlsoWithoutAFilm) {
  World world;
  const auto player = world.Create<VideoPlayer>();
  player->Play();
  EXPECT_FALSE(player->isPlaying());

  // The clip has only a length, yet time must run: 1 second, none at speed 0, then 1.1 more. That
  // would be 2.1 and is held at 2.
  VideoClip clip;
  clip.length = 2;
  player->clip = &clip;
  player->Play();
  world.Run(1);
  player->playbackSpeed = 0;  // the game stands still
  world.Run(1);
  EXPECT_TRUE(player->isPlaying());
  player->playbackSpeed = 1;
  world.Run(1.1f);
  EXPECT_FALSE(player->isPlaying());
  EXPECT_EQ(player->time(), 2);
}

}  // namespace
}  // namespace engine
