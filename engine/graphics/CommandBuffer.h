#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <variant>
#include <vector>

#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/graphics/surfaces/Texture.h"

namespace engine {

class ComputeShader;

/// What is drawn into or read from: a texture, or one that is known when the commands run.
struct RenderTarget {
  enum Kind : std::uint8_t {
    None,
    Camera,  ///< what the camera draws into; the screen outside of a camera
    Active,  ///< what is drawn into at that moment; after a shadow map that map
    Depth,   ///< the camera's depth texture
    Texture,
    Temporary  ///< by the name given to GetTemporary
  };

  Kind kind = None;
  Ref<engine::Texture> texture;
  PropertyId name;

  RenderTarget() = default;
  RenderTarget(Kind kind) : kind(kind) {}
  template <class T>
  requires std::convertible_to<T, Ref<engine::Texture>> RenderTarget(const T& texture)
      : kind(Texture), texture(texture) {}
  RenderTarget(PropertyId temporary) : kind(Temporary), name(temporary) {}

  bool operator==(const RenderTarget&) const = default;
};

/// One vertex of shapes that are drawn once: canvases, debug lines, drawing by hand.
struct DrawVertex {
  Vector3 position;
  Vector2 uv;
  Color32 color{255, 255, 255, 255};
};

/// What a command buffer holds: plain values, in the order in which they run.
namespace command {

/// The pictures that are drawn into at once.
class Targets {
 public:
  static constexpr std::size_t kMost = 6;

  Targets() = default;
  Targets(std::initializer_list<RenderTarget> targets)
      : Targets(std::span(targets.begin(), targets.size())) {}
  Targets(std::span<const RenderTarget> targets) {
    for (const RenderTarget& target : targets) push_back(target);
  }
  void push_back(const RenderTarget& target) {
    if (count_ == kMost) throw std::length_error("Nobody draws into so many pictures at once");
    targets_[count_++] = target;
  }
  const RenderTarget* begin() const { return targets_.data(); }
  const RenderTarget* end() const { return begin() + count_; }
  std::size_t size() const { return count_; }

 private:
  std::array<RenderTarget, kMost> targets_;
  std::uint32_t count_ = 0;
};

struct SetTarget {
  Targets colors;
  RenderTarget depth;
  int layer = -1;  ///< of a texture with several, for shadow maps
};
struct SetViewport {
  Rect pixels;  ///< from the bottom left
};
struct SetClip {
  std::optional<Rect> pixels;  ///< nothing outside is drawn from here on; none ends that
};
struct Clear {
  bool color = true, depth = true;
  Color background;
  float farthest = 1;
  bool alphaOnly = false;  ///< of the colour
};
struct SetCamera {
  Matrix4x4 view, projection;
};
/// What RenderTarget::Camera and RenderTarget::Depth mean from here on.
struct SetCameraTargets {
  RenderTarget color, depth;
};
/// Numbers that all shaders share, laid out as they declare them.
struct SetBlock {
  int binding = 0;
  std::vector<Vector4> values;
};
/// One object in a draw of several.
struct Instance {
  Vector4 rows[3];          ///< of its matrix
  std::uint32_t flags = 0;  ///< 1: no shadows fall on it; 2: it is a part of the place

  Instance() = default;
  explicit Instance(const Matrix4x4& matrix) : rows{matrix.Row(0), matrix.Row(1), matrix.Row(2)} {}
};
/// The objects of one draw: a stretch of a list that all draws recorded with it share.
class Instances {
 public:
  using List = std::vector<Instance>;

  Instances() = default;
  Instances(const Instance& one) : Instances(std::make_shared<List>()) { Add(one); }
  /// Begins at the end of a list.
  explicit Instances(std::shared_ptr<List> list)
      : list_(std::move(list)), first_(static_cast<std::uint32_t>(list_->size())) {}

  /// Until the next stretch begins.
  void Add(const Instance& one) {
    list_->push_back(one);
    ++count_;
  }
  std::size_t size() const { return count_; }
  bool empty() const { return count_ == 0; }
  operator std::span<const Instance>() const {
    return count_ ? std::span<const Instance>(*list_).subspan(first_, count_)
                  : std::span<const Instance>();
  }

 private:
  std::shared_ptr<List> list_;
  std::uint32_t first_ = 0, count_ = 0;
};
struct Draw {
  Ref<Mesh> mesh;
  int subMesh = 0;
  std::shared_ptr<const MaterialState> material;  ///< as it was when this was recorded
  int pass = 0;
  std::shared_ptr<const MaterialPropertyBlock> properties;  ///< may be none
  Instances instances;
  bool mirrored = false;  ///< their matrices turn the mesh inside out
  bool isLamp = false;    ///< adds the light of one lamp to what has been drawn
};
struct DrawShape {
  std::vector<DrawVertex> vertices;
  std::vector<std::uint32_t> indices;
  MeshTopology topology = MeshTopology::Triangles;
  std::optional<Rect> clip;  ///< in pixels
  std::shared_ptr<const MaterialState> material;
  int pass = 0;
  std::shared_ptr<const MaterialPropertyBlock> properties;
};
struct DrawProcedural {  ///< no mesh: the shader places vertices by their number
  Matrix4x4 matrix;
  std::shared_ptr<const MaterialState> material;
  int pass = 0;
  MeshTopology topology = MeshTopology::Triangles;
  int vertexCount = 0, instanceCount = 1;
  Ref<ComputeBuffer> arguments;  ///< holds the two counts instead
  std::shared_ptr<const MaterialPropertyBlock> properties;
};
struct Blit {
  RenderTarget source, target;
  std::shared_ptr<const MaterialState> material;  ///< none copies
  int pass = -1;                                  ///< -1 runs all passes
  std::shared_ptr<const MaterialPropertyBlock> properties;
  std::optional<Rect> viewport;  ///< the part of the target to fill, in pixels
  RenderTarget depth = {};       ///< for passes that mark pixels or look for marked ones
};
struct SetGlobal {
  MaterialPropertyBlock values;
};
struct SetGlobalTarget {
  PropertyId name;
  RenderTarget target;
};
struct SetKeyword {
  std::string word;
  bool on = true;
};
struct GetTemporary {
  PropertyId name;
  int width = 0, height = 0, depthBits = 0;
  RenderTextureFormat format = RenderTextureFormat::Default;
  FilterMode filter = FilterMode::Bilinear;
};
struct Dispatch {
  std::shared_ptr<const MaterialState> shader;
  int kernel = 0;
  int x = 1, y = 1, z = 1;
};

}  // namespace command

using Command =
    std::variant<command::SetTarget, command::SetViewport, command::SetClip, command::Clear,
                 command::SetCamera, command::SetCameraTargets, command::SetBlock, command::Draw,
                 command::DrawShape, command::DrawProcedural, command::Blit, command::SetGlobal,
                 command::SetGlobalTarget, command::SetKeyword, command::GetTemporary,
                 command::Dispatch>;

/// Drawing that is written down now and happens later: when it is given to Graphics, or each time a
/// camera or light comes to the event that it was added to. Materials and property blocks count as
/// they are when a draw is recorded.
class CommandBuffer : public Tracked {
 public:
  std::string name;

  CommandBuffer() = default;
  explicit CommandBuffer(std::string name) : name(std::move(name)) {}

  /// Empties it. What is recorded next takes over its memory.
  void Clear() {
    KeepMemory();
    commands_.clear();
    if (instances_.use_count() > 1)
      instances_.reset();  // somebody has kept a draw
    else if (instances_)
      instances_->clear();
  }
  const std::vector<Command>& Commands() const { return commands_; }
  template <class T>
  T& Add(T command) {
    return std::get<T>(commands_.emplace_back(std::move(command)));
  }

  void Add(Command command) { commands_.push_back(std::move(command)); }

  /// Of the next draw.
  command::Instances BeginInstances() {
    if (!instances_) instances_ = std::make_shared<command::Instances::List>();
    return command::Instances(instances_);
  }

  /// Without a depth target of its own a texture's own depth is used.
  void SetRenderTarget(RenderTarget color, RenderTarget depth = {}) {
    Add(command::SetTarget{{color}, depth});
  }
  void SetRenderTarget(command::Targets colors, RenderTarget depth) {
    Add(command::SetTarget{colors, depth});
  }
  void SetViewport(Rect pixels) { Add(command::SetViewport{pixels}); }
  void ClearRenderTarget(bool depth, bool color, Color background, float farthest = 1) {
    Add(command::Clear{color, depth, background, farthest});
  }
  void SetViewProjectionMatrices(const Matrix4x4& view, const Matrix4x4& projection);

  /// Pass -1 draws all passes.
  void DrawMesh(Ref<Mesh> mesh, const Matrix4x4& matrix, Ref<Material> material, int subMesh = 0,
                int pass = -1, const MaterialPropertyBlock* properties = nullptr);
  void DrawProcedural(const Matrix4x4& matrix, Ref<Material> material, int pass,
                      MeshTopology topology, int vertexCount, int instanceCount = 1,
                      const MaterialPropertyBlock* properties = nullptr);
  /// The counts are the first two integers of the buffer.
  void DrawProceduralIndirect(const Matrix4x4& matrix, Ref<Material> material, int pass,
                              MeshTopology topology, Ref<ComputeBuffer> arguments);

  /// Copies a picture, or runs it through a material that finds it as "mainTexture". Both may be
  /// the same texture.
  void Blit(RenderTarget source, RenderTarget target, Ref<Material> material = {}, int pass = -1,
            const MaterialPropertyBlock* properties = nullptr);

  /// A texture that is there until another takes its name and is found by its name, by shaders too.
  /// Width or height -1 is that of the camera, -2 half of it and so on.
  void GetTemporaryRT(PropertyId name, int width, int height, int depthBits = 0,
                      FilterMode filter = FilterMode::Bilinear,
                      RenderTextureFormat format = RenderTextureFormat::Default) {
    Add(command::GetTemporary{name, width, height, depthBits, format, filter});
  }

  void SetGlobalFloat(PropertyId name, float value) { Globals().SetFloat(name, value); }
  void SetGlobalInt(PropertyId name, int value) { Globals().SetInt(name, value); }
  void SetGlobalVector(PropertyId name, Vector4 value) { Globals().SetVector(name, value); }
  void SetGlobalColor(PropertyId name, Color value) { Globals().SetColor(name, value); }
  void SetGlobalMatrix(PropertyId name, const Matrix4x4& value) {
    Globals().SetMatrix(name, value);
  }
  void SetGlobalVectorArray(PropertyId name, std::span<const Vector4> values) {
    Globals().SetVectorArray(name, values);
  }
  void SetGlobalTexture(PropertyId name, RenderTarget texture) {
    Add(command::SetGlobalTarget{name, texture});
  }
  void EnableShaderKeyword(std::string_view word) {
    Add(command::SetKeyword{std::string(word), true});
  }
  void DisableShaderKeyword(std::string_view word) {
    Add(command::SetKeyword{std::string(word), false});
  }

  /// Several of them at once. Fill them in before the next command.
  MaterialPropertyBlock& Globals();
  /// Numbers that all shaders share. Fill them in before the next command.
  std::vector<Vector4>& Block(int binding);

  void DispatchCompute(const ComputeShader& shader, int kernel, int x, int y, int z);

 private:
  void KeepMemory();

  std::vector<Command> commands_;
  // Empty; what held them has been cleared.
  std::vector<MaterialPropertyBlock> spareValues_;
  std::vector<std::vector<Vector4>> spareBlocks_;
  std::shared_ptr<command::Instances::List> instances_;
};

}  // namespace engine
