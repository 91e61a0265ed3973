#pragma once

#include <epoxy/gl.h>

#include <map>
#include <string>
#include <vector>

#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/surfaces/ComputeShader.h"
#include "engine/graphics/surfaces/Shader.h"
#include "engine/graphics/surfaces/Texture.h"

namespace engine {

/// Which context there is now; 0 for none. What was made in another is lost and must not be
/// touched.
inline int currentContext = 0;

/// Something that OpenGL keeps.
struct DeviceObject {
  const int context = currentContext;

  DeviceObject() = default;
  DeviceObject(const DeviceObject&) = delete;
  bool IsLost() const { return context != currentContext; }
};

/// How many of a class there are.
template <class T>
struct Counted {
  static inline int count = 0;

  Counted() { ++count; }
  ~Counted() { --count; }
  Counted(const Counted&) = delete;
};

struct DeviceTexture : DeviceObject, Counted<DeviceTexture> {
  GLuint id = 0;
  GLuint depth = 0;  ///< of a render texture with colours and depth
  GLenum target = GL_TEXTURE_2D;
  std::uint32_t version = 0;
  bool hasMips = false;
  std::map<int, GLuint> views;  ///< single layers, made when asked for

  ~DeviceTexture();

  /// The texture of any kind, uploaded if it has changed.
  static DeviceTexture& Of(const Texture& texture);
  GLuint View(int layer);
};

/// The framebuffer for these textures. Depth may be 0; a layer of -1 means all.
GLuint FramebufferFor(const std::vector<GLuint>& colors, GLuint depth, int layer);
void ForgetFramebuffers();  ///< their context is gone
int CountFramebuffers();

struct DeviceMesh : DeviceObject, Counted<DeviceMesh> {
  GLuint array = 0, vertices = 0, indices = 0;
  std::uint32_t version = 0;
  GLenum indexType = GL_UNSIGNED_SHORT;
  struct Part {
    GLenum mode;
    GLsizei count;
    std::size_t offset;  ///< in bytes
  };
  std::vector<Part> parts;

  ~DeviceMesh();

  static const DeviceMesh& Of(const Mesh& mesh, GLuint instances);
};

/// Where vertex shaders find what.
enum Attribute : GLuint {
  kPosition,
  kNormal,
  kTangent,
  kUv,
  kUv2,
  kColor,
  kRow0,
  kRow1,
  kRow2,
  kFlags,
  kAttributes
};

/// One pass of a shader with certain keywords.
struct Program {
  struct Uniform {
    GLint location;
    int id;
    GLenum type;
    GLint count;
    int unit;                     ///< of a sampler
    int texture;                  ///< for "...Texel": the id of the texture it measures
    std::vector<float> standard;  ///< what the source says
  };
  struct Block {
    int id;
    GLuint binding;
    bool counts;  ///< "...Count": how much was appended
  };
  GLuint id = 0;
  std::vector<Uniform> uniforms;
  std::vector<Block> buffers;

  // What it was last used with; as long as that stays, nothing has to be set again. Only to be
  // compared, and only with what the same list of commands holds.
  const MaterialState* material = nullptr;
  const MaterialPropertyBlock* properties = nullptr;
  std::uint64_t globals = 0;
};

struct DeviceShader : DeviceObject {
  static inline bool handsUniformsOn = false;  ///< as suits the device; FlatInputs.h tells why

  std::vector<std::map<std::uint32_t, Program>> passes;  ///< by chosen keywords

  ~DeviceShader();

  /// Compiled on first use. Its id is 0 when it is broken, which is logged once.
  static Program& Variant(const Shader& shader, int pass, const std::vector<std::string>& keywords,
                          bool isLamp = false);
};

struct DeviceBuffer : DeviceObject, Counted<DeviceBuffer> {
  GLuint id = 0, counter = 0;
  GLsync fence = nullptr;  ///< of the question whether it is ready

  ~DeviceBuffer();

  static DeviceBuffer& Of(const ComputeBuffer& buffer);
};

}  // namespace engine
