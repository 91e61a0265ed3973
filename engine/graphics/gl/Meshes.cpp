/*
 * Packs the arrays of a Mesh into one interleaved vertex buffer and one index buffer, and
 * describes both to OpenGL in a vertex array. DeviceMesh::Of is the way in: it makes the objects
 * when the mesh has none or their context was lost, then uploads when the mesh's version differs
 * from the one last seen. The result stays with the mesh, so drawing an unchanged one costs little
 * more than a comparison. Per-instance data comes from a shared buffer, whose name is needed when
 * the array is made.
 */
#include <cstddef>
#include <cstring>

#include "engine/base/Log.h"
#include "engine/graphics/gl/Resources.h"

namespace engine {
namespace {

struct Vertex {
  Vector3 position, normal;
  Vector4 tangent;
  Vector2 uv, uv2;
  Color32 color;
};

GLenum ModeOf(MeshTopology topology) {
  return topology == MeshTopology::Lines    ? GL_LINES
         : topology == MeshTopology::Points ? GL_POINTS
                                            : GL_TRIANGLES;
}

// The two buffers get no storage here. The array remembers their names, so Upload can give them
// data of another size without touching the array.
std::shared_ptr<DeviceMesh> MakeMesh(GLuint instances) {
  auto made = std::make_shared<DeviceMesh>();
  glCreateVertexArrays(1, &made->array);
  glCreateBuffers(1, &made->vertices);
  glCreateBuffers(1, &made->indices);
  glVertexArrayElementBuffer(made->array, made->indices);
  glVertexArrayVertexBuffer(made->array, 0, made->vertices, 0, sizeof(Vertex));
  glVertexArrayVertexBuffer(made->array, 1, instances, 0, sizeof(command::Instance));
  // Binding 1 moves on once per instance instead of once per vertex; the base instance of a draw
  // says where it begins.
  glVertexArrayBindingDivisor(made->array, 1, 1);

  struct Layout {
    Attribute attribute;
    GLuint binding;
    GLint size;
    std::size_t offset;
  };
  static constexpr Layout kLayout[] = {{kPosition, 0, 3, offsetof(Vertex, position)},
                                       {kNormal, 0, 3, offsetof(Vertex, normal)},
                                       {kTangent, 0, 4, offsetof(Vertex, tangent)},
                                       {kUv, 0, 2, offsetof(Vertex, uv)},
                                       {kUv2, 0, 2, offsetof(Vertex, uv2)},
                                       {kRow0, 1, 4, 0},
                                       {kRow1, 1, 4, sizeof(Vector4)},
                                       {kRow2, 1, 4, 2 * sizeof(Vector4)}};
  for (const Layout& part : kLayout) {
    glEnableVertexArrayAttrib(made->array, part.attribute);
    glVertexArrayAttribFormat(made->array, part.attribute, part.size, GL_FLOAT, GL_FALSE,
                              static_cast<GLuint>(part.offset));
    glVertexArrayAttribBinding(made->array, part.attribute, part.binding);
  }
  glEnableVertexArrayAttrib(made->array, kColor);
  // Normalized: a byte of 255 reaches the shader as 1.0.
  glVertexArrayAttribFormat(made->array, kColor, 4, GL_UNSIGNED_BYTE, GL_TRUE,
                            offsetof(Vertex, color));
  glVertexArrayAttribBinding(made->array, kColor, 0);
  glEnableVertexArrayAttrib(made->array, kFlags);
  glVertexArrayAttribIFormat(made->array, kFlags, 1, GL_UNSIGNED_INT, 3 * sizeof(Vector4));
  glVertexArrayAttribBinding(made->array, kFlags, 1);
  return made;
}

void Upload(const Mesh& mesh, DeviceMesh& made) {
  // What moves by itself comes each frame, so their memory is kept.
  static std::vector<Vertex> vertices;
  static std::vector<std::byte> indices;
  // Each element starts from its defaults again, so a mesh without tangents or uvs doesn't get
  // those of the mesh before.
  vertices.assign(mesh.vertices.size(), {});
  indices.clear();
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    Vertex& vertex = vertices[i];
    vertex.position = mesh.vertices[i];
    vertex.normal = mesh.normals.empty() ? Vector3::Up : mesh.normals[i];
    if (!mesh.tangents.empty()) vertex.tangent = mesh.tangents[i];
    if (!mesh.uv.empty()) vertex.uv = mesh.uv[i];
    if (!mesh.uv2.empty()) vertex.uv2 = mesh.uv2[i];
    vertex.color = mesh.colors.empty() ? Color32(255, 255, 255) : mesh.colors[i];
  }
  glNamedBufferData(made.vertices, static_cast<GLsizeiptr>(vertices.size() * sizeof(Vertex)),
                    vertices.data(), GL_STATIC_DRAW);

  const bool wide = mesh.GetIndexFormat() == IndexFormat::UInt32;
  made.indexType = wide ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT;
  made.parts.clear();
  for (const SubMesh& part : mesh.subMeshes) {
    // The offset counts bytes, as glDrawElements wants it: after a part of 6 narrow indices the
    // next one starts at 12.
    made.parts.push_back(
        {ModeOf(part.topology), static_cast<GLsizei>(part.indices.size()), indices.size()});
    for (const std::uint32_t index : part.indices) {
      const auto narrow = static_cast<std::uint16_t>(index);
      const auto* bytes = wide ? reinterpret_cast<const std::byte*>(&index)
                               : reinterpret_cast<const std::byte*>(&narrow);
      indices.insert(indices.end(), bytes, bytes + (wide ? 4 : 2));
    }
  }
  glNamedBufferData(made.indices, static_cast<GLsizeiptr>(indices.size()), indices.data(),
                    GL_STATIC_DRAW);
}

}  // namespace

DeviceMesh::~DeviceMesh() {
  // Names of a lost context mean nothing any more, and a new context may have given them to other
  // objects.
  if (IsLost()) return;
  glDeleteVertexArrays(1, &array);
  glDeleteBuffers(1, &vertices);
  glDeleteBuffers(1, &indices);
}

const DeviceMesh& DeviceMesh::Of(const Mesh& mesh, GLuint instances) {
  if (!mesh.device || mesh.device->IsLost()) mesh.device = MakeMesh(instances);
  DeviceMesh& made = *mesh.device;
  if (made.version == mesh.Version()) return made;
  // Noted before the check, so a faulty mesh is reported once per version and not at each draw.
  made.version = mesh.Version();
  const std::string fault = mesh.Fault();
  if (fault.empty()) {
    Upload(mesh, made);
  } else {
    // Without parts, Draw finds no sub mesh at its index and returns.
    made.parts.clear();
    Log::Error(Text("A mesh can't be drawn: ", fault), &mesh);
  }
  return made;
}

}  // namespace engine
