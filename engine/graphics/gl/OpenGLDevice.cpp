#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/gl/Resources.h"

namespace engine {
namespace {

enum : GLuint { kCameraBlock = 0 };  // others are named by command::SetBlock

/// What shaders know of the camera; laid out as shaders/camera.glsl has it.
struct CameraBlock {
  Matrix4x4 view, projection, viewProjection, inverseViewProjection;
  Vector4 position;  ///< w is 1 for orthographic ones
  Vector4 target;    ///< width, height and their inverses
  Vector4 time;      ///< game time, real time, frame length, frame number
};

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

/// For draws that have no instances.
void SetMatrix(const Matrix4x4& matrix) {
  for (int row = 0; row < 3; ++row) {
    const Vector4 values = matrix.Row(row);
    glVertexAttrib4fv(kRow0 + static_cast<GLuint>(row), &values.x);
  }
}

class OpenGLDevice : public Device {
 public:
  OpenGLDevice();
  ~OpenGLDevice() override;

  Vector2 TargetSize() const override {
    return {static_cast<float>(width_), static_cast<float>(height_)};
  }
  bool Compile(const Shader& shader, int pass, const std::vector<std::string>& keywords) override {
    return DeviceShader::Variant(shader, pass, keywords).id != 0;
  }
  void Upload(const Texture& texture) override { DeviceTexture::Of(texture); }
  void Upload(const Mesh& mesh) override { DeviceMesh::Of(mesh, instances_); }
  std::vector<Color32> ReadPixels(RenderTexture& texture) override;
  void WriteBuffer(const ComputeBuffer& buffer, std::span<const std::byte> bytes) override;
  void ReadBuffer(const ComputeBuffer& buffer, std::span<std::byte> bytes) override;
  bool IsReady(const ComputeBuffer& buffer) override;
  void SetCounter(const ComputeBuffer& buffer, std::uint32_t count) override;
  void CopyCounter(const ComputeBuffer& from, const ComputeBuffer& to, int offset) override;
  void Show(RenderTexture& picture, int width, int height) override;
  const std::string& Name() const override { return name_; }

 protected:
  void Run(std::span<const Command> commands) override;

 private:
  void Do(const command::SetTarget& command);
  void Do(const command::SetViewport& command);
  void Do(const command::SetClip& command);
  void Do(const command::Clear& command);
  void Do(const command::SetCamera& command);
  void Do(const command::SetCameraTargets& command);
  void Do(const command::SetBlock& command);
  void Do(const command::Draw& command);
  void Do(const command::DrawShape& command);
  void Do(const command::DrawProcedural& command);
  void Do(const command::Blit& command);
  void Do(const command::SetGlobal& command);
  void Do(const command::SetGlobalTarget& command);
  void Do(const command::SetKeyword& command);
  void Do(const command::GetTemporary& command);
  void Do(const command::Dispatch& command);

  void MakeShapeArray();
  void MakeTriangle();
  Ref<Texture> Resolve(const RenderTarget& target) const;
  const std::shared_ptr<const MaterialState>& PlainCopy();
  const Shader& Loud();
  /// Readies a pass for drawing; false when there is nothing to draw with.
  bool Use(const std::shared_ptr<const MaterialState>& material, int pass,
           const std::shared_ptr<const MaterialPropertyBlock>& properties, bool isLamp = false);
  void SetInputs(Program& program, const MaterialPropertyBlock* own,
                 const MaterialPropertyBlock* properties);
  void SetState(const PassState& state);
  void SetLampState(bool isLamp);
  void BindTexture(const Program::Uniform& uniform, const MaterialPropertyBlock::Entry* entry);
  void BindBuffers(const Program& program, const MaterialPropertyBlock* own,
                   const MaterialPropertyBlock* properties);
  GLuint SamplerFor(const Texture& texture, bool hasMips, bool compares);
  std::size_t Stream(std::span<const command::Instance> instances);

  std::string name_;
  GLuint instances_ = 0, camera_ = 0, shapes_ = 0, shapeVertices_ = 0, shapeIndices_ = 0;
  GLuint empty_ = 0;     ///< a vertex array for shaders that make their own vertices
  GLuint triangle_ = 0;  ///< one that covers the whole target
  command::Instance* mapped_ = nullptr;
  std::size_t streamed_ = 0;
  std::map<int, GLuint> blocks_, samplers_;

  // What commands have set.
  RenderTarget cameraColor_, cameraDepth_;
  Ref<Texture> activeColor_, activeDepth_;
  int activeLayer_ = -1;
  int width_ = 0, height_ = 0;
  std::unordered_map<int, Ref<RenderTexture>> temporaries_;
  std::unordered_map<int, std::pair<Ref<Texture>, int>> globalTargets_;  ///< with a layer, or -1
  Ref<Texture> source_;                                                  ///< of the running blit

  std::shared_ptr<const MaterialState> copy_;  ///< of blits without a material
  Ref<Shader> loud_;                           ///< ends with the game that it was made in
  std::uint64_t globals_ = 0;                  ///< goes up whenever shared values may have changed
  const Program* last_ = nullptr;
  bool isCut_ = false;  ///< draws end at the box that a lamp reaches
};

constexpr std::size_t kStreamed = 1 << 17;  // instances

OpenGLDevice::OpenGLDevice() {
  static int contexts = 0;
  currentContext = ++contexts;
  name_ = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  DeviceShader::handsUniformsOn = name_.find("llvmpipe") != name_.npos;

  glCreateBuffers(1, &instances_);
  constexpr GLbitfield kMapped = GL_MAP_WRITE_BIT | GL_MAP_PERSISTENT_BIT | GL_MAP_COHERENT_BIT;
  constexpr auto kBytes = static_cast<GLsizeiptr>(kStreamed * sizeof(command::Instance));
  glNamedBufferStorage(instances_, kBytes, nullptr, kMapped);
  mapped_ = static_cast<command::Instance*>(glMapNamedBufferRange(instances_, 0, kBytes, kMapped));

  glCreateBuffers(1, &camera_);
  glCreateVertexArrays(1, &empty_);
  MakeShapeArray();
  MakeTriangle();

  // What shapes and vertices without an array see.
  SetMatrix(Matrix4x4::Identity);
  glVertexAttribI1ui(kFlags, 0);
  glVertexAttrib3f(kNormal, 0, 1, 0);

  glFrontFace(GL_CW);
  glEnable(GL_PROGRAM_POINT_SIZE);
}

OpenGLDevice::~OpenGLDevice() {
  currentContext = 0;
  ForgetFramebuffers();
}

void OpenGLDevice::MakeShapeArray() {
  glCreateBuffers(1, &shapeVertices_);
  glCreateBuffers(1, &shapeIndices_);
  glCreateVertexArrays(1, &shapes_);
  glVertexArrayElementBuffer(shapes_, shapeIndices_);
  glVertexArrayVertexBuffer(shapes_, 0, shapeVertices_, 0, sizeof(DrawVertex));
  glEnableVertexArrayAttrib(shapes_, kPosition);
  glEnableVertexArrayAttrib(shapes_, kUv);
  glEnableVertexArrayAttrib(shapes_, kColor);
  glVertexArrayAttribFormat(shapes_, kPosition, 3, GL_FLOAT, GL_FALSE, 0);
  glVertexArrayAttribFormat(shapes_, kUv, 2, GL_FLOAT, GL_FALSE, offsetof(DrawVertex, uv));
  glVertexArrayAttribFormat(shapes_, kColor, 4, GL_UNSIGNED_BYTE, GL_TRUE,
                            offsetof(DrawVertex, color));
  for (const GLuint attribute : {kPosition, kUv, kColor})
    glVertexArrayAttribBinding(shapes_, attribute, 0);
}

void OpenGLDevice::MakeTriangle() {
  const DrawVertex corners[] = {
      {{-1, -1}, {0, 0}, {}}, {{-1, 3}, {0, 2}, {}}, {{3, -1}, {2, 0}, {}}};
  GLuint triangle;
  glCreateBuffers(1, &triangle);
  glNamedBufferData(triangle, sizeof corners, corners, GL_STATIC_DRAW);
  glCreateVertexArrays(1, &triangle_);
  glVertexArrayVertexBuffer(triangle_, 0, triangle, 0, sizeof(DrawVertex));
  for (const GLuint attribute : {kPosition, kUv}) {
    glEnableVertexArrayAttrib(triangle_, attribute);
    glVertexArrayAttribBinding(triangle_, attribute, 0);
  }
  glVertexArrayAttribFormat(triangle_, kPosition, 3, GL_FLOAT, GL_FALSE, 0);
  glVertexArrayAttribFormat(triangle_, kUv, 2, GL_FLOAT, GL_FALSE, offsetof(DrawVertex, uv));
}

void OpenGLDevice::Run(std::span<const Command> commands) {
  ++globals_;
  last_ = nullptr;
  for (const Command& command : commands) std::visit([this](const auto& it) { Do(it); }, command);
}

// ---- Targets

Ref<Texture> OpenGLDevice::Resolve(const RenderTarget& target) const {
  switch (target.kind) {
    case RenderTarget::None:
      return {};
    case RenderTarget::Camera:
      return cameraColor_.texture;
    case RenderTarget::Depth:
      return cameraDepth_.texture;
    case RenderTarget::Active:
      return activeColor_ ? activeColor_ : activeDepth_;
    case RenderTarget::Texture:
      return target.texture;
    case RenderTarget::Temporary: {
      const auto found = temporaries_.find(target.name.value);
      return found != temporaries_.end() ? found->second : nullptr;
    }
  }
  return {};
}

void OpenGLDevice::Do(const command::SetTarget& command) {
  activeLayer_ = command.layer;
  activeColor_ = activeDepth_ = nullptr;
  static std::vector<GLuint> colors;
  colors.clear();
  GLuint depth = 0;
  for (const RenderTarget& target : command.colors) {
    const Ref<Texture> texture = Resolve(target);
    if (!texture) continue;
    const DeviceTexture& device = DeviceTexture::Of(*texture);
    const auto* drawn = dynamic_cast<const RenderTexture*>(texture.Get());
    width_ = texture->width();
    height_ = texture->height();
    if (drawn && drawn->format() == RenderTextureFormat::Depth) {
      depth = device.id;
      activeDepth_ = texture;
      continue;
    }
    colors.push_back(device.id);
    if (!activeColor_) activeColor_ = texture;
    if (depth == 0) depth = device.depth;
  }
  if (const Ref<Texture> texture = Resolve(command.depth)) {
    const DeviceTexture& device = DeviceTexture::Of(*texture);
    depth = device.depth ? device.depth : device.id;
    activeDepth_ = texture;
    width_ = texture->width();
    height_ = texture->height();
  }
  if (colors.empty() && depth == 0) return;
  glBindFramebuffer(GL_FRAMEBUFFER, FramebufferFor(colors, depth, command.layer));
  glViewport(0, 0, width_, height_);
}

void OpenGLDevice::Do(const command::SetViewport& command) {
  const Rect& pixels = command.pixels;
  glViewport(static_cast<GLint>(pixels.x), static_cast<GLint>(pixels.y),
             static_cast<GLsizei>(pixels.width), static_cast<GLsizei>(pixels.height));
}

void OpenGLDevice::Do(const command::SetClip& command) {
  if (!command.pixels) {
    glDisable(GL_SCISSOR_TEST);
    return;
  }
  const Rect& clip = *command.pixels;
  glEnable(GL_SCISSOR_TEST);
  glScissor(static_cast<GLint>(clip.x), static_cast<GLint>(clip.y),
            static_cast<GLsizei>(std::max(clip.width, 0.0f)),
            static_cast<GLsizei>(std::max(clip.height, 0.0f)));
}

void OpenGLDevice::Do(const command::Clear& command) {
  GLbitfield what = 0;
  if (command.color) {
    const Color color = command.background;
    glClearColor(color.r, color.g, color.b, color.a);
    const GLboolean hasHues = !command.alphaOnly;
    glColorMask(hasHues, hasHues, hasHues, GL_TRUE);
    what |= GL_COLOR_BUFFER_BIT;
  }
  if (command.depth) {
    glClearDepth(command.farthest);
    glDepthMask(GL_TRUE);
    what |= GL_DEPTH_BUFFER_BIT;
  }
  if (what) glClear(what);
}

void OpenGLDevice::Do(const command::SetCameraTargets& command) {
  cameraColor_ = command.color;
  cameraDepth_ = command.depth;
}

void OpenGLDevice::Do(const command::SetGlobal& command) {
  Shader::Globals().CopyFrom(command.values);
  ++globals_;
}

void OpenGLDevice::Do(const command::SetGlobalTarget& command) {
  ++globals_;
  const bool layered = command.target.kind == RenderTarget::Active && activeLayer_ >= 0;
  globalTargets_[command.name.value] = {Resolve(command.target), layered ? activeLayer_ : -1};
}

void OpenGLDevice::Do(const command::GetTemporary& command) {
  ++globals_;
  if (const auto old = temporaries_.find(command.name.value); old != temporaries_.end())
    RenderTexture::ReleaseTemporary(old->second);
  const auto size = [](int wanted, int own) {
    return wanted < 0 ? std::max(1, own / -wanted) : wanted;
  };
  const Ref<Texture> camera = cameraColor_.texture;
  const Ref<RenderTexture> texture = RenderTexture::GetTemporary(
      size(command.width, camera ? camera->width() : width_),
      size(command.height, camera ? camera->height() : height_), command.depthBits, command.format);
  texture->filterMode = command.filter;
  temporaries_[command.name.value] = texture;
  globalTargets_[command.name.value] = {texture, -1};
}

void OpenGLDevice::Do(const command::SetKeyword& command) {
  if (command.on)
    Shader::EnableKeyword(command.word);
  else
    Shader::DisableKeyword(command.word);
}

// ---- Blocks of numbers

void OpenGLDevice::Do(const command::SetCamera& command) {
  CameraBlock block;
  block.view = command.view;
  block.projection = command.projection;
  block.viewProjection = command.projection * command.view;
  block.inverseViewProjection = block.viewProjection.Inverse();
  const bool orthographic = command.projection(3, 3) == 1;
  block.position = Vector4(command.view.Inverse().Position(), orthographic ? 1.0f : 0.0f);
  const auto width = static_cast<float>(width_), height = static_cast<float>(height_);
  block.target = {width, height, 1 / width, 1 / height};
  block.time = {Time::time, Time::unscaledTime, Time::deltaTime,
                static_cast<float>(Time::frameCount)};
  glNamedBufferData(camera_, sizeof block, &block, GL_STREAM_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, kCameraBlock, camera_);
}

void OpenGLDevice::Do(const command::SetBlock& command) {
  GLuint& buffer = blocks_[command.binding];
  if (buffer == 0) glCreateBuffers(1, &buffer);
  glNamedBufferData(buffer, static_cast<GLsizeiptr>(command.values.size() * sizeof(Vector4)),
                    command.values.data(), GL_STREAM_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, static_cast<GLuint>(command.binding), buffer);
}

// ---- Materials

/// For whoever draws with a shader that is missing or broken.
const Shader& OpenGLDevice::Loud() {
  if (!loud_) {
    loud_ = new Shader;
    loud_->SetName("loud");
    loud_->Parse(std::string(kLoudShader));
  }
  return *loud_;
}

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
  PassState state = shader->Passes()[static_cast<std::size_t>(pass)].state;
  if (isLamp) {
    state.blend = PassState::Add;
    state.writeDepth = false;
  }
  SetState(state);
  SetLampState(isLamp);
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
      const auto [from, measured] = find(uniform.texture);
      static const int kMain = PropertyId("mainTexture").value;
      const auto target = globalTargets_.find(uniform.texture);
      Ref<Texture> texture = uniform.texture == kMain && source_ ? source_
                             : measured                       ? Ref<Texture>::From(measured->object)
                             : target != globalTargets_.end() ? target->second.first
                                                              : nullptr;
      const float width = texture ? static_cast<float>(texture->width()) : 1;
      const float height = texture ? static_cast<float>(texture->height()) : 1;
      const float size[] = {1 / width, 1 / height, width, height};
      SetUniform(program.id, uniform, size, 4, false);
    } else {
      SetUniform(program.id, uniform, uniform.standard.data(), 16, false);
    }
  }
}

void OpenGLDevice::BindTexture(const Program::Uniform& uniform,
                               const MaterialPropertyBlock::Entry* entry) {
  static const int kMain = PropertyId("mainTexture").value;
  Ref<Texture> texture;
  int layer = -1;
  if (source_ && uniform.id == kMain) {
    texture = source_;
  } else if (entry) {
    texture = Ref<Texture>::From(entry->object);
    if (texture.IsLost()) texture = Texture2D::Magenta();
  } else if (const auto found = globalTargets_.find(uniform.id); found != globalTargets_.end()) {
    texture = found->second.first;
    layer = found->second.second;
  }
  if (!texture) texture = Texture2D::White();
  DeviceTexture& device = DeviceTexture::Of(*texture);
  const bool compares =
      uniform.type == GL_SAMPLER_2D_SHADOW || uniform.type == GL_SAMPLER_2D_ARRAY_SHADOW;
  const auto unit = static_cast<GLuint>(uniform.unit);
  glBindTextureUnit(unit, layer >= 0 ? device.View(layer) : device.id);
  glBindSampler(unit, SamplerFor(*texture, device.hasMips, compares));
}

GLuint OpenGLDevice::SamplerFor(const Texture& texture, bool hasMips, bool compares) {
  const int key = static_cast<int>(texture.filterMode) | static_cast<int>(texture.wrapMode) << 2 |
                  hasMips << 4 | compares << 5 | std::clamp(texture.anisoLevel, 1, 16) << 6;
  GLuint& sampler = samplers_[key];
  if (sampler) return sampler;
  glCreateSamplers(1, &sampler);
  const bool smooth = compares || texture.filterMode != FilterMode::Point;
  const GLenum plain = smooth ? GL_LINEAR : GL_NEAREST;
  const GLenum mips = texture.filterMode == FilterMode::Trilinear ? GL_LINEAR_MIPMAP_LINEAR
                      : smooth                                    ? GL_LINEAR_MIPMAP_NEAREST
                                                                  : GL_NEAREST;
  glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, static_cast<GLint>(plain));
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
      break;
    }
  }
}

void OpenGLDevice::SetState(const PassState& state) {
  if (state.blend == PassState::None) {
    glDisable(GL_BLEND);
  } else {
    static constexpr GLenum kFactors[][2] = {{GL_ONE, GL_ZERO},
                                             {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA},
                                             {GL_ONE, GL_ONE},
                                             {GL_DST_COLOR, GL_ZERO},
                                             {GL_ONE, GL_ONE_MINUS_SRC_ALPHA}};
    glEnable(GL_BLEND);
    glBlendFuncSeparate(kFactors[state.blend][0], kFactors[state.blend][1], GL_ONE,
                        GL_ONE_MINUS_SRC_ALPHA);
  }
  if (state.cull == PassState::Off) {
    glDisable(GL_CULL_FACE);
  } else {
    glEnable(GL_CULL_FACE);
    glCullFace(state.cull == PassState::Back ? GL_BACK : GL_FRONT);
  }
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
  glColorMask(mask & 1, mask >> 1 & 1, mask >> 2 & 1, mask >> 3 & 1);
}

/// A lamp takes the picture's alpha away where it has shone, so that nothing behind the visible
/// face or in one plane with it adds its light too. CommandBuffer's Clear puts it back.
void OpenGLDevice::SetLampState(bool isLamp) {
  if (isLamp) {
    glBlendFuncSeparate(GL_DST_ALPHA, GL_ONE, GL_ZERO, GL_ZERO);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(-0.02f, -2);  // cut by its box, surfaces lie not quite where they were
  }
  if (isLamp == isCut_) return;
  isCut_ = isLamp;
  for (GLenum side = 0; side < 6; ++side) (isLamp ? glEnable : glDisable)(GL_CLIP_DISTANCE0 + side);
}

// ---- Draws

std::size_t OpenGLDevice::Stream(std::span<const command::Instance> instances) {
  if (streamed_ + instances.size() > kStreamed) {
    glFinish();  // draws may still read the beginning
    streamed_ = 0;
  }
  const std::size_t first = streamed_;
  const std::size_t count = std::min(instances.size(), kStreamed);
  std::memcpy(mapped_ + first, instances.data(), count * sizeof(command::Instance));
  streamed_ += count;
  return first;
}

void OpenGLDevice::Do(const command::Draw& command) {
  const Mesh* mesh = command.mesh.Get();
  if (!mesh || command.instances.empty()) return;
  const DeviceMesh& device = DeviceMesh::Of(*mesh, instances_);
  const auto index = static_cast<std::size_t>(command.subMesh);
  if (index >= device.parts.size() || device.parts[index].count == 0) return;
  if (!Use(command.material, command.pass, command.properties, command.isLamp)) return;
  const DeviceMesh::Part& part = device.parts[index];
  glFrontFace(command.mirrored ? GL_CCW : GL_CW);
  glBindVertexArray(device.array);
  glDrawElementsInstancedBaseInstance(part.mode, part.count, device.indexType,
                                      reinterpret_cast<const void*>(part.offset),
                                      static_cast<GLsizei>(command.instances.size()),
                                      static_cast<GLuint>(Stream(command.instances)));
  if (command.mirrored) glFrontFace(GL_CW);
}

void OpenGLDevice::Do(const command::DrawShape& command) {
  if (command.indices.empty() || !Use(command.material, command.pass, command.properties)) return;
  glNamedBufferData(shapeVertices_,
                    static_cast<GLsizeiptr>(command.vertices.size() * sizeof(DrawVertex)),
                    command.vertices.data(), GL_STREAM_DRAW);
  glNamedBufferData(shapeIndices_,
                    static_cast<GLsizeiptr>(command.indices.size() * sizeof(std::uint32_t)),
                    command.indices.data(), GL_STREAM_DRAW);
  if (command.clip) Do(command::SetClip{command.clip});
  glBindVertexArray(shapes_);
  glDrawElements(command.topology == MeshTopology::Lines ? GL_LINES : GL_TRIANGLES,
                 static_cast<GLsizei>(command.indices.size()), GL_UNSIGNED_INT, nullptr);
  if (command.clip) glDisable(GL_SCISSOR_TEST);
}

void OpenGLDevice::Do(const command::DrawProcedural& command) {
  if (!Use(command.material, command.pass, command.properties)) return;
  const GLenum mode = command.topology == MeshTopology::Points  ? GL_POINTS
                      : command.topology == MeshTopology::Lines ? GL_LINES
                                                                : GL_TRIANGLES;
  glBindVertexArray(empty_);
  SetMatrix(command.matrix);
  if (const ComputeBuffer* arguments = command.arguments.Get()) {
    glMemoryBarrier(GL_ALL_BARRIER_BITS);
    glBindBuffer(GL_DRAW_INDIRECT_BUFFER, DeviceBuffer::Of(*arguments).id);
    glDrawArraysIndirect(mode, nullptr);
  } else {
    glDrawArraysInstanced(mode, 0, command.vertexCount, command.instanceCount);
  }
  SetMatrix(Matrix4x4::Identity);
}

static void CopyPixels(const Texture& source, const Texture& target) {
  glCopyImageSubData(DeviceTexture::Of(source).id, GL_TEXTURE_2D, 0, 0, 0, 0,
                     DeviceTexture::Of(target).id, GL_TEXTURE_2D, 0, 0, 0, 0, source.width(),
                     source.height(), 1);
}

/// Pixel for pixel, which is far cheaper than drawing. False when they aren't alike.
static bool CopyWhole(const Texture& source, const Texture& target) {
  const auto* from = dynamic_cast<const RenderTexture*>(&source);
  const auto* to = dynamic_cast<const RenderTexture*>(&target);
  if (!from || !to || from == to || from->format() != to->format() ||
      from->format() == RenderTextureFormat::Depth || from->width() != to->width() ||
      from->height() != to->height())
    return false;
  CopyPixels(source, target);
  return true;
}

const std::shared_ptr<const MaterialState>& OpenGLDevice::PlainCopy() {
  if (!copy_ || !copy_->shader) {
    auto plain = std::make_shared<MaterialState>();
    plain->shader = Shader::Find("copy");
    copy_ = plain;
  }
  return copy_;
}

void OpenGLDevice::Do(const command::Blit& command) {
  Ref<Texture> source = Resolve(command.source);
  const Ref<Texture> target = Resolve(command.target);
  if (!target) return;
  if (!source) source = Texture2D::White();
  const Rect whole(0, 0, static_cast<float>(target->width()), static_cast<float>(target->height()));
  if (!command.material && command.viewport.value_or(whole) == whole && CopyWhole(*source, *target))
    return;
  Ref<RenderTexture> spare;
  if (source == target) {  // read from a copy
    const auto* drawn = dynamic_cast<const RenderTexture*>(source.Get());
    spare = RenderTexture::GetTemporary(source->width(), source->height(), 0,
                                        drawn ? drawn->format() : RenderTextureFormat::Default);
    CopyPixels(*source, *spare);
    spare->filterMode = source->filterMode;
    source = spare;
  }
  Do(command::SetTarget{{command.target}, command.depth, -1});

  const std::shared_ptr<const MaterialState>& material =
      command.material ? command.material : PlainCopy();
  const Shader* shader = material->shader.Get();
  const int last = command.pass >= 0 ? command.pass : shader ? shader->passCount() - 1 : 0;
  if (command.viewport) Do(command::SetViewport{*command.viewport});
  source_ = source;
  glBindVertexArray(triangle_);
  for (int pass = std::max(command.pass, 0); pass <= last; ++pass)
    if (Use(material, pass, command.properties)) glDrawArrays(GL_TRIANGLES, 0, 3);
  source_ = nullptr;
  last_ = nullptr;
  RenderTexture::ReleaseTemporary(spare);
}

void OpenGLDevice::Do(const command::Dispatch& command) {
  if (!Use(command.shader, command.kernel, nullptr)) return;
  glDispatchCompute(static_cast<GLuint>(command.x), static_cast<GLuint>(command.y),
                    static_cast<GLuint>(command.z));
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
}

// ---- The rest

std::vector<Color32> OpenGLDevice::ReadPixels(RenderTexture& texture) {
  std::vector<Color32> pixels(static_cast<std::size_t>(texture.width()) *
                              static_cast<std::size_t>(texture.height()));
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glGetTextureImage(DeviceTexture::Of(texture).id, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                    static_cast<GLsizei>(pixels.size() * sizeof(Color32)), pixels.data());
  return pixels;
}

void OpenGLDevice::WriteBuffer(const ComputeBuffer& buffer, std::span<const std::byte> bytes) {
  glNamedBufferSubData(DeviceBuffer::Of(buffer).id, 0, static_cast<GLsizeiptr>(bytes.size()),
                       bytes.data());
}

void OpenGLDevice::ReadBuffer(const ComputeBuffer& buffer, std::span<std::byte> bytes) {
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
  glGetNamedBufferSubData(DeviceBuffer::Of(buffer).id, 0, static_cast<GLsizeiptr>(bytes.size()),
                          bytes.data());
}

bool OpenGLDevice::IsReady(const ComputeBuffer& buffer) {
  GLsync& fence = DeviceBuffer::Of(buffer).fence;
  if (!fence) fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
  if (glClientWaitSync(fence, GL_SYNC_FLUSH_COMMANDS_BIT, 0) == GL_TIMEOUT_EXPIRED) return false;
  glDeleteSync(std::exchange(fence, nullptr));
  return true;
}

void OpenGLDevice::SetCounter(const ComputeBuffer& buffer, std::uint32_t count) {
  glNamedBufferSubData(DeviceBuffer::Of(buffer).counter, 0, sizeof count, &count);
}

void OpenGLDevice::CopyCounter(const ComputeBuffer& from, const ComputeBuffer& to, int offset) {
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
  glCopyNamedBufferSubData(DeviceBuffer::Of(from).counter, DeviceBuffer::Of(to).id, 0, offset,
                           sizeof(std::uint32_t));
}

void OpenGLDevice::Show(RenderTexture& picture, int width, int height) {
  glBindFramebuffer(GL_FRAMEBUFFER, 0);  // or some drivers never notice that the window has grown
  const GLuint from = FramebufferFor({DeviceTexture::Of(picture).id}, 0, -1);
  glBlitNamedFramebuffer(from, 0, 0, 0, picture.width(), picture.height(), 0, 0, width, height,
                         GL_COLOR_BUFFER_BIT, GL_LINEAR);
}

}  // namespace

std::unique_ptr<Device> MakeOpenGLDevice() { return std::make_unique<OpenGLDevice>(); }

}  // namespace engine
