/*
 * Rewrites a pair of GLSL sources so that the fragment shader gets uniforms as flat inputs from
 * the vertex shader. HandUniformsOn goes through the fragment source line by line, puts input
 * blocks in place of suitable declarations, and gathers the matching outputs and copies. These
 * follow the vertex source, the copies in a new main that calls the old one first. The vertex
 * source must come without a #version line, since GLSL wants that before the #define put here.
 */
#include "engine/graphics/gl/FlatInputs.h"

#include <algorithm>
#include <set>
#include <vector>

#include "engine/base/Text.h"

namespace engine {
namespace {

constexpr std::string_view kSpace = " \t\r";

std::string_view Trim(std::string_view text) {
  const auto start = std::min(text.find_first_not_of(kSpace), text.size());
  text.remove_prefix(start);
  // For blank text npos + 1 is 0, which gives an empty view.
  return text.substr(0, text.find_last_not_of(kSpace) + 1);
}

/// The parts of "a, b[2], c = vec4(1, 2, 3, 4)".
std::vector<std::string_view> SplitList(std::string_view list) {
  std::vector<std::string_view> parts;
  int depth = 0;
  std::size_t start = 0;
  for (std::size_t i = 0; i <= list.size(); ++i) {
    if (i < list.size()) depth += (list[i] == '(') - (list[i] == ')');
    if (i < list.size() && (list[i] != ',' || depth > 0)) continue;
    parts.push_back(Trim(list.substr(start, i - start)));
    start = i + 1;
  }
  return parts;
}

bool IsNumeric(std::string_view type) {
  return type == "float" || type == "int" || type == "uint" || type.starts_with("vec") ||
         type.starts_with("mat") || type.starts_with("ivec") || type.starts_with("uvec");
}

}  // namespace

// The line "uniform vec4 tint = vec4(1);" leaves "in Flat_tint { flat vec4 tint; };" to the
// pixels. The vertices get an output of that block, "uniform vec4 handed_tint = vec4(1);" and the
// copy "flat_tint.tint = handed_tint;". The input block has no instance name, so the pixel code
// goes on reading tint.
void HandUniformsOn(std::string& vertex, std::string& fragment) {
  std::string pixels, outputs, copies;
  std::set<std::string> known;
  // "type a, b = 1;" becomes an input. Those of a block exist at the vertices too, others get a
  // twin there.
  const auto handOn = [&](std::string_view declaration, bool isInBlock) {
    const auto end = declaration.find(' ');
    const std::string_view type = declaration.substr(0, end);
    for (const std::string_view part :
         SplitList(declaration.substr(end, declaration.find(';') - end))) {
      const std::string_view name = Trim(part.substr(0, part.find_first_of("[=")));
      const std::string_view plain = Trim(part.substr(0, part.find('=')));
      pixels += Text("in Flat_", name, " { flat ", type, " ", plain, "; }; ");
      if (!known.emplace(name).second) continue;  // declared in two variants
      outputs += Text("out Flat_", name, " { flat ", type, " ", plain, "; } flat_", name, ";\n");
      if (!isInBlock) outputs += Text("uniform ", type, " ", kHanded, part, ";\n");
      copies += Text("flat_", name, ".", name, " = ", isInBlock ? "" : kHanded, name, ";\n");
    }
  };

  constexpr std::string_view kUniform = "uniform ";
  bool isInBlock = false;
  for (std::string_view rest = fragment; !rest.empty();) {
    const auto end = std::min(rest.find('\n'), rest.size());
    const std::string_view line = rest.substr(0, end), code = Trim(line.substr(0, line.find("//")));
    rest.remove_prefix(std::min(end + 1, rest.size()));
    if (isInBlock) {
      isInBlock = !code.starts_with('}');
      if (isInBlock && !code.empty()) handOn(code, true);
    } else if (code.ends_with('{') && code.find(kUniform) != code.npos &&
               vertex.find(code) != vertex.npos) {
      // The same header must stand in the vertex source, whose own block then provides the values;
      // here it leaves only an empty line.
      isInBlock = true;
    } else if (code.starts_with(kUniform) && code.find('[') == code.npos &&
               code.find(';') == code.size() - 1 &&
               IsNumeric(code.substr(kUniform.size(),
                                     code.find(' ', kUniform.size()) - kUniform.size()))) {
      handOn(code.substr(kUniform.size()), false);
    } else {
      pixels += line;
    }
    pixels += '\n';  // the compiler names lines by number
  }
  // Not before the loop has ended, as rest, line and code are views into the old text.
  fragment = std::move(pixels);
  vertex = Text("#define main OwnMain\n", vertex, "#undef main\n", outputs,
                "void main() {\nOwnMain();\n", copies, "}\n");
}

}  // namespace engine
