/*
 * Carries out lists of rendering commands as OpenGL calls. Run hands each command to the Do
 * overload of its type. Some of these only leave state in members, such as the current targets,
 * their size, temporary textures and global ones, and later commands read it, so their order
 * matters. Draws first ask Use to ready the material's pass and do nothing if it can't. Instances
 * go through a buffer that stays mapped and is filled half by half, while other vertex and block
 * data gets new storage with each command.
 */
#include "engine/graphics/gl/OpenGLDevice.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "engine/base/Time.h"

namespace engine {
namespace {

enum : GLuint { kCameraBlock = 0 };  // others are named by command::SetBlock

/// What shaders know of the camera; laid out as shaders/camera.glsl has it.
struct CameraBlock {
  // Under std140 rules whole matrices and four-part vectors leave no gaps; a lone float or Vector3
  // among them would need padding.
  Matrix4x4 view, projection, viewProjection, inverseViewProjection;
  Vector4 position;  ///< w is 1 for orthographic ones
  Vector4 target;    ///< width, height and their inverses
  Vector4 time;      ///< game time, real time, frame length, frame number
};

/// For draws that have no instances.
void SetMatrix(const Matrix4x4& matrix) {
  // Sets the values that a vertex array without these attributes falls back to. They belong to the
  // context and not to an array, so they stay until set again.
  for (int row = 0; row < 3; ++row) {
    const Vector4 values = matrix.Row(row);
    glVertexAttrib4fv(kRow0 + static_cast<GLuint>(row), &values.x);
  }
}

// That is 131072 for each half of the instance buffer.
constexpr std::size_t kHalf = 1 << 17;  // instances

/// What shaders let things swing by. Many cards know the sine of large numbers only roughly, and a
/// float would go on in leaps after hours of play: so it begins anew, after a whole number of most
/// beats.
float ShortTime(double seconds) { return static_cast<float>(std::fmod(seconds, 720)); }

}  // namespace

OpenGLDevice::OpenGLDevice() {
  static int contexts = 0;
  // Contexts are numbered from 1, so the 0 that the destructor sets matches none of them.
  currentContext = ++contexts;
  name_ = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  // Mesa's software renderer goes by this name. The choice has to stand before the first shader is
  // built, since Variant passes it to Build.
  DeviceShader::handsUniformsOn = name_.find("llvmpipe") != name_.npos;

  glCreateBuffers(1, &instances_);
  // Persistent lets draws read the buffer while it stays mapped; coherent makes writes visible to
  // later draws without a flush.
  constexpr GLbitfield kMapped = GL_MAP_WRITE_BIT | GL_MAP_PERSISTENT_BIT | GL_MAP_COHERENT_BIT;
  constexpr auto kBytes = static_cast<GLsizeiptr>(2 * kHalf * sizeof(command::Instance));
  glNamedBufferStorage(instances_, kBytes, nullptr, kMapped);
  mapped_ = static_cast<command::Instance*>(glMapNamedBufferRange(instances_, 0, kBytes, kMapped));

  glCreateBuffers(1, &camera_);
  // It has no attributes, but the core profile refuses to draw without a bound vertex array.
  glCreateVertexArrays(1, &empty_);
  MakeShapeArray();
  MakeTriangle();

  // What shapes and vertices without an array see.
  SetMatrix(Matrix4x4::Identity);
  glVertexAttribI1ui(kFlags, 0);
  glVertexAttrib3f(kNormal, 0, 1, 0);

  // Clockwise is the rule for all draws; Draw turns it round for mirrored instances and must put
  // it back.
  glFrontFace(GL_CW);
}

OpenGLDevice::~OpenGLDevice() {
  currentContext = 0;
  ForgetFramebuffers();
}

// The buffers stay empty until DrawShape fills them. The array refers to them by name, so it needs
// no change when they get new storage.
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

// One triangle reaches beyond the target instead of two meeting in a diagonal. Its corners at 3
// lie outside the visible range of -1 to 1, and uv runs to 2 there, so at the target's edge,
// halfway along, uv is 1.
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
  // Shared values may have changed since the last run, so nothing remembered from it counts as
  // current.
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
      // When only depth is being drawn, as for a shadow map, the depth texture is the active one.
      return activeColor_ ? activeColor_ : activeDepth_;
    case RenderTarget::Texture:
      return target.texture;
    case RenderTarget::Temporary: {
      const auto found = temporaries_.find(target.name.value);
      // A name that no GetTemporary has made gives null, which callers treat as no texture.
      return found != temporaries_.end() ? found->second : nullptr;
    }
  }
  return {};
}

// Gathers color and depth names, then binds a framebuffer for that set. Depth comes from the
// explicit depth target if there is one, else from a depth texture among the colors or from the
// depth that a color texture brings along.
void OpenGLDevice::Do(const command::SetTarget& command) {
  activeLayer_ = command.layer;
  activeColor_ = activeDepth_ = nullptr;
  static std::vector<GLuint> colors;
  colors.clear();
  GLuint depth = 0;
  for (const RenderTarget& target : command.colors) {
    const Ref<Texture> texture = Resolve(target);
    // Targets that don't resolve are left out, so the colors after them move up a place.
    if (!texture) continue;
    const DeviceTexture& device = DeviceTexture::Of(*texture);
    const auto* drawn = dynamic_cast<const RenderTexture*>(texture.Get());
    width_ = texture->width();
    height_ = texture->height();
    // A depth texture listed as a color can't be a color attachment, so it serves as depth.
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
    // A color texture lends the depth buffer that belongs to it; a depth texture has none besides
    // itself.
    depth = device.depth ? device.depth : device.id;
    activeDepth_ = texture;
    width_ = texture->width();
    height_ = texture->height();
  }
  if (colors.empty() && depth == 0) return;
  glBindFramebuffer(GL_FRAMEBUFFER, FramebufferFor(colors, depth, command.layer));
  // Each change of target resets the viewport to the whole of it, so SetViewport has to come
  // afterwards.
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
  // OpenGL rejects a negative size and would keep the old box. Clamped to 0, an empty clip hides
  // everything, as it should.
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
    // glClear obeys the write masks, and an earlier pass may have left them closed. With alphaOnly
    // the hues stay masked, so just the alpha is cleared.
    glColorMask(hasHues, hasHues, hasHues, GL_TRUE);
    what |= GL_COLOR_BUFFER_BIT;
  }
  if (command.depth) {
    glClearDepth(command.farthest);
    // A closed depth mask would make the depth clear do nothing.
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
  // A layer counts only for the active target, and only if one was chosen; -1 means the whole
  // texture. The target is resolved now, so a later SetTarget doesn't change what the name stands
  // for.
  const bool layered = command.target.kind == RenderTarget::Active && activeLayer_ >= 0;
  globalTargets_[command.name.value] = {Resolve(command.target), layered ? activeLayer_ : -1};
}

void OpenGLDevice::Do(const command::GetTemporary& command) {
  ++globals_;
  // Asking again under a name replaces its texture, so the old one is given back first.
  if (const auto old = temporaries_.find(command.name.value); old != temporaries_.end())
    RenderTexture::ReleaseTemporary(old->second);
  // Negative sizes are fractions of the camera's: -2 with a width of 1920 gives 960. Small targets
  // stop at 1 pixel, as 1 / 2 would give 0.
  const auto size = [](int wanted, int own) {
    return wanted < 0 ? std::max(1, own / -wanted) : wanted;
  };
  // Without a camera texture the size of the current target stands in.
  const Ref<Texture> camera = cameraColor_.texture;
  const Ref<RenderTexture> texture = RenderTexture::GetTemporary(
      size(command.width, camera ? camera->width() : width_),
      size(command.height, camera ? camera->height() : height_), command.depthBits, command.format);
  texture->filterMode = command.filter;
  temporaries_[command.name.value] = texture;
  // Shaders can sample it under the same name right away, without a SetGlobalTarget.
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
  // View is applied first, then projection; the inverse leads from clip space back to the world.
  block.viewProjection = command.projection * command.view;
  block.inverseViewProjection = block.viewProjection.Inverse();
  // The last corner of a projection matrix is 1 for orthographic ones and 0 for perspective ones.
  const bool orthographic = command.projection(3, 3) == 1;
  // View leads from world to camera, so the position in its inverse is where the camera stands.
  block.position = Vector4(command.view.Inverse().Position(), orthographic ? 1.0f : 0.0f);
  const auto width = static_cast<float>(width_), height = static_cast<float>(height_);
  // Taken from the target that is set now. Set the target before the camera: the block isn't
  // written again when the target changes, and a size of 0 would make the inverses infinite.
  block.target = {width, height, 1 / width, 1 / height};
  block.time = {ShortTime(Time::exactTime), ShortTime(Time::unscaledTime), Time::deltaTime,
                static_cast<float>(Time::frameCount)};
  // New storage each time lets draws that are still waiting keep the numbers they were issued
  // with.
  glNamedBufferData(camera_, sizeof block, &block, GL_STREAM_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, kCameraBlock, camera_);
}

void OpenGLDevice::Do(const command::SetBlock& command) {
  // A binding seen for the first time gets 0 from the map, and so its own buffer, which is then
  // kept.
  GLuint& buffer = blocks_[command.binding];
  if (buffer == 0) glCreateBuffers(1, &buffer);
  glNamedBufferData(buffer, static_cast<GLsizeiptr>(command.values.size() * sizeof(Vector4)),
                    command.values.data(), GL_STREAM_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, static_cast<GLuint>(command.binding), buffer);
}

// ---- Draws

/// Draws may still read what was written last: so one half is filled while they read the other.
/// Waiting for all of them would cost a frame every few seconds.
std::size_t OpenGLDevice::Stream(std::span<const command::Instance> instances) {
  const std::size_t count = std::min(instances.size(), kHalf);
  // Instances of one draw must lie side by side, so they aren't split: with 131000 used, 100 more
  // would end at 131100, past 131072, and go to the start of the other half.
  if (streamed_ + count > kHalf) {
    // Marks the end of the draws issued so far, the ones that read the half being left. It is
    // waited for when that half's turn comes again.
    read_[half_] = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    half_ = 1 - half_;
    streamed_ = 0;
    // Null at the first change, when the other half hasn't been used yet. Taking it out keeps a
    // deleted fence from being waited for again.
    if (const GLsync read = std::exchange(read_[half_], nullptr)) {
      // The time is in nanoseconds, so each wait lasts up to a second and is repeated until the
      // fence is reached. The flush makes sure that the fence gets to the card at all.
      while (glClientWaitSync(read, GL_SYNC_FLUSH_COMMANDS_BIT, 1'000'000'000) ==
             GL_TIMEOUT_EXPIRED) {
      }
      glDeleteSync(read);
    }
  }
  // An index into the whole buffer, as the base instance needs it: 10 into the second half is
  // 131072 + 10 = 131082.
  const std::size_t first = half_ * kHalf + streamed_;
  std::memcpy(mapped_ + first, instances.data(), count * sizeof(command::Instance));
  streamed_ += count;
  return first;
}

void OpenGLDevice::Do(const command::Draw& command) {
  const Mesh* mesh = command.mesh.Get();
  if (!mesh || command.instances.empty()) return;
  const DeviceMesh& device = DeviceMesh::Of(*mesh, instances_);
  // A negative sub mesh becomes a huge number here and fails the range check below.
  const auto index = static_cast<std::size_t>(command.subMesh);
  if (index >= device.parts.size() || device.parts[index].count == 0) return;
  if (!Use(command.material, command.pass, command.properties, command.isLamp)) return;
  const DeviceMesh::Part& part = device.parts[index];
  // Mirroring reverses the winding of triangles, so the other side has to count as the front, or
  // culling would drop the wrong ones.
  glFrontFace(command.mirrored ? GL_CCW : GL_CW);
  glBindVertexArray(device.array);
  // Streaming comes last, after the checks above, so skipped draws take no room in the instance
  // buffer. The offset is in bytes within the mesh's index buffer, though passed as a pointer.
  glDrawElementsInstancedBaseInstance(part.mode, part.count, device.indexType,
                                      reinterpret_cast<const void*>(part.offset),
                                      static_cast<GLsizei>(command.instances.size()),
                                      static_cast<GLuint>(Stream(command.instances)));
  if (command.mirrored) glFrontFace(GL_CW);
}

void OpenGLDevice::Do(const command::DrawShape& command) {
  if (command.indices.empty() || !Use(command.material, command.pass, command.properties)) return;
  // Fresh storage for each shape, so that shapes drawn just before can still read theirs.
  glNamedBufferData(shapeVertices_,
                    static_cast<GLsizeiptr>(command.vertices.size() * sizeof(DrawVertex)),
                    command.vertices.data(), GL_STREAM_DRAW);
  glNamedBufferData(shapeIndices_,
                    static_cast<GLsizeiptr>(command.indices.size() * sizeof(std::uint32_t)),
                    command.indices.data(), GL_STREAM_DRAW);
  // The box holds for this shape alone and is switched off below, or it would cut later draws too.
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
  // There is no vertex data: the shader makes its vertices from their numbers, and the matrix
  // reaches it through the fallback attributes.
  glBindVertexArray(empty_);
  SetMatrix(command.matrix);
  if (const ComputeBuffer* arguments = command.arguments.Get()) {
    // A compute shader may have written the arguments; without the barrier the draw could read old
    // counts.
    glMemoryBarrier(GL_ALL_BARRIER_BITS);
    glBindBuffer(GL_DRAW_INDIRECT_BUFFER, DeviceBuffer::Of(*arguments).id);
    // Null means that the counts start at byte 0 of the bound buffer.
    glDrawArraysIndirect(mode, nullptr);
  } else {
    glDrawArraysInstanced(mode, 0, command.vertexCount, command.instanceCount);
  }
  // Shapes share these fallback values and expect the identity.
  SetMatrix(Matrix4x4::Identity);
}

// Copies the first mip level over the source's full size, so the target must be at least as large
// and of a compatible format. No framebuffer or shader is involved.
static void CopyPixels(const Texture& source, const Texture& target) {
  glCopyImageSubData(DeviceTexture::Of(source).id, GL_TEXTURE_2D, 0, 0, 0, 0,
                     DeviceTexture::Of(target).id, GL_TEXTURE_2D, 0, 0, 0, 0, source.width(),
                     source.height(), 1);
}

/// Pixel for pixel, which is far cheaper than drawing. False when they aren't alike.
static bool CopyWhole(const Texture& source, const Texture& target) {
  const auto* from = dynamic_cast<const RenderTexture*>(&source);
  const auto* to = dynamic_cast<const RenderTexture*>(&target);
  // Copying converts and scales nothing, so format and size must match. Depth textures, and those
  // that aren't render textures, are left to drawing.
  if (!from || !to || from == to || from->format() != to->format() ||
      from->format() == RenderTextureFormat::Depth || from->width() != to->width() ||
      from->height() != to->height())
    return false;
  CopyPixels(source, target);
  return true;
}

const std::shared_ptr<const MaterialState>& OpenGLDevice::PlainCopy() {
  // Made on first use, and again if the shader it refers to has gone.
  if (!copy_ || !copy_->shader) {
    auto plain = std::make_shared<MaterialState>();
    plain->shader = Shader::Find("copy");
    copy_ = plain;
  }
  return copy_;
}

// Tries a plain copy first and otherwise draws the large triangle once per pass, with the source
// kept in source_ meanwhile.
void OpenGLDevice::Do(const command::Blit& command) {
  Ref<Texture> source = Resolve(command.source);
  const Ref<Texture> target = Resolve(command.target);
  if (!target) return;
  if (!source) source = Texture2D::White();
  const Rect whole(0, 0, static_cast<float>(target->width()), static_cast<float>(target->height()));
  // A viewport that spans the whole target counts as none. This path leaves the active target
  // alone, while drawing makes the blit's target the active one.
  if (!command.material && command.viewport.value_or(whole) == whole && CopyWhole(*source, *target))
    return;
  Ref<RenderTexture> spare;
  // Sampling a texture while drawing into it gives undefined results in OpenGL.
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
  // A negative pass means all of them: with 3 passes the loop runs from 0 to 2, while pass 1 runs
  // from 1 to 1.
  const int last = command.pass >= 0 ? command.pass : shader ? shader->passCount() - 1 : 0;
  // Must follow SetTarget, which has just set the viewport to the whole target.
  if (command.viewport) Do(command::SetViewport{*command.viewport});
  source_ = source;
  glBindVertexArray(triangle_);
  for (int pass = std::max(command.pass, 0); pass <= last; ++pass)
    if (Use(material, pass, command.properties)) glDrawArrays(GL_TRIANGLES, 0, 3);
  source_ = nullptr;
  // What was set up for this source doesn't hold for the next draw.
  last_ = nullptr;
  RenderTexture::ReleaseTemporary(spare);
}

void OpenGLDevice::Do(const command::Dispatch& command) {
  if (!Use(command.shader, command.kernel, nullptr)) return;
  glDispatchCompute(static_cast<GLuint>(command.x), static_cast<GLuint>(command.y),
                    static_cast<GLuint>(command.z));
  // Shader writes aren't ordered with later reads by themselves; this lets draws, copies and
  // further dispatches see the results.
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
}

// ---- The rest

std::vector<Color32> OpenGLDevice::ReadPixels(RenderTexture& texture) {
  std::vector<Color32> pixels(static_cast<std::size_t>(texture.width()) *
                              static_cast<std::size_t>(texture.height()));
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  // The card converts to 8 bits per channel whatever the texture's format. The call returns when
  // the pixels have arrived, so it waits for pending draws.
  glGetTextureImage(DeviceTexture::Of(texture).id, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                    static_cast<GLsizei>(pixels.size() * sizeof(Color32)), pixels.data());
  return pixels;
}

DeviceCounts OpenGLDevice::Count() const {
  return {DeviceTexture::count, DeviceMesh::count + DeviceBuffer::count, CountFramebuffers()};
}

void OpenGLDevice::WriteBuffer(const ComputeBuffer& buffer, std::span<const std::byte> bytes) {
  glNamedBufferSubData(DeviceBuffer::Of(buffer).id, 0, static_cast<GLsizeiptr>(bytes.size()),
                       bytes.data());
}

void OpenGLDevice::ReadBuffer(const ComputeBuffer& buffer, std::span<std::byte> bytes) {
  // Makes what shaders have written visible to the read, which itself waits for the card.
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
  glGetNamedBufferSubData(DeviceBuffer::Of(buffer).id, 0, static_cast<GLsizeiptr>(bytes.size()),
                          bytes.data());
}

// Meant to be asked repeatedly. The first call places a fence behind the work issued so far, later
// ones look whether it has been reached, and the call that finds it so removes it, so that the
// next question starts anew.
bool OpenGLDevice::IsReady(const ComputeBuffer& buffer) {
  GLsync& fence = DeviceBuffer::Of(buffer).fence;
  if (!fence) fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
  // A timeout of 0 only looks and doesn't wait.
  if (glClientWaitSync(fence, GL_SYNC_FLUSH_COMMANDS_BIT, 0) == GL_TIMEOUT_EXPIRED) return false;
  glDeleteSync(std::exchange(fence, nullptr));
  return true;
}

void OpenGLDevice::SetCounter(const ComputeBuffer& buffer, std::uint32_t count) {
  glNamedBufferSubData(DeviceBuffer::Of(buffer).counter, 0, sizeof count, &count);
}

void OpenGLDevice::CopyCounter(const ComputeBuffer& from, const ComputeBuffer& to, int offset) {
  // The counter may just have been changed by a shader. The offset into the target is in bytes.
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
  glCopyNamedBufferSubData(DeviceBuffer::Of(from).counter, DeviceBuffer::Of(to).id, 0, offset,
                           sizeof(std::uint32_t));
}

void OpenGLDevice::Show(RenderTexture& picture, const Rect& place) {
  glBindFramebuffer(GL_FRAMEBUFFER, 0);  // or some drivers never notice that the window has grown
  const GLuint from = FramebufferFor({DeviceTexture::Of(picture).id}, 0, -1);
  // A place that doesn't begin at the corner leaves bars around the picture, which would show old
  // contents. Clear works on the window, since framebuffer 0 was bound above.
  if (place.Min() != Vector2()) Do(command::Clear{.color = true, .background = Color::Black});
  // Edges are rounded, not sizes: from 0.5 to 100.5 becomes 1 to 101, and so stays 100 wide.
  const auto at = [](float edge) { return static_cast<GLint>(std::lround(edge)); };
  glBlitNamedFramebuffer(from, 0, 0, 0, picture.width(), picture.height(), at(place.x), at(place.y),
                         at(place.Max().x), at(place.Max().y), GL_COLOR_BUFFER_BIT, GL_LINEAR);
}

std::unique_ptr<Device> MakeOpenGLDevice() { return std::make_unique<OpenGLDevice>(); }

}  // namespace engine
