/*
 * Checks changing case, ordering words and filling numbered places in texts of several alphabets,
 * each by comparing results with fixed expectations.
 */
#include "engine/base/Language.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace engine {
namespace {

TEST(Language, KnowsLettersBeyondZ) {
  const struct {
    std::string_view lower, upper;
  } kCases[] = {{"größer, 24 ÷ 7", "GRÖSSER, 24 ÷ 7"},
                {"ÿ œuvre čeština łódź", "Ÿ ŒUVRE ČEŠTINA ŁÓDŹ"},
                {"άλφα ώρα", "ΆΛΦΑ ΏΡΑ"},
                {"ёлка їжак", "ЁЛКА ЇЖАК"}};
  for (const auto& it : kCases) {
    EXPECT_EQ(ToUpper(it.lower), it.upper);
    // Upper case must stay as it is. The way back is tested with other words, since ß becomes SS
    // and cannot be regained.
    EXPECT_EQ(ToUpper(it.upper), it.upper);
  }
  EXPECT_EQ(ToLower("ŁÓDŹ ΏΡΑ ЇЖАК Ÿ 中"), "łódź ώρα їжак ÿ 中");
}

TEST(Language, SortsAsADictionaryDoes) {
  const std::vector<std::string> sorted = {"",     "Apfel", "Ärmel", "Art", "art",
                                           "Åsen", "zebra", "Zorn",  "яма"};
  // Starts from the reverse order. Accents and case matter only between otherwise equal words:
  // Ärmel comes before Art by m and t, Art before art by its capital.
  std::vector<std::string> words(sorted.rbegin(), sorted.rend());
  std::sort(words.begin(), words.end(),
            [](const auto& a, const auto& b) { return CompareWords(a, b) < 0; });
  EXPECT_EQ(words, sorted);
  EXPECT_EQ(CompareWords("Art", "Art"), 0);
}

TEST(Language, FillsNumberedPlaces) {
  EXPECT_EQ(Format("{0} of {1}", 3, 7.5f), "3 of 7.5");
  // Inserted text is not searched for places again, so the {1} within the first argument stays.
  EXPECT_EQ(Format("{1}: {0}, {0}", "a{1}", "b"), "b: a{1}, a{1}");
  EXPECT_EQ(Format("{2} {} {x} {0", 1, 2), "{2} {} {x} {0");
  EXPECT_EQ(Format("none {0}"), "none {0}");
}

}  // namespace
}  // namespace engine
