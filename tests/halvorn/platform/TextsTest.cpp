/*
 * Tests how terms become the text that a player reads, and how content and settings are ordered
 * and reckoned. The fixture adds a small German table and selects it, so that a translated text
 * can be told from one that merely passed through. English is the base language, whose wording
 * comes from the term or its fallback. Tests outside the fixture deal with sorting, catalogs and
 * number ranges and need no such table.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/services/Localization.h"
#include "engine/ui/Label.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/texts/LocalizedText.h"
#include "halvorn/run/choice/StatModifierDefinition.h"

namespace halvorn {
namespace {

using testing::ElementsAre;

class Texts : public testing::Test {
 protected:
  Texts() {
    TermTable german;
    german.language = "German";
    // The full stop is a term of its own, to set it apart from one that merely ends a text.
    german.terms = {{"Menu", {{"Play", "Spielen"}, {".", "Punkt"}}},
                    {"Content", {{"Lamp", "Lampe"}, {"Lamp description", "Leuchtet."}}}};
    Localizer::Source().Add(german);
    Localizer::SetLanguage("German");
  }
  World world_;
};

/// Whoever tunes a gadget may forget what it says of itself.
TEST_F(Texts, TellHowLongGadgetsTakeToRecharge) {
  int count = 0;
  for (const char* language : {"English", "German"}) {
    Localizer::SetLanguage(language);
    for (const auto& gadget : ItemRegistry::Instance()->statItems) {
      if (gadget->rechargeTime <= 0) continue;
      // The spaces around the number matter: without them a time of 5 would also be found in 15.
      EXPECT_THAT(gadget->Subtitle(), testing::HasSubstr(Text(' ', gadget->rechargeTime, ' ')));
      ++count;
    }
  }
  // Without this the test would pass if no gadget had a time to recharge.
  EXPECT_GT(count, 0);
}

TEST_F(Texts, AreTranslatedWithoutWhatTheyEndIn) {
  // The ending is cut off for the search and put back after it: "Play ?" is found as "Play" and
  // shown as "Spielen ?". A fallback gets the ending of the term if keepTrailing is set, so "No"
  // becomes "No... ", but "Start:" does not get a second colon. A term of nothing but spaces stays
  // as it is.
  const struct {
    std::string_view term, fallback;
    bool keepTrailing;
    std::string_view shown, shownInEnglish;
  } kCases[] = {
      {"Play", "", false, "Spielen", "Play"},
      {"Play ?", "", false, "Spielen ?", "Play ?"},
      {"Play:", "Start:", true, "Spielen:", "Start:"},
      {"Play", "Start", false, "Spielen", "Start"},
      {".", "", false, "Punkt", "."},
      {"Rest:", "", false, "Rest:", "Rest:"},
      {"Rest", "Sleep", false, "Sleep", "Sleep"},
      {"Rest... ", "No", true, "No... ", "No... "},
      {"  ", "Sleep", true, "  ", "  "},
  };
  for (const auto& it : kCases)
    EXPECT_EQ(Localizer::Translate(it.term, "Menu", it.fallback, it.keepTrailing), it.shown);
  Localizer::SetLanguage("English");
  for (const auto& it : kCases)
    EXPECT_EQ(Localizer::Translate(it.term, "Menu", it.fallback, it.keepTrailing),
              it.shownInEnglish);
}

TEST_F(Texts, ReportOnceWhatTheirLanguageLacks) {
  TermTable english;
  english.language = "English";
  english.terms = {{"Menu", {{"Only English", "Only English"}}}};
  Localizer::Source().Add(english);
  const auto missing = [](std::string_view term) {
    // A capture for each term, so that the count is not mixed with the lines of another.
    LogCapture log;
    for (int i = 0; i < 3; ++i) Localizer::Translate(term);
    return log.Lines().size();
  };
  EXPECT_EQ(missing("Nowhere to be found"), 1u);
  // That English has the term does not help while German is chosen: it is reported all the same.
  EXPECT_EQ(missing("Only English"), 1u);
  Localizer::SetLanguage("English");
  EXPECT_EQ(missing("Neither here"), 0u) << "the base language is in the code";
}

TEST_F(Texts, SpeakTheBaseLanguageWhenThereIsNoOther) {
  LogCapture log;
  Localizer::SetLanguage("Klingon");
  EXPECT_EQ(Localizer::CurrentLanguage(), "English");
  EXPECT_EQ(log.Count(LogLevel::Error), 1);

  const int count = static_cast<int>(Localizer::Source().Languages().size());
  // As many steps as there are languages lead once around the list and back to English.
  for (int i = 0; i < count; ++i) Localizer::CycleLanguage(1);
  EXPECT_EQ(Localizer::CurrentLanguage(), "English");
  // One step back from English gives the last language, so English stands first and the list has
  // no end in either direction.
  Localizer::CycleLanguage(-1);
  EXPECT_EQ(Localizer::CurrentLanguage(), Localizer::Source().Languages().back());
}

TEST_F(Texts, OnLabelsFollowTheLanguage) {
  const auto label = world_.Create<Label>();
  label->text = "Play:";
  label->gameObject->AddComponent<LocalizedText>();
  world_.Step();
  EXPECT_EQ(label->text, "Spielen:");
  // An inactive label has to follow as well, and at once, without a step of the world. It must
  // still know its term "Play:", since its text has become "Spielen:".
  label->gameObject->SetActive(false);
  Localizer::SetLanguage("English");
  EXPECT_EQ(label->text, "Play:");
}

TEST_F(Texts, OfContentAreFoundByItsName) {
  ContentDefinition lamp;
  lamp.SetName("Lamp");
  lamp.displayNameFallback = "Old lamp";
  EXPECT_EQ(lamp.DisplayName(), "Lampe");
  ContentDefinition mill;
  mill.SetName("Mill");
  // Order goes by the name that is shown. "Lampe" comes before "Mill", while the fallback "Old
  // lamp" would come after it.
  EXPECT_TRUE(ContentDefinition::Before(lamp, mill)) << "though O comes after M";
  // German has a description for it, but without a fallback none is shown.
  EXPECT_EQ(lamp.Description(), "") << "it was written without one";
  lamp.descriptionFallback = "It shines.";
  EXPECT_EQ(lamp.Description(), "Leuchtet.");
  EXPECT_EQ(lamp.Id(), "Lamp");
  lamp.SetName("Lantern");
  EXPECT_EQ(lamp.Id(), "Lamp") << "saved games know it by this";
  // The name shown goes by the new name, for which German has no term, so the fallback appears.
  // The id stays as it was.
  EXPECT_EQ(lamp.DisplayName(), "Old lamp");
}

TEST(Content, ComesInOrder) {
  World world;
  ContentDefinition lamp, bell, empty, nothing;
  lamp.SetName("Lamp");
  bell.SetName("bell");
  // Content of this kind goes to the end, whatever its name.
  empty.kind = nothing.kind = "Empty";
  std::vector<const ContentDefinition*> all = {&empty, &lamp, &nothing, &bell};
  std::sort(all.begin(), all.end(),
            [](auto* a, auto* b) { return ContentDefinition::Before(*a, *b); });
  // Case does not count, or "Lamp" would come before "bell". The last two are equal, and std::sort
  // promises no order between them, so they are not compared.
  EXPECT_THAT((std::vector(all.begin(), all.begin() + 2)), ElementsAre(&bell, &lamp));

  ContentCatalog first, second, third;
  first.sortOrder = 1;
  second.sortOrder = 2;
  third.sortOrder = 3;
  // Listed in the wrong order on purpose: GetAll has to sort by sortOrder.
  ItemRegistry::Instance()->characters = {&third, &first};
  ItemRegistry::Instance()->extraCharacters = {&second};
  EXPECT_EQ(ContentCatalog::GetAll().size(), 2u);
  // This brings in the extra characters, which GetAll leaves out otherwise.
  CheatCommands::allContentPooled = true;
  EXPECT_THAT(ContentCatalog::GetAll(), ElementsAre(&first, &second, &third));
}

TEST(GameSettings, ReckonWithTheirRanges) {
  World world;
  GameSettings settings;
  // With true the count is fixed, while with false it is drawn from a range, so just its limits
  // can be tested.
  EXPECT_FLOAT_EQ(settings.RollCount(true), 0.7f);
  const float count = settings.RollCount(false);
  EXPECT_TRUE(count >= 0.3f && count <= 0.5f);

  settings.scaleCurve = AnimationCurve::Constant(1);
  settings.curveScale = 2;
  // The curve gives 1 and the scale doubles it. Once the curve is switched off, the scale no
  // longer counts either.
  EXPECT_EQ(settings.EvaluateCurveScale(5), 2);
  settings.curveEnabled = false;
  EXPECT_EQ(settings.EvaluateCurveScale(5), 1);

  settings.useRangeMin = 2;
  settings.useRangeMax = 4;
  // Values outside the range are held at its ends: 1 gives 0 and 5 gives 1, while 3 lies at (3 -
  // 2) / (4 - 2) = 0.5.
  EXPECT_EQ(settings.InverseLerp01(1), 0);
  EXPECT_EQ(settings.InverseLerp01(3), 0.5f);
  EXPECT_EQ(settings.InverseLerp01(5), 1);
  // A range that runs backwards works too: (2.5 - 4) / (2 - 4) = 0.75.
  std::swap(settings.useRangeMin, settings.useRangeMax);
  EXPECT_EQ(settings.InverseLerp01(2.5f), 0.75f);

  // Of two entries with one name the first is found, and here case does count.
  settings.tuningEntries = {{"Blade", nullptr, nullptr}, {"Blade", &settings, nullptr}};
  EXPECT_EQ(settings.FindEntry("Blade"), &settings.tuningEntries[0]);
  EXPECT_EQ(settings.FindEntry("blade"), nullptr);
}

}  // namespace
}  // namespace halvorn
