/*
 * Turns the text of a shader into passes with complete sources for their stages, along with its
 * inputs, keywords and queue. Parser walks through the lines: its own directives steer where the
 * text goes, and everything else is handed on to the compiler. Shader::Parse then joins the shared
 * text and the stages, and takes the result over only when all of it was read. Values and keywords
 * that hold for all shaders are kept here too, and names of inputs in JSON are checked against the
 * shaders there are.
 */
#include "engine/graphics/surfaces/Shader.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <set>
#include <span>
#include <stdexcept>

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/surfaces/ShaderVariant.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"

namespace engine {

DESCRIBE(Shader)

namespace {

void ReadShader(Asset& asset, const std::string& text) { static_cast<Shader&>(asset).Parse(text); }
AT_START(Resources::Keep<Shader>("shaders", "shader", &ReadShader));

/// Materials pass over what their shader lacks, so a slip would only show as something that never
/// changes.
void ReadInputName(JsonReader& reader, const Json& from, PropertyId& input) {
  std::string name;
  reader.Read(from, name);
  input = name;
  // An empty name stands for no input and is let through.
  if (name.empty()) return;
  std::vector<std::string> known, shaders = Resources::Names(typeid(Shader));
  shaders.insert(shaders.begin(), "lit");  // has most of them, so the others needn't be read
  for (const std::string& each : shaders) {
    const Ref<Shader> shader = Shader::Find(each);
    if (!shader) continue;
    // The first shader that knows the input ends the search, so a right name in "lit" costs one
    // lookup. The names gathered below serve the suggestion when none has it.
    if (shader->FindInput(input)) return;
    for (const Shader::Input& it : shader->Inputs()) known.push_back(PropertyId(it.id).Name());
  }
  throw JsonError(from, Text("No shader has a value \"", name, '"', Suggestion(name, known)));
}
Json WriteInputName(const PropertyId& input) { return input.Name(); }
AT_START(SpellAs<PropertyId, &ReadInputName, &WriteInputName>());

Static<MaterialPropertyBlock> globals;
// std::less<> lets a string_view be looked up without making a string of it.
Static<std::set<std::string, std::less<>>> globalKeywords;

// The words are views into `line`, so its text must outlive them. "//" ends the line only where a
// word begins: "a //b" gives "a", but "a//b" stays one word.
std::vector<std::string_view> Words(std::string_view line) {
  std::vector<std::string_view> words;
  while (true) {
    const auto start = line.find_first_not_of(" \t\r");
    if (start == line.npos || line.substr(start).starts_with("//")) return words;
    line.remove_prefix(start);
    const auto end = std::min(line.find_first_of(" \t\r"), line.size());
    words.push_back(line.substr(0, end));
    line.remove_prefix(end);
  }
}

/// "blend=add" and the like.
bool SetState(PassState& state, std::string_view word) {
  struct Word {
    std::string_view word;
    void (*set)(PassState&);
  };
  static constexpr Word kWords[] = {
      {"blend=alpha", [](PassState& s) { s.blend = PassState::Alpha; }},
      {"blend=add", [](PassState& s) { s.blend = PassState::Add; }},
      {"blend=multiply", [](PassState& s) { s.blend = PassState::Multiply; }},
      {"blend=premultiplied", [](PassState& s) { s.blend = PassState::Premultiplied; }},
      {"cull=front", [](PassState& s) { s.cull = PassState::Front; }},
      {"cull=off", [](PassState& s) { s.cull = PassState::Off; }},
      {"depth=always",
       [](PassState& s) {
         s.test = PassState::Always;
         s.writeDepth = true;
       }},
      {"depth=greater", [](PassState& s) { s.test = PassState::Greater; }},
      {"depth=equal", [](PassState& s) { s.test = PassState::Equal; }},
      {"depth=keep", [](PassState& s) { s.writeDepth = false; }},
      {"depth=off",
       [](PassState& s) {
         s.test = PassState::Always;
         s.writeDepth = false;
       }},
  };
  // False for a word that isn't known, which BeginPass turns into an error with the word in it.
  for (const Word& known : kWords) {
    if (known.word != word) continue;
    known.set(state);
    return true;
  }
  if (word.starts_with("bias=")) {
    // Text that isn't a number gives 0, and only the low eight bits are kept: 300 becomes 44.
    state.bias = static_cast<std::uint8_t>(std::atoi(std::string(word.substr(5)).c_str()));
    return true;
  }
  if (!word.starts_with("write=")) return false;
  // Starts from nothing, so just the channels named are written: "write=rg" gives 1 | 2 = 3, and
  // "write=" alone writes no colour at all.
  state.writeMask = 0;
  for (const char channel : word.substr(6)) {
    const auto bit = std::string_view("rgba").find(channel);
    if (bit == std::string_view::npos) return false;
    state.writeMask |= static_cast<std::uint8_t>(1 << bit);
  }
  return true;
}

/// Numbers in the text after "=": "vec4(1, 0, 0, 1)" or "0.5".
Vector4 Standard(std::string_view text) {
  std::array<float, 4> numbers{};
  std::size_t count = 0;
  const auto open = text.find('(');
  // Starts behind the bracket, or the 4 of "vec4" would be read as the first number.
  const std::string list(open == text.npos ? text : text.substr(open + 1));
  for (const char* at = list.c_str(); *at && count < 4;) {
    char* end;
    const float number = std::strtof(at, &end);
    if (end != at) numbers[count++] = number;
    // Where no number begins, one character is skipped; that is how commas, blanks and brackets
    // are passed.
    at = end != at ? end : at + 1;
  }
  if (text.find("true") != text.npos) return {1, 1, 1, 1};
  // One number in brackets fills all four, as in GLSL. Without brackets "0.5" stays (0.5, 0, 0,
  // 0), and a float is read from x.
  if (count == 1 && open != text.npos) numbers.fill(numbers[0]);  // vec4(1)
  return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

/// A line may declare several: "uniform float beat = 0, beatTime = 1;".
void ReadInputs(std::string_view line, std::vector<Shader::Input>& inputs) {
  const std::vector<std::string_view> words = Words(line);
  if (words.size() < 3 || words[0] != "uniform") return;
  // The words point into the line, so the difference of the two pointers is where the first name
  // begins. For "uniform float beat = 0, beatTime = 1;" what remains is "beat = 0, beatTime = 1".
  line = line.substr(words[2].data() - line.data());
  line = line.substr(0, line.find(';'));
  while (!line.empty()) {
    // Commas inside brackets don't part two inputs: "a = vec2(1, 0), b" is cut after the closing
    // bracket.
    std::size_t end = 0;
    for (int depth = 0; end < line.size() && (depth > 0 || line[end] != ','); ++end)
      depth += (line[end] == '(') - (line[end] == ')');
    const std::string_view one = line.substr(0, end);
    line.remove_prefix(std::min(end + 1, line.size()));
    const auto equals = one.find('=');
    // Cut at "[" as well, so an array "lights[4]" is known as "lights".
    const auto name = Words(one.substr(0, one.find_first_of("[=")));
    if (name.empty()) return;  // it goes on in the next line
    inputs.push_back({PropertyId(name[0]).value, std::string(words[1]),
                      equals == one.npos ? Vector4() : Standard(one.substr(equals + 1))});
  }
}

/// Takes a shader's text apart. Files that it includes are numbered, so that the compiler's
/// messages can name them.
struct Parser {
  std::vector<Shader::Pass> passes;
  std::vector<Shader::Input> inputs;
  std::vector<std::string> keywords, files;
  // One list for each #together line.
  std::vector<std::vector<std::string>> companies;
  int renderQueue = 2000;
  PassState defaults;  // of the passes that follow

  std::string shared;                        // what stands before the first pass
  std::string included;                      // of that, what comes from other files
  // Points into this very Parser: at `shared` or at a stage of the last pass. Adding a pass may
  // move the others in memory, so whoever adds one must set this again straight away. A copied
  // Parser would still write into the first one.
  std::string* stage = &shared;              // where lines go
  int depth = 0;                             // of files that include each other
  std::set<std::string, std::less<>> known;  // included already

  void Read(const std::string& file, std::string_view text) {
    // The number is the file's place in `files`, so a message that names file 1 means files[1].
    const std::string number = Text(files.size());
    files.push_back(file);
    int line = 1;
    *stage += Text("#line 1 ", number, "\n");
    while (!text.empty()) {
      const auto end = std::min(text.find('\n'), text.size());
      const std::string_view whole = text.substr(0, end);
      text.remove_prefix(std::min(end + 1, text.size()));
      ++line;
      try {
        // ReadLine may change `stage`, and the text is added afterwards. A stage thus begins with
        // a #line and isn't empty even when nothing follows, which Parse relies on to tell which
        // stages a pass has.
        if (ReadLine(whole))
          *stage += Text(whole, "\n");
        else
          *stage += Text("#line ", line, " ", number, "\n");
      } catch (const std::exception& fault) {
        // `line` is already one ahead here. A fault in an included file passes through each Read
        // on its way out and gathers the places that led to it.
        throw std::runtime_error(Text(file, ":", line - 1, ": ", fault.what()));
      }
    }
  }

  /// False for lines that the compiler doesn't get.
  bool ReadLine(std::string_view line) {
    const auto first = line.find_first_not_of(" \t");
    if (first == line.npos) return true;
    if (line[first] != '#') {
      // The line is only read along for its inputs; the compiler gets it as well.
      ReadInputs(line.substr(first), inputs);
      return true;
    }
    const std::vector<std::string_view> words = Words(line);
    if (words[0] == "#include") {
      Include(words);
    } else if (words[0] == "#keywords") {
      keywords.insert(keywords.end(), words.begin() + 1, words.end());
    } else if (words[0] == "#together") {
      companies.emplace_back(words.begin() + 1, words.end());
    } else if (words[0] == "#queue" && words.size() == 2) {
      renderQueue = std::atoi(std::string(words[1]).c_str());
    } else if (words[0] == "#pass" || words[0] == "#defaults") {
      BeginPass(words);
    } else if (words[0] == "#kernel" && words.size() == 2) {
      passes.push_back({std::string(words[1]), {}, {}, {}, {}});
      // Parse takes a pass with text in `compute` for a kernel, and gives it neither a vertex nor
      // a fragment source.
      stage = &passes.back().compute;
    } else if (words[0] == "#vertex" && !passes.empty()) {
      stage = &passes.back().vertex;
    } else if (words[0] == "#fragment" && !passes.empty()) {
      stage = &passes.back().fragment;
    } else {
      // Directives such as #if and #define are the compiler's. So is a #vertex or #fragment before
      // the first pass, since there is nothing yet to put it in.
      return true;
    }
    return false;
  }

  void Include(const std::vector<std::string_view>& words) {
    if (words.size() != 2 || words[1].size() < 3) throw std::runtime_error("#include \"what?\"");
    // Takes the first and last characters off, whatever they are; at least one must be left
    // between them.
    const std::string name(words[1].substr(1, words[1].size() - 2));
    // Noted before the file is read, so files that include each other come to an end. A second
    // #include of the same file adds nothing.
    if (!known.insert(name).second) return;
    const auto text = File::Read(Application::dataPath() + "/shaders/" + name);
    if (!text) throw std::runtime_error(Text("no file ", name, " to include"));
    const std::size_t start = shared.size();
    ++depth;
    Read("shaders/" + name, *text);
    // Only the outermost file is added, because its stretch of `shared` already holds those that
    // it includes. Files included inside a pass go to that stage alone.
    if (--depth == 0 && stage == &shared) included += shared.substr(start);
  }

  void BeginPass(const std::vector<std::string_view>& words) {
    Shader::Pass pass;
    // Begins with the defaults so far, so a pass needs to name only what differs, and a second
    // #defaults builds on the first. Passes already read keep what they have.
    pass.state = defaults;
    for (const std::string_view word : std::span(words).subspan(1)) {
      // A word without "=" is the name of the pass; of several the last one stays.
      if (word.find('=') == word.npos)
        pass.name = word;
      else if (!SetState(pass.state, word))
        throw std::runtime_error(Text("no pass can have ", word));
    }
    if (words[0] == "#defaults") {
      defaults = pass.state;
      return;
    }
    passes.push_back(std::move(pass));
    // Lines after #pass belong to the fragment stage until a #vertex comes.
    stage = &passes.back().fragment;
  }
};

}  // namespace

void Shader::Parse(const std::string& text) {
  // Everything is gathered in here first. When a line throws, the shader still has the passes and
  // inputs it had before.
  Parser parser;
  parser.Read(Path().empty() ? Name() : Path() + ".shader", text);
  if (parser.passes.empty()) throw std::runtime_error("a shader wants a #pass or a #kernel");
  for (Pass& pass : parser.passes) {
    // Included files bring a vertex stage along for passes that have none.
    pass.vertex = pass.vertex.empty()
                      ? Text("#define VERTEX\n", parser.included)
                      : Text("#define VERTEX\n#define OWN_VERTEX\n", parser.shared, pass.vertex);
    if (pass.compute.empty()) {
      pass.fragment = Text("#define FRAGMENT\n", parser.shared, pass.fragment);
    } else {
      pass.compute = Text("#define COMPUTE\n", parser.shared, pass.compute);
      pass.vertex.clear();
    }
  }
  passes_ = std::move(parser.passes);
  inputs_ = std::move(parser.inputs);
  keywords_ = std::move(parser.keywords);
  companies_ = std::move(parser.companies);
  files_ = std::move(parser.files);
  renderQueue_ = parser.renderQueue;
  device.reset();
}

Ref<Shader> Shader::Find(std::string_view name) { return Resources::Load<Shader>(name); }

int Shader::WarmupAllShaders() {
  // Counts the variants that did not compile, so 0 means that all of them did.
  const std::vector<ShaderVariant> variants = ShaderVariant::All();
  return static_cast<int>(std::ranges::count_if(
      variants, [](const ShaderVariant& variant) { return !variant.Compile(); }));
}

bool Shader::isSupported() const {
  bool sound = !passes_.empty();
  // Compile stands before `sound`, so the remaining passes are compiled even after one has failed.
  // Without any pass the answer is false.
  for (int pass = 0; pass < passCount(); ++pass)
    sound = Device::Get().Compile(*this, pass, {}) && sound;
  return sound;
}

int Shader::FindPass(std::string_view name) const {
  for (std::size_t i = 0; i < passes_.size(); ++i)
    if (passes_[i].name == name) return static_cast<int>(i);
  // When several passes have the same name, the first is found; -1 means none.
  return -1;
}

bool Shader::HasKeyword(std::string_view word) const {
  return std::find(keywords_.begin(), keywords_.end(), word) != keywords_.end();
}

const Shader::Input* Shader::FindInput(PropertyId name) const {
  for (const Input& input : inputs_)
    if (input.id == name.value) return &input;
  return nullptr;
}

MaterialPropertyBlock& Shader::Globals() { return *globals; }

// A set, so enabling a word twice is the same as once, and a single DisableKeyword takes it away
// for all shaders.
void Shader::EnableKeyword(std::string_view word) { globalKeywords->emplace(word); }
void Shader::DisableKeyword(std::string_view word) {
  const auto found = globalKeywords->find(word);
  if (found != globalKeywords->end()) globalKeywords->erase(found);
}
bool Shader::IsKeywordEnabled(std::string_view word) { return globalKeywords->contains(word); }

}  // namespace engine
