#include "engine/graphics/CommandBuffer.h"

#include <algorithm>

#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/ComputeShader.h"

namespace engine {
namespace {

std::shared_ptr<const MaterialPropertyBlock> Kept(const MaterialPropertyBlock* properties) {
  return properties && !properties->IsEmpty()
             ? std::make_shared<const MaterialPropertyBlock>(*properties)
             : nullptr;
}

std::shared_ptr<const MaterialState> Kept(Ref<Material> material) {
  return material ? material->Snapshot() : nullptr;
}

/// Pass -1 means each of them.
template <class T>
void AddPasses(CommandBuffer& buffer, T draw, int pass) {
  const Shader* shader = draw.material ? draw.material->shader.Get() : nullptr;
  const int last = pass >= 0 ? pass : shader ? shader->passCount() - 1 : 0;
  for (draw.pass = std::max(pass, 0); draw.pass <= last; ++draw.pass) buffer.Add(draw);
}

}  // namespace

void CommandBuffer::SetViewProjectionMatrices(const Matrix4x4& view, const Matrix4x4& projection) {
  Add(command::SetCamera{view, projection});
}

void CommandBuffer::DrawMesh(Ref<Mesh> mesh, const Matrix4x4& matrix, Ref<Material> material,
                             int subMesh, int pass, const MaterialPropertyBlock* properties) {
  AddPasses(*this,
            command::Draw{
                mesh, subMesh, Kept(material), 0, Kept(properties), {command::Instance(matrix)}},
            pass);
}

void CommandBuffer::DrawProcedural(const Matrix4x4& matrix, Ref<Material> material, int pass,
                                   MeshTopology topology, int vertexCount, int instanceCount,
                                   const MaterialPropertyBlock* properties) {
  AddPasses(
      *this,
      command::DrawProcedural{
          matrix, Kept(material), 0, topology, vertexCount, instanceCount, {}, Kept(properties)},
      pass);
}

void CommandBuffer::DrawProceduralIndirect(const Matrix4x4& matrix, Ref<Material> material,
                                           int pass, MeshTopology topology,
                                           Ref<ComputeBuffer> arguments) {
  AddPasses(*this,
            command::DrawProcedural{matrix, Kept(material), 0, topology, 0, 0, arguments, {}},
            pass);
}

void CommandBuffer::Blit(RenderTarget source, RenderTarget target, Ref<Material> material, int pass,
                         const MaterialPropertyBlock* properties) {
  Add(command::Blit{source, target, Kept(material), pass, Kept(properties), {}});
}

void CommandBuffer::DispatchCompute(const ComputeShader& shader, int kernel, int x, int y, int z) {
  if (x > 0 && y > 0 && z > 0 && kernel >= 0)
    Add(command::Dispatch{shader.Snapshot(), kernel, x, y, z});
}

}  // namespace engine
