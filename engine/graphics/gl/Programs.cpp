/*
 * Builds OpenGL programs from shaders and gives compute buffers their storage.
 * DeviceShader::Variant finds the program for a pass and a set of keywords, and builds it when
 * first asked: Build compiles and links the stages, then ListUniforms and ListBuffers write down
 * which inputs the program has, under the ids of their names. Programs and buffers are kept with
 * the shader or ComputeBuffer they belong to and made anew once their context is lost.
 */
#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "engine/base/Log.h"
#include "engine/graphics/gl/FlatInputs.h"
#include "engine/graphics/gl/Resources.h"

namespace engine {
namespace {

// Types missing here are taken for numbers and get no texture unit, so a shader with another kind
// of sampler needs its type added.
bool IsSampler(GLenum type) {
  switch (type) {
    case GL_SAMPLER_2D:
    case GL_SAMPLER_3D:
    case GL_SAMPLER_2D_ARRAY:
    case GL_SAMPLER_2D_SHADOW:
    case GL_SAMPLER_2D_ARRAY_SHADOW:
      return true;
    default:
      return false;
  }
}

/// What it adds to a message, such as all functions that it knows of that name, is left out.
/// The compiler names files by number: "1:23(5): error: ..." becomes "shaders/lit.glsl:23: ...".
void LogFaults(const Shader& shader, std::string_view messages) {
  while (!messages.empty()) {
    // The last line may lack a line break; find then gives npos, and the smaller value is the end
    // of the text.
    const auto end = std::min(messages.find('\n'), messages.size());
    const std::string line(messages.substr(0, end));
    messages.remove_prefix(std::min(end + 1, messages.size()));
    char* rest = nullptr;
    const auto file = static_cast<std::size_t>(std::strtoul(line.c_str(), &rest, 10));
    // Lines that don't begin with a known file's number, such as general remarks, are logged as
    // they are.
    if (*rest == ':' && file < shader.Files().size()) {
      const long number = std::strtol(rest + 1, &rest, 10);
      while (*rest && *rest != ':') ++rest;
      if (std::string_view(rest).find(":    ") != std::string_view::npos) continue;
      Log::Error(Text(shader.Files()[file], ":", number, rest));
    } else if (!line.empty()) {
      Log::Error(line, &shader);
    }
  }
}

bool Attach(GLuint program, const Shader& shader, GLenum stage, const std::string& defines,
            const std::string& source) {
  const GLuint compiled = glCreateShader(stage);
  // The version has to come before anything else, so the keywords' defines go between it and the
  // source.
  const GLchar* texts[] = {"#version 450 core\n", defines.c_str(), source.c_str()};
  glShaderSource(compiled, 3, texts, nullptr);
  glCompileShader(compiled);
  GLint sound = 0;
  glGetShaderiv(compiled, GL_COMPILE_STATUS, &sound);
  if (!sound) {
    std::string messages(8192, '\0');
    GLsizei length = 0;
    glGetShaderInfoLog(compiled, 8192, &length, messages.data());
    LogFaults(shader, std::string_view(messages).substr(0, static_cast<std::size_t>(length)));
  }
  glAttachShader(program, compiled);
  // Only marks it: the shader lives on until the program that it is attached to is deleted.
  glDeleteShader(compiled);
  return sound;
}

void ListUniforms(Program& program) {
  GLint count = 0;
  glGetProgramiv(program.id, GL_ACTIVE_UNIFORMS, &count);
  int unit = 0;
  for (GLint i = 0; i < count; ++i) {
    char text[256];
    GLint size;
    GLenum type;
    glGetActiveUniform(program.id, static_cast<GLuint>(i), sizeof text, nullptr, &size, &type,
                       text);
    const GLint location = glGetUniformLocation(program.id, text);
    // Members of uniform blocks have no location; their values come from buffers.
    if (location < 0) continue;  // in a block
    std::string_view name = text;
    // Arrays are listed as "name[0]", and materials know them as "name".
    name = name.substr(0, name.find('['));
    // Uniforms that HandUniformsOn has renamed get their own name back, so that both kinds of
    // program answer to the same ids.
    if (name.starts_with(kHanded)) name.remove_prefix(kHanded.size());
    Program::Uniform uniform{location, PropertyId(name).value, type, size, -1, 0, {}};
    if (IsSampler(type)) {
      // Units are counted over samplers alone and stored in the program once, so binding a texture
      // later needs just its unit.
      uniform.unit = unit++;
      glProgramUniform1i(program.id, location, uniform.unit);
    } else {
      // Such a uniform describes a texture: "mapTexel" belongs to the one named "map".
      if (name.ends_with("Texel"))
        uniform.texture = PropertyId(name.substr(0, name.size() - 5)).value;
      // Room for the largest type, a 4x4 matrix. A program that was just linked holds the initial
      // values written in the shader, and these are read here.
      uniform.standard.resize(16);
      const bool whole = type == GL_INT || type == GL_BOOL || type == GL_UNSIGNED_INT;
      if (whole) {
        GLint number;
        glGetUniformiv(program.id, location, &number);
        uniform.standard[0] = static_cast<float>(number);
      } else {
        glGetUniformfv(program.id, location, uniform.standard.data());
      }
    }
    program.uniforms.push_back(std::move(uniform));
  }
}

void ListBuffers(Program& program) {
  GLint count = 0;
  glGetProgramInterfaceiv(program.id, GL_SHADER_STORAGE_BLOCK, GL_ACTIVE_RESOURCES, &count);
  for (GLint i = 0; i < count; ++i) {
    char text[256];
    glGetProgramResourceName(program.id, GL_SHADER_STORAGE_BLOCK, static_cast<GLuint>(i),
                             sizeof text, nullptr, text);
    std::string_view name = text;
    // A block named "pointsCount" stands for the counter of the buffer "points", and both get the
    // id of "points".
    const bool counts = name.ends_with("Count");
    if (counts) name.remove_suffix(5);
    // Each block gets its own index as binding, so no two blocks of a program collide.
    const auto binding = static_cast<GLuint>(i);
    glShaderStorageBlockBinding(program.id, static_cast<GLuint>(i), binding);
    program.buffers.push_back({PropertyId(name).value, binding, counts});
  }
}

/// Gives 0 for broken ones.
GLuint Build(const Shader& shader, const Shader::Pass& pass, const std::string& defines,
             bool handsOn) {
  const GLuint program = glCreateProgram();
  GLint sound = GL_FALSE;
  if (!pass.compute.empty()) {
    sound = Attach(program, shader, GL_COMPUTE_SHADER, defines, pass.compute);
  } else {
    std::string vertex = pass.vertex, fragment = pass.fragment;
    if (handsOn) HandUniformsOn(vertex, fragment);
    // The fragment stage isn't compiled when the vertex stage fails, so its faults show up after
    // the first are mended.
    sound = Attach(program, shader, GL_VERTEX_SHADER, defines, vertex) &&
            Attach(program, shader, GL_FRAGMENT_SHADER, defines, fragment);
  }
  if (sound) {
    glLinkProgram(program);
    glGetProgramiv(program, GL_LINK_STATUS, &sound);
    // The second try passes false, so it can't come back here once more.
    if (!sound && handsOn) {  // there may be more uniforms than inputs
      glDeleteProgram(program);
      return Build(shader, pass, defines, false);
    }
    if (!sound) {
      char messages[4096];
      glGetProgramInfoLog(program, sizeof messages, nullptr, messages);
      Log::Error(Text(shader.Files()[0], ": pass ", pass.name, ": ", messages));
    }
  }
  if (sound) return program;
  glDeleteProgram(program);
  return 0;
}

}  // namespace

DeviceShader::~DeviceShader() {
  if (IsLost()) return;
  for (const auto& variants : passes)
    for (const auto& [keywords, program] : variants)
      if (program.id) glDeleteProgram(program.id);
}

Program& DeviceShader::Variant(const Shader& shader, int pass,
                               const std::vector<std::string>& keywords, bool isLamp) {
  // One bit for each keyword the shader knows, whether asked for by the caller, by a lamp or
  // globally. With A, B and LAMP known, B and a lamp give 2 + 4 = 6. Unknown keywords change
  // nothing, and there is room for 32.
  std::uint32_t chosen = 0;
  const auto& known = shader.Keywords();
  for (std::size_t i = 0; i < known.size(); ++i)
    if (std::find(keywords.begin(), keywords.end(), known[i]) != keywords.end() ||
        (isLamp && known[i] == "LAMP") || Shader::IsKeywordEnabled(known[i]))
      chosen |= 1u << i;
  if (!shader.device || shader.device->IsLost()) {
    shader.device = std::make_shared<DeviceShader>();
    shader.device->passes.resize(shader.Passes().size());
  }
  const auto index = static_cast<std::size_t>(pass);
  // A broken program stays in the map with id 0, so its faults are logged once and it isn't built
  // again at each draw.
  const auto [place, isNew] = shader.device->passes[index].try_emplace(chosen);
  if (isNew) {
    std::string defines;
    for (std::size_t i = 0; i < known.size(); ++i)
      if (chosen >> i & 1) defines += Text("#define ", known[i], "\n");
    Program& program = place->second;
    program.id = Build(shader, shader.Passes()[index], defines, handsUniformsOn);
    if (program.id) {
      ListUniforms(program);
      ListBuffers(program);
    }
  }
  return place->second;
}

DeviceBuffer::~DeviceBuffer() {
  if (IsLost()) return;
  glDeleteBuffers(1, &id);
  glDeleteBuffers(1, &counter);
  // OpenGL ignores a null fence, so it doesn't matter whether IsReady has left one.
  glDeleteSync(fence);
}

DeviceBuffer& DeviceBuffer::Of(const ComputeBuffer& buffer) {
  if (!buffer.device || buffer.device->IsLost()) {
    buffer.device = std::make_shared<DeviceBuffer>();
    glCreateBuffers(1, &buffer.device->id);
    glCreateBuffers(1, &buffer.device->counter);
    const std::uint32_t zero = 0;
    // The size is fixed here and the contents are undefined until written. Widening the count
    // first keeps the product from overflowing an int.
    glNamedBufferData(buffer.device->id, GLsizeiptr{buffer.count()} * buffer.stride(), nullptr,
                      GL_DYNAMIC_DRAW);
    // The counter has a buffer of its own and starts at 0, so it can be set and copied apart from
    // the contents.
    glNamedBufferData(buffer.device->counter, sizeof zero, &zero, GL_DYNAMIC_DRAW);
  }
  return *buffer.device;
}

}  // namespace engine
