/*
 * Collects small pieces of work for meshes, textures, materials and post-processing profiles, and
 * runs them spread over frames. ListWork gathers them from loaded resources, existing renderers
 * and the functions given to AlsoPrepare; PrepareFirstSights then runs them one by one. The list
 * is made once at the beginning, so what is loaded later isn't in it.
 */
#include "engine/graphics/FirstSights.h"

#include <algorithm>
#include <set>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Resources.h"

namespace engine {
namespace {

/// As cameras draw, with and without a lamp.
void DrawPixel(const std::shared_ptr<const MaterialState>& material) {
  const Shader* shader = material->shader.Get();
  if (!shader) return;
  const auto color = RenderTexture::GetTemporary(1, 1, 0, RenderTextureFormat::DefaultHDR);
  const auto depth = RenderTexture::GetTemporary(1, 1, 32, RenderTextureFormat::Depth);
  CommandBuffer commands;
  commands.SetRenderTarget(color, depth);
  commands.SetViewProjectionMatrices(Matrix4x4::Identity, Matrix4x4::Identity);
  command::Draw draw;
  draw.mesh = Mesh::Primitive(PrimitiveType::Quad);
  draw.material = material;
  draw.instances = command::Instance(Matrix4x4::Identity);
  // A shader with 2 passes gives 4 draws if it has the keyword LAMP, else 2.
  for (; draw.pass < shader->passCount(); ++draw.pass) {
    draw.isLamp = false;
    commands.Add(draw);
    draw.isLamp = true;
    if (shader->HasKeyword("LAMP")) commands.Add(draw);
  }
  Device::Get().Execute(commands);
  RenderTexture::ReleaseTemporary(color);
  RenderTexture::ReleaseTemporary(depth);
}

void Rehearse(const PostProcessProfile& profile) {
  const Ref<Camera> eye = Camera::main();
  if (const auto layer = eye ? eye->GetComponent<PostProcessLayer>() : nullptr)
    layer->Rehearse(profile, *eye);
}

using Work = std::vector<std::function<void()>>;
std::vector<void (*)(Work&)>& Others() {
  // Made at the first call, so that AlsoPrepare works even while other statics are still being set
  // up.
  static std::vector<void (*)(Work&)> others;
  return others;
}

Work ListWork() {
  Work work;
  std::set<const Object*> known;
  const auto add = [&](const auto& thing, auto prepare) {
    // One set serves all kinds: a mesh shared by ten renderers is uploaded once. Empty references
    // are left out.
    if (thing && known.insert(thing.Get()).second)
      work.emplace_back([thing, prepare] {
        // Asked again, since frames may pass before this runs and the thing may be gone by then.
        if (thing) prepare(*thing);
      });
  };
  const auto addMaterial = [&](const Ref<Material>& material) {
    add(material, [](const Material& it) { DrawPixel(it.Snapshot()); });
  };
  const auto addRenderer = [&](const Renderer& renderer) {
    add(Ref<Mesh>(const_cast<Mesh*>(renderer.DrawnMesh())),
        [](const Mesh& mesh) { Device::Get().Upload(mesh); });
    for (const Ref<Material>& material : renderer.sharedMaterials()) addMaterial(material);
  };
  for (const Ref<Object>& object : Resources::Loaded()) {
    // Has to come before the test for Texture, which a render texture passes too.
    if (dynamic_cast<RenderTexture*>(object.Get())) continue;  // takes memory once it is used
    if (auto* texture = dynamic_cast<Texture*>(object.Get()))
      add(Ref<Texture>(texture), [](const Texture& it) { Device::Get().Upload(it); });
    else if (auto* material = dynamic_cast<Material*>(object.Get()))
      addMaterial(material);
    else if (const auto* renderer = dynamic_cast<const Renderer*>(object.Get()))
      addRenderer(*renderer);
    else if (auto* profile = dynamic_cast<PostProcessProfile*>(object.Get()))
      add(Ref<PostProcessProfile>(profile), &Rehearse);
  }
  for (const Renderer* renderer : Renderer::All()) addRenderer(*renderer);
  // These add to the list directly, past the check for duplicates.
  for (const auto list : Others()) list(work);
  return work;
}

}  // namespace

void AlsoPrepare(void (*list)(std::vector<std::function<void()>>& work)) {
  Others().push_back(list);
}

Routine PrepareFirstSights() {
  // Frames that are long anyway take more, or it would go on for ages where drawing is slow.
  const auto perFrame = [] { return std::max(0.005, Time::unscaledDeltaTime / 3.0); };
  if (Device::Get().IsIdle()) co_return;
  double begin = Time::realtimeSinceStartupAsDouble();
  for (const auto& prepare : ListWork()) {
    prepare();
    // A frame of 60 ms allows 20 ms of work, one of 9 ms the lower limit of 5. The clock is read
    // after a piece, so a long one runs to its end.
    if (!Screen::IsWindow() || Time::realtimeSinceStartupAsDouble() - begin < perFrame()) continue;
    co_await NextFrame();
    // Without a new start the wait would count as work and use up the next frame's share.
    begin = Time::realtimeSinceStartupAsDouble();
  }
}

}  // namespace engine
