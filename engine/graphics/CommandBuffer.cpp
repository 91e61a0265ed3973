/*
 * Turns calls such as a mesh draw or a blit into plain command values that run later, in the order
 * of recording. Materials and property blocks go in as snapshots, so changes made afterwards don't
 * reach them. KeepMemory saves the memory of finished commands, and Globals and Block hand it out
 * again; the blocks of draws come from a pool that all buffers share.
 */
#include "engine/graphics/CommandBuffer.h"

#include <algorithm>

#include "engine/graphics/surfaces/ComputeShader.h"

namespace engine {
namespace {

/// As they are now, in the memory of a block that no draw needs any more.
std::shared_ptr<const MaterialPropertyBlock> Kept(const MaterialPropertyBlock* properties) {
  // Null and empty blocks both become null, so the command then holds no block at all.
  if (!properties || properties->IsEmpty()) return nullptr;
  constexpr std::size_t kMost = 64, kTries = 8;
  static std::vector<std::shared_ptr<MaterialPropertyBlock>> known;
  static std::size_t next = 0;
  // Tries at most eight blocks, going on from where the last search stopped: with 3 known and
  // `next` at 2, the first one tried is 0.
  for (std::size_t i = 0; i < std::min(kTries, known.size()); ++i) {
    next = (next + 1) % known.size();
    // A count above 1 means that somebody still holds this block, and overwriting it would change
    // a draw already recorded.
    if (known[next].use_count() > 1) continue;
    *known[next] = *properties;
    return known[next];
  }
  const auto kept = std::make_shared<MaterialPropertyBlock>(*properties);
  if (known.size() < kMost) known.push_back(kept);
  return kept;
}

std::shared_ptr<const MaterialState> Kept(Ref<Material> material) {
  return material ? material->Snapshot() : nullptr;
}

/// Pass -1 means each of them.
template <class T>
void AddPasses(CommandBuffer& buffer, T draw, int pass) {
  const Shader* shader = draw.material ? draw.material->shader.Get() : nullptr;
  // Pass -1 on a shader with 3 passes gives 0, 1 and 2; pass 2 gives just that one. Without a
  // shader -1 gives a single draw with pass 0.
  const int last = pass >= 0 ? pass : shader ? shader->passCount() - 1 : 0;
  for (draw.pass = std::max(pass, 0); draw.pass <= last; ++draw.pass) buffer.Add(draw);
}

}  // namespace

/// One of those that were kept, or a new one.
template <class T>
static T TakeSpare(std::vector<T>& spare) {
  if (spare.empty()) return {};
  T taken = std::move(spare.back());
  spare.pop_back();
  return taken;
}

MaterialPropertyBlock& CommandBuffer::Globals() {
  // The reference points into the list of commands, which may move its elements when the next one
  // is added.
  return Add(command::SetGlobal{TakeSpare(spareValues_)}).values;
}

std::vector<Vector4>& CommandBuffer::Block(int binding) {
  return Add(command::SetBlock{binding, TakeSpare(spareBlocks_)}).values;
}

// Has to run before the commands are cleared, as it moves their values out.
void CommandBuffer::KeepMemory() {
  constexpr std::size_t kMost = 64;  // buffers that take over finished commands never use them up
  for (Command& command : commands_) {
    if (auto* global = std::get_if<command::SetGlobal>(&command);
        global && spareValues_.size() < kMost) {
      global->values.Clear();
      spareValues_.push_back(std::move(global->values));
    } else if (auto* block = std::get_if<command::SetBlock>(&command);
               block && spareBlocks_.size() < kMost) {
      block->values.clear();
      spareBlocks_.push_back(std::move(block->values));
    }
  }
}

void CommandBuffer::SetViewProjectionMatrices(const Matrix4x4& view, const Matrix4x4& projection) {
  Add(command::SetCamera{view, projection});
}

void CommandBuffer::DrawMesh(Ref<Mesh> mesh, const Matrix4x4& matrix, Ref<Material> material,
                             int subMesh, int pass, const MaterialPropertyBlock* properties) {
  command::Instances place = BeginInstances();
  // Added before the draw is built: the count is copied with `place`, while the list behind it is
  // shared by all passes.
  place.Add(command::Instance(matrix));
  AddPasses(*this, command::Draw{mesh, subMesh, Kept(material), 0, Kept(properties), place}, pass);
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
  // Not split into passes as draws are: -1 goes into the command as it is.
  Add(command::Blit{source, target, Kept(material), pass, Kept(properties), {}});
}

void CommandBuffer::DispatchCompute(const ComputeShader& shader, int kernel, int x, int y, int z) {
  if (x > 0 && y > 0 && z > 0 && kernel >= 0)
    Add(command::Dispatch{shader.Snapshot(), kernel, x, y, z});
}

}  // namespace engine
