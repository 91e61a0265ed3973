// What a draw gets from its material: a program, its values and textures, and how it covers others.

#include <algorithm>

#include "engine/graphics/gl/OpenGLDevice.h"

namespace engine {
namespace {

/// Draws what has no working shader of its own so that nobody misses it.
constexpr std::string_view kLoudShader = R"(
#pass
#vertex
layout(location = 0) in vec3 position;
layout(location = 6) in vec4 row0;
layout(location = 7) in vec4 row1;
layout(location = 8) in vec4 row2;
layout(std140, binding = 0) uniform CameraBlock { mat4 view, projection, viewProjection; };
void main() {
  vec4 p = vec4(position, 1);
  gl_Position = viewProjection * vec4(dot(row0, p), dot(row1, p), dot(row2, p), 1);
}
#fragment
layout(location = 0) out vec4 result;
void main() { result = vec4(3, 0, 3, 1); }
)";

// Writes one value into the program, from as many floats as there are for it, which need not fit
// what the shader declares. Too few are filled up with zeros, so three floats for a vec4 give w =
// 0. Too many are cut: 12 floats for a vec4 array of 2 make 12 / 4 = 3 elements, and 2 are sent. A
// colour must bring four floats, as all four are read to make it linear.
void SetUniform(GLuint program, const Program::Uniform& uniform, const float* values, int floats,
                bool isColor) {
  Color light;
  if (isColor) {
    light = Color(values[0], values[1], values[2], values[3]).Linear();
    values = &light.r;
  }
  float padded[16] = {};
  const auto atLeast = [&](int width) {
    if (floats >= width) return values;
    std::copy_n(values, floats, padded);
    return static_cast<const float*>(padded);
  };
  const auto count = [&](int width) {
    return std::clamp<GLsizei>(floats / width, 1, uniform.count);
  };
  const GLint at = uniform.location;
  switch (uniform.type) {
    case GL_FLOAT:
      glProgramUniform1fv(program, at, count(1), values);
      break;
    case GL_FLOAT_VEC2:
      glProgramUniform2fv(program, at, 1, atLeast(2));
      break;
    case GL_FLOAT_VEC3:
      glProgramUniform3fv(program, at, 1, atLeast(3));
      break;
    case GL_FLOAT_VEC4:
      glProgramUniform4fv(program, at, count(4), atLeast(4));
      break;
    case GL_FLOAT_MAT4:
      glProgramUniformMatrix4fv(program, at, count(16), GL_FALSE, atLeast(16));
      break;
    case GL_UNSIGNED_INT:
      glProgramUniform1ui(program, at, static_cast<GLuint>(values[0]));
      break;
    case GL_INT:
    case GL_BOOL:
      glProgramUniform1i(program, at, static_cast<GLint>(values[0]));
      break;
    default:
      break;
  }
}

}  // namespace

/// For whoever draws with a shader that is missing or broken.
const Shader& OpenGLDevice::Loud() {
  if (!loud_) {
    loud_ = new Shader;
    loud_->SetName("loud");
    loud_->Parse(std::string(kLoudShader));
  }
  return *loud_;
}

// Makes program, state and inputs current for the next draw. False means that there is nothing to
// run: the shader lacks that pass, or it is a compute pass without a working program, which the
// loud shader cannot replace. Without a material or shader, or when a drawing pass has no working
// program, pass 0 of the loud shader takes over.
bool OpenGLDevice::Use(const std::shared_ptr<const MaterialState>& material, int pass,
                       const std::shared_ptr<const MaterialPropertyBlock>& properties,
                       bool isLamp) {
  const Shader* shader = material ? material->shader.Get() : nullptr;
  if (shader && (pass < 0 || pass >= shader->passCount())) return false;
  Program* program =
      shader ? &DeviceShader::Variant(*shader, pass, material->keywords, isLamp) : nullptr;
  if (!program || program->id == 0) {
    if (shader && !shader->Passes()[static_cast<std::size_t>(pass)].compute.empty()) return false;
    shader = &Loud();
    pass = 0;
    program = &DeviceShader::Variant(*shader, pass, {});
  }
  // A copy, so that the changes for a lamp do not reach the shader's own pass.
  PassState state = shader->Passes()[static_cast<std::size_t>(pass)].state;
  if (isLamp) {
    state.blend = PassState::Add;
    state.writeDepth = false;
  }
  SetState(state);
  // After SetState, since a lamp replaces the blend factors and the depth offset set there.
  SetLampState(isLamp);
  // Programs keep their uniforms, but texture units and buffer bindings are shared by all, so it
  // has to be the program used last. Materials and blocks are compared by address, not by content.
  // With source_ set the inputs are set each time, as that texture is not part of what is
  // remembered.
  if (program == last_ && program->material == material.get() &&
      program->properties == properties.get() && program->globals == globals_ && !source_)
    return true;
  glUseProgram(program->id);
  SetInputs(*program, material ? &material->values : nullptr, properties.get());
  BindBuffers(*program, material ? &material->values : nullptr, properties.get());
  program->material = material.get();
  program->properties = properties.get();
  program->globals = globals_;
  last_ = program;
  return true;
}

// Looks for a uniform in the properties of the draw, then in the material, then in the globals;
// the first that has it wins. One that nobody sets gets its standard value, because the program
// still holds what an earlier material gave it.
void OpenGLDevice::SetInputs(Program& program, const MaterialPropertyBlock* own,
                             const MaterialPropertyBlock* properties) {
  const MaterialPropertyBlock& globals = Shader::Globals();
  const auto find =
      [&](int id) -> std::pair<const MaterialPropertyBlock*, const MaterialPropertyBlock::Entry*> {
    for (const MaterialPropertyBlock* block : {properties, own, &globals})
      if (block)
        if (const auto* entry = block->Find(PropertyId(id))) return {block, entry};
    return {};
  };
  for (const Program::Uniform& uniform : program.uniforms) {
    const auto [block, entry] = find(uniform.id);
    if (uniform.unit >= 0) {
      BindTexture(uniform, entry);
    } else if (entry && entry->count > 0) {
      SetUniform(program.id, uniform, block->Floats(*entry), static_cast<int>(entry->count),
                 entry->type == MaterialPropertyBlock::kColor);
    } else if (uniform.texture) {
      // The size is that of the texture really bound, be it the white or the magenta one: 256 x
      // 128 gives 1/256, 1/128, 256, 128.
      const Ref<Texture> texture = Sampled(uniform.texture, find(uniform.texture).second).first;
      const auto width = static_cast<float>(texture->width());
      const auto height = static_cast<float>(texture->height());
      const float size[] = {1 / width, 1 / height, width, height};
      SetUniform(program.id, uniform, size, 4, false);
    } else {
      SetUniform(program.id, uniform, uniform.standard.data(), 16, false);
    }
  }
}

// Chooses what a sampler reads, with a layer, or -1 for the whole texture. source_ goes first, but
// only for mainTexture; then comes the entry, which hides a global target of the same name even
// when its own texture is lost. Lost ones show magenta; where there is none at all, white leaves
// what is multiplied by it as it is.
std::pair<Ref<Texture>, int> OpenGLDevice::Sampled(
    int id, const MaterialPropertyBlock::Entry* entry) const {
  static const int kMain = PropertyId("mainTexture").value;
  std::pair<Ref<Texture>, int> sampled{nullptr, -1};
  if (source_ && id == kMain) {
    sampled.first = source_;
  } else if (entry) {
    sampled.first = Ref<Texture>::From(entry->object);
    if (sampled.first.IsLost()) sampled.first = Texture2D::Magenta();
  } else if (const auto found = globalTargets_.find(id); found != globalTargets_.end()) {
    sampled = found->second;
  }
  if (!sampled.first) sampled.first = Texture2D::White();
  return sampled;
}

void OpenGLDevice::BindTexture(const Program::Uniform& uniform,
                               const MaterialPropertyBlock::Entry* entry) {
  const auto [texture, layer] = Sampled(uniform.id, entry);
  DeviceTexture& device = DeviceTexture::Of(*texture);
  const bool compares =
      uniform.type == GL_SAMPLER_2D_SHADOW || uniform.type == GL_SAMPLER_2D_ARRAY_SHADOW;
  const auto unit = static_cast<GLuint>(uniform.unit);
  glBindTextureUnit(unit, layer >= 0 ? device.View(layer) : device.id);
  glBindSampler(unit, SamplerFor(*texture, device.hasMips, compares));
}

GLuint OpenGLDevice::SamplerFor(const Texture& texture, bool hasMips, bool compares) {
  // Filter takes bits 0 and 1, wrap 2 and 3, mips 4, comparison 5, anisotropy the rest. Filter 1,
  // wrap 1, mips and level 4 make 1 + 4 + 16 + 256 = 277, and 277 >> 6 gives the 4 back below.
  const int key = static_cast<int>(texture.filterMode) | static_cast<int>(texture.wrapMode) << 2 |
                  hasMips << 4 | compares << 5 | std::clamp(texture.anisoLevel, 1, 16) << 6;
  GLuint& sampler = samplers_[key];
  if (sampler) return sampler;
  glCreateSamplers(1, &sampler);
  // With comparison on, linear filtering mixes the results of neighbouring comparisons, not the
  // depths, which softens the edges of shadows.
  const bool smooth = compares || texture.filterMode != FilterMode::Point;
  const GLenum plain = smooth ? GL_LINEAR : GL_NEAREST;
  const GLenum mips = texture.filterMode == FilterMode::Trilinear ? GL_LINEAR_MIPMAP_LINEAR
                      : smooth                                    ? GL_LINEAR_MIPMAP_NEAREST
                                                                  : GL_NEAREST;
  glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, static_cast<GLint>(plain));
  // A filter that asks for mips would make a texture without them incomplete, and it would read as
  // black.
  glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, static_cast<GLint>(hasMips ? mips : plain));
  static const bool stretches = epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic");
  if (stretches && hasMips && smooth)
    glSamplerParameterf(sampler, GL_TEXTURE_MAX_ANISOTROPY_EXT, static_cast<float>(key >> 6));
  static constexpr GLint kWraps[] = {GL_REPEAT, GL_CLAMP_TO_EDGE, GL_MIRRORED_REPEAT};
  const bool ends = compares && texture.wrapMode == TextureWrapMode::Clamp;
  const GLint wrap = ends ? GL_CLAMP_TO_BORDER : kWraps[static_cast<int>(texture.wrapMode)];
  for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
    glSamplerParameteri(sampler, axis, wrap);
  if (compares) {  // nothing throws shadows beyond the map
    constexpr float kFar[] = {1, 1, 1, 1};
    glSamplerParameterfv(sampler, GL_TEXTURE_BORDER_COLOR, kFar);
    glSamplerParameteri(sampler, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    // A read gives 1 where the reference is at most the stored depth; beyond a clamped map that
    // depth is 1, so a reference of 0.7 counts as lit.
    glSamplerParameteri(sampler, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
  }
  return sampler;
}

void OpenGLDevice::BindBuffers(const Program& program, const MaterialPropertyBlock* own,
                               const MaterialPropertyBlock* properties) {
  for (const Program::Block& block : program.buffers) {
    for (const MaterialPropertyBlock* values :
         std::initializer_list<const MaterialPropertyBlock*>{properties, own, &Shader::Globals()}) {
      const auto* entry = values ? values->Find(PropertyId(block.id)) : nullptr;
      if (!entry || entry->type != MaterialPropertyBlock::kBuffer) continue;
      if (const ComputeBuffer* buffer = Ref<ComputeBuffer>::From(entry->object).Get()) {
        const DeviceBuffer& device = DeviceBuffer::Of(*buffer);
        glBindBufferBase(GL_SHADER_STORAGE_BUFFER, block.binding,
                         block.counts ? device.counter : device.id);
      }
      // The first block with a buffer entry of that name decides, even if its buffer is gone; the
      // next ones are not asked.
      break;
    }
  }
}

void OpenGLDevice::SetState(const PassState& state) {
  if (state.blend == PassState::None) {
    glDisable(GL_BLEND);
  } else {
    // Indexed by blend, so the rows have to stay in the order of its values.
    static constexpr GLenum kFactors[][2] = {{GL_ONE, GL_ZERO},
                                             {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA},
                                             {GL_ONE, GL_ONE},
                                             {GL_DST_COLOR, GL_ZERO},
                                             {GL_ONE, GL_ONE_MINUS_SRC_ALPHA}};
    glEnable(GL_BLEND);
    // What is summed up may be four numbers; else alpha says how much is covered.
    glBlendFuncSeparate(kFactors[state.blend][0], kFactors[state.blend][1], GL_ONE,
                        state.blend == PassState::Add ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA);
  }
  if (state.cull == PassState::Off) {
    glDisable(GL_CULL_FACE);
  } else {
    glEnable(GL_CULL_FACE);
    glCullFace(state.cull == PassState::Back ? GL_BACK : GL_FRONT);
  }
  // GL writes no depth while the test is off, so a pass that always draws but writes depth needs
  // it on.
  if (state.test == PassState::Always && !state.writeDepth) {
    glDisable(GL_DEPTH_TEST);
  } else {
    static constexpr GLenum kTests[] = {GL_LEQUAL, GL_ALWAYS, GL_GEQUAL, GL_EQUAL};
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(kTests[state.test]);
    glDepthMask(state.writeDepth);
  }
  if (state.bias) {
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(state.bias, state.bias);
  } else {
    glDisable(GL_POLYGON_OFFSET_FILL);
  }
  const std::uint8_t mask = state.writeMask;
  // Bits 0 to 3 are red, green, blue and alpha: a mask of 7 writes the colour and leaves alpha
  // alone.
  glColorMask(mask & 1, mask >> 1 & 1, mask >> 2 & 1, mask >> 3 & 1);
}

/// A lamp takes the picture's alpha away where it has shone, so that nothing behind the visible
/// face or in one plane with it adds its light too. CommandBuffer's Clear puts it back.
void OpenGLDevice::SetLampState(bool isLamp) {
  if (isLamp) {
    // The light is multiplied by the alpha in the picture, which then becomes 0: where it was 1,
    // the first face adds all its light and a second one at that pixel adds nothing. Blending
    // itself must be on already, which Use ensures by choosing Add.
    glBlendFuncSeparate(GL_DST_ALPHA, GL_ONE, GL_ZERO, GL_ZERO);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(-0.02f, -2);  // cut by its box, surfaces lie not quite where they were
  }
  // Blending and offset are set on each call, as SetState has just changed them; only the clip
  // planes last from call to call.
  if (isLamp == isCut_) return;
  isCut_ = isLamp;
  // They must be off for other draws, since a plane that is on but not written by the shader gives
  // undefined results.
  for (GLenum side = 0; side < 6; ++side) (isLamp ? glEnable : glDisable)(GL_CLIP_DISTANCE0 + side);
}

}  // namespace engine
