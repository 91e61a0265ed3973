/*
 * Gathers vertices between Begin and End into one shape and executes it at once in a command
 * buffer of its own. Matrices, mode and prepared pass are shared state that lasts until it is
 * changed, so SetPass and the matrices must come before End. Color and texture coordinates, in
 * contrast, are taken as each vertex is added. No call here chooses a target.
 */
#include "engine/graphics/Immediate.h"

#include "engine/graphics/Device.h"
#include "engine/graphics/surfaces/ComputeShader.h"

namespace engine {
namespace {

struct Matrices {
  Matrix4x4 model = Matrix4x4::Identity, view = Matrix4x4::Identity,
            projection = Matrix4x4::Identity;
};

Matrices now;
std::vector<Matrices> pushed;
std::shared_ptr<const MaterialState> material;
int preparedPass = 0;

GL::Mode mode = GL::Triangles;
std::vector<DrawVertex> vertices;

}  // namespace

// Saves model, view and projection together. A pop without a push leaves them as they are.
void GL::PushMatrix() { pushed.push_back(now); }

void GL::PopMatrix() {
  if (pushed.empty()) return;
  now = pushed.back();
  pushed.pop_back();
}

void GL::LoadIdentity() { now.model = now.view = Matrix4x4::Identity; }
void GL::LoadOrtho() {
  LoadIdentity();
  now.projection = Matrix4x4::Ortho(0, 1, 0, 1, -1, 100);
}

void GL::LoadProjectionMatrix(const Matrix4x4& matrix) { now.projection = matrix; }

void GL::SetCamera(const Matrix4x4& view, const Matrix4x4& projection) {
  // The model matrix goes back to identity, or an earlier one would still move the points.
  now = {Matrix4x4::Identity, view, projection};
}

void GL::Begin(Mode newMode) {
  mode = newMode;
  // Drops the vertices of a shape that was begun but not ended.
  vertices.clear();
}

void GL::Vertex(Vector3 position) { vertices.push_back({position, uv_, color_}); }

void GL::End() {
  command::DrawShape shape;
  shape.topology = mode == Lines ? MeshTopology::Lines : MeshTopology::Triangles;
  shape.material = material;
  shape.pass = preparedPass;
  const std::size_t corners = mode == Lines ? 2 : mode == Quads ? 4 : 3;
  static constexpr std::uint32_t kOrder[] = {0, 1, 2, 0, 2, 3};
  // A quad becomes two triangles: one that starts at vertex 4 gives 4, 5, 6 and 4, 6, 7. Lines and
  // triangles use the first two or three entries of kOrder. Vertices left over that fill no shape
  // get no index.
  for (std::size_t first = 0; first + corners <= vertices.size(); first += corners)
    for (std::size_t i = 0; i < (corners == 4 ? 6 : corners); ++i)
      shape.indices.push_back(static_cast<std::uint32_t>(first) + kOrder[i]);

  // Flat ones are placed here, since effects take positions as they come.
  const Matrix4x4 whole = now.projection * now.view * now.model;
  // With zeros here, w is the same for all points, so there is no perspective and the whole
  // transform can be done on the vertices. LoadOrtho gives such a matrix.
  const bool flat = whole(3, 0) == 0 && whole(3, 1) == 0 && whole(3, 2) == 0;
  if (flat)
    for (DrawVertex& vertex : vertices) vertex.position = whole.MultiplyPoint(vertex.position);
  shape.vertices = std::move(vertices);
  // A vector that was moved from may hold anything, so it is emptied explicitly.
  vertices.clear();

  CommandBuffer commands;
  if (flat)
    commands.SetViewProjectionMatrices(Matrix4x4::Identity, Matrix4x4::Identity);
  else
    commands.SetViewProjectionMatrices(now.view * now.model, now.projection);
  commands.Add(std::move(shape));
  Device::Get().Execute(commands);
}

void GL::Clear(bool depth, bool color, engine::Color background) {
  CommandBuffer commands;
  commands.ClearRenderTarget(depth, color, background);
  Device::Get().Execute(commands);
}

bool GL::SetPass(const Material& next, int pass) {
  // A pass out of range leaves the earlier material and pass prepared.
  if (pass < 0 || pass >= next.passCount()) return false;
  material = next.Snapshot();
  preparedPass = pass;
  return true;
}

void GL::DrawMeshNow(Ref<Mesh> mesh, const Matrix4x4& matrix, int subMesh) {
  CommandBuffer commands;
  // `matrix` takes the place of the model matrix, which isn't used here.
  commands.SetViewProjectionMatrices(now.view, now.projection);
  commands.Add(command::Draw{mesh,
                             subMesh,
                             material,
                             preparedPass,
                             nullptr,
                             {command::Instance(matrix)},
                             matrix.LossyScale().x < 0});
  Device::Get().Execute(commands);
}

void GL::DrawProceduralIndirect(MeshTopology topology, Ref<ComputeBuffer> arguments) {
  CommandBuffer commands;
  commands.Add(command::DrawProcedural{Matrix4x4::Identity, material, preparedPass, topology, 0, 0,
                                       arguments, nullptr});
  Device::Get().Execute(commands);
}

}  // namespace engine
