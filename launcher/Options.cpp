/*
 * Turns the command line into the fields of Options. One table, kOptions, serves both ways: the
 * constructor looks options up in it and lets the entry's set function store the value, and Help
 * prints the same entries in the same order. Set functions throw invalid_argument with a bare
 * phrase for what they want, and the constructor adds the option's name and the text it was given.
 * Whatever fails, the exception leaves the constructor, so no half-read Options comes into being.
 */
#include "launcher/Options.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <sstream>
#include <stdexcept>

#include "engine/base/Text.h"

using engine::Text;

namespace {

struct Option {
  const char* name;
  const char* value;  ///< what it wants; empty for switches
  const char* help;
  void (*set)(Options&, const std::string& value);
};

template <class Number>
Number Read(std::string_view text, Number lowest,
            Number highest = std::numeric_limits<Number>::max()) {
  Number number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole text must be a number: from_chars stops at the x of "12x", and end is then short of
  // the text's end. The range is tested as a negation so that NaN, which from_chars reads for
  // floats, fails too.
  if (error != std::errc() || end != text.data() + text.size() ||
      !(lowest <= number && number <= highest))
    throw std::invalid_argument(highest == std::numeric_limits<Number>::max()
                                    ? Text("a number from ", lowest, " on")
                                    : Text("a number from ", lowest, " to ", highest));
  return number;
}

constexpr Option kOptions[] = {
    {"--offscreen", "", "play without a window",
     [](Options& it, const std::string&) { it.offscreen = true; }},
    {"--size", "WxH", "size of the picture, else 1280x720 or that of the last window",
     [](Options& it, const std::string& value) {
       const std::size_t x = value.find('x');
       if (x == value.npos) throw std::invalid_argument("a size like 1280x720");
       // "1280x720" splits at 4 into 1280 and 720. A second x stays in the height, where Read
       // refuses it.
       it.size.x = Read(value.substr(0, x), 16, 8192);
       it.size.y = Read(value.substr(x + 1), 16, 8192);
     }},
    {"--frames", "N", "end after N frames",
     [](Options& it, const std::string& value) { it.frames = Read(value, 1); }},
    {"--step", "SECONDS", "let each frame take so long, so that runs repeat exactly",
     [](Options& it, const std::string& value) { it.step = Read(value, 0.001f, 0.3f); }},
    {"--shot", "FILE.png", "keep the last picture",
     [](Options& it, const std::string& value) { it.shot = value; }},
    {"--every", "SECONDS", "keep further pictures beside it, numbered",
     [](Options& it, const std::string& value) { it.every = Read(value, 0.01f); }},
    {"--sound", "FILE.wav", "keep what is heard, instead of playing it",
     [](Options& it, const std::string& value) { it.sound = value; }},
    {"--script", "FILE", "play these timed inputs; engine/input/InputScript.h tells how they look",
     [](Options& it, const std::string& value) { it.script = value; }},
    {"--scene", "NAME", "begin with assets/scenes/NAME.scene",
     [](Options& it, const std::string& value) { it.scene = value; }},
    {"--eye", "X,Y,Z,YAW,PITCH", "look from there: metres, then degrees to the right and down",
     [](Options& it, const std::string& value) {
       std::istringstream numbers(value);
       for (std::string number; std::getline(numbers, number, ',');)
         it.eye.push_back(Read(number, std::numeric_limits<float>::lowest()));
       // The numbers add up over repeated options, so a second --eye makes ten and is refused.
       if (it.eye.size() != 5) throw std::invalid_argument("five numbers like 0,2,-10,90,0");
     }},
    {"--run", "[SECONDS:]LINE", "say it to the developer's console, at the start or later",
     [](Options& it, const std::string& value) {
       const std::size_t colon = value.find(':');
       const std::string time = value.substr(0, colon);
       // "2.5:go" says go after 2.5 seconds, while "say:go" has no number before its colon and is
       // kept whole, for the start. "1.2.3:go" passes here and fails in Read.
       const bool isLater = colon != value.npos && !time.empty() &&
                            time.find_first_not_of("0123456789.") == time.npos;
       it.lines.push_back(
           {isLater ? Read(time, 0.f) : 0, isLater ? value.substr(colon + 1) : value});
     }},
    {"--data", "FOLDER", "keep saves and options there",
     [](Options& it, const std::string& value) { it.data = value; }},
    {"--help", "", "show this", [](Options& it, const std::string&) { it.help = true; }},
};

}  // namespace

Options::Options(const std::vector<std::string>& arguments) {
  for (auto argument = arguments.begin(); argument != arguments.end(); ++argument) {
    if (*argument == "--") {
      rest.assign(argument + 1, arguments.end());
      break;
    }
    const auto option = std::find_if(std::begin(kOptions), std::end(kOptions),
                                     [&](const Option& it) { return it.name == *argument; });
    if (option == std::end(kOptions))
      throw std::invalid_argument(Text("There is no option ", *argument, "; --help lists them"));
    // Moves on to the value just for options that want one; a switch leaves argument at its own
    // name, which its set function ignores. The value is taken as it stands, even if it looks like
    // an option.
    if (*option->value && ++argument == arguments.end())
      throw std::invalid_argument(Text(option->name, " needs a value: ", option->value));
    try {
      option->set(*this, *argument);
    } catch (const std::invalid_argument& wanted) {
      throw std::invalid_argument(
          Text(option->name, " wants ", wanted.what(), ", not \"", *argument, '"'));
    }
  }
  // Asked after the loop, so the two may come in either order.
  if (every > 0 && shot.empty()) throw std::invalid_argument("--every needs --shot");
}

std::string Options::Help() {
  std::string help = "./play [options] [-- what the game itself is told]\n\n";
  for (const Option& option : kOptions) {
    const std::string start = Text("  ", option.name, " ", option.value);
    // "  --size WxH" has 12 characters and gets 14 spaces, which lines its help up at 26; a start
    // of 26 or more still gets one space.
    help +=
        Text(start, std::string(start.size() < 26 ? 26 - start.size() : 1, ' '), option.help, "\n");
  }
  return help;
}
