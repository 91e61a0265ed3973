/*
 * Lays out texts in a font whose letters are half as wide as their size, and checks where lines
 * break and what each character carries. Lines turns a layout back into strings, with a question
 * mark for whatever isn't ASCII. The last test measures the default font instead.
 */
#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/ui/Font.h"
#include "engine/ui/Label.h"
#include "engine/ui/TextLayout.h"

namespace engine {
namespace {

using testing::ElementsAre;

/// The lines of a text in a font whose letters are 10 wide.
std::vector<std::string> Lines(std::string_view text, float width, bool richText = true) {
  const Ref<Font> font = new Font;
  const TextLayout layout = LayOutText(text, *font, {.fontSize = 20, .richText = richText}, width);
  std::vector<std::string> lines;
  for (const auto& line : layout.lines) {
    // Added before its letters, so that an empty line shows up as an empty string.
    lines.emplace_back();
    for (int i = line.first; i < line.end; ++i)
      lines.back() +=
          layout.characters[i].code < 0x80 ? static_cast<char>(layout.characters[i].code) : '?';
  }
  return lines;
}

TEST(TextLayout, BreaksBetweenWordsAndOnlyThenWithinThem) {
  World world;
  EXPECT_THAT(Lines("one two three", 80), ElementsAre("one two ", "three"));
  // Seven letters fit, and the blank is the eighth.
  EXPECT_THAT(Lines("one two three", 70), ElementsAre("one two ", "three"));  // blanks may hang out
  EXPECT_THAT(Lines("unbreakable so", 50), ElementsAre("unbre", "akabl", "e so"));
  // A newline is in no line, and one at the end opens an empty last one.
  EXPECT_THAT(Lines("a\n\nb\n", 500), ElementsAre("a", "", "b", ""));
  EXPECT_THAT(Lines("", 500), ElementsAre(""));
  // A line takes one letter even where none fits.
  EXPECT_THAT(Lines("wide", 0), ElementsAre("w", "i", "d", "e"));
  EXPECT_THAT(Lines("\xe6\x97\xa5\xe6\x9c\xac\xe8\xaa\x9e", 25), ElementsAre("??", "?"));
  EXPECT_THAT(Lines("\xff\xe6\x97", 500), ElementsAre("??"));  // no UTF-8
}

TEST(TextLayout, LeavesNoShortWordAloneOnTheLastLine) {
  World world;
  // 20 letters fit and the text has 21, so the last word would stand alone; four goes down along
  // with it.
  EXPECT_THAT(Lines("one two three four so", 200), ElementsAre("one two three ", "four so"));
  EXPECT_THAT(Lines("one two three four unbreakable", 200),
              ElementsAre("one two three four ", "unbreakable"));
  // Nothing but the line's first word could go along, so this one stays alone.
  EXPECT_THAT(Lines("unbreakable so", 130), ElementsAre("unbreakable ", "so"));
}

TEST(TextLayout, TagsChangeLettersAndAreNoneThemselves) {
  World world;
  EXPECT_THAT(Lines("a <b>bold</b> <size=50%>word</size>", 500), ElementsAre("a bold word"));
  EXPECT_THAT(Lines("1 < 2 <unknown> </b>", 500), ElementsAre("1 < 2 <unknown> </b>"));
  EXPECT_THAT(Lines("<b>as it stands</b>", 500, false), ElementsAre("<b>as it stands</b>"));

  const Ref<Font> font = new Font;
  const TextLayout layout =
      LayOutText("a<color=#FF0000>b<size=40>c</size></color>d", *font, {.fontSize = 20}, 500);
  ASSERT_EQ(layout.characters.size(), 4u);
  EXPECT_FALSE(layout.characters[0].color);
  EXPECT_EQ(layout.characters[2].color, Color::Red);
  EXPECT_EQ(layout.characters[2].size, 40);
  EXPECT_EQ(layout.characters[3].size, 20);
  EXPECT_FALSE(layout.characters[3].color);
  // Three letters of 10 and one of 20 make 50.
  EXPECT_EQ(layout.size, Vector2(50, 48));  // the largest letter makes the line high
}

TEST(Font, MeasuresLettersWithoutAScreen) {
  World world;
  const Ref<Font> font = Font::Default();
  EXPECT_GT(font->Advance('W'), font->Advance('i') * 2);
  EXPECT_GT(font->LineHeight(), 1);
  EXPECT_GT(font->Advance(0x3a9), 0.4f);  // a Greek letter
}

}  // namespace
}  // namespace engine
