/*
 * Runs drawing commands on the Device at once and keeps what has to wait for the frame: debug
 * lines, overlay callbacks, and meshes handed to the Pipeline. DrawFrame, hooked to the kDrawing
 * step, empties the record, lets the Pipeline render with DrawAids as its callback, runs the
 * overlays from kBehind on and then drops the invited meshes. The kGizmos overlay runs within
 * DrawAids, after the debug lines, and not in that loop.
 */
#include "engine/graphics/Graphics.h"

#include <array>

#include "engine/base/Scratch.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/Pipeline.h"
#include "engine/scene/Frame.h"

namespace engine {
namespace {

using Draw = void (*)();
// A static inside a function is built at first use, so registering works in whatever order source
// files are initialised. Entries start as null, which is why callers test them.
std::array<Draw, Graphics::kOverlays>& Overlays() {
  static std::array<Draw, Graphics::kOverlays> overlays{};
  return overlays;
}

CommandBuffer& Written() {
  static CommandBuffer record;
  return record;
}

struct DebugLine {
  Vector3 from, to;
  Color color;
  float until;  ///< real time
};
Static<std::vector<DebugLine>> debugLines;

void DrawDebugLines() {
  // Copied before expired lines go, so that each line is drawn at least once when there is a
  // camera. One added at time 10 with duration 0 has `until` 10: it is erased just below, yet
  // still drawn from the copy.
  const std::vector<DebugLine> drawn = *debugLines;
  std::erase_if(*debugLines,
                [](const DebugLine& line) { return line.until <= Time::unscaledTime; });
  const Ref<Camera> camera = Camera::main();
  // Tested after the erasing, so lines also run out while there is no camera.
  if (!camera || drawn.empty()) return;
  static Static<Ref<Material>> colored;
  if (!*colored) colored = Ref<Material>(new Material("colored"));
  command::DrawShape lines;
  lines.topology = MeshTopology::Lines;
  lines.material = (*colored)->Snapshot();
  for (const DebugLine& line : drawn) {
    for (const Vector3 end : {line.from, line.to}) {
      // The index is the count before the vertex is added, so it has to be pushed first.
      lines.indices.push_back(static_cast<std::uint32_t>(lines.vertices.size()));
      lines.vertices.push_back({end, {}, line.color});
    }
  }
  Scratch<CommandBuffer> commands;
  commands->SetRenderTarget(camera->targetTexture ? camera->targetTexture : Screen::Picture());
  commands->SetViewProjectionMatrices(camera->worldToCameraMatrix(), camera->projectionMatrix());
  commands->Add(std::move(lines));
  Device::Get().Execute(*commands);
}

/// For who builds: seen from the same place as the world, also while LookFrom holds the eye there.
void DrawAids() {
  DrawDebugLines();
  if (const Draw gizmos = Overlays()[Graphics::kGizmos]) gizmos();
}

RenderTarget ScreenOr(Ref<RenderTexture> target) { return target ? target : Screen::Picture(); }

AT_START(Frame::On(Frame::kDrawing, &Graphics::DrawFrame));

}  // namespace

void Graphics::ExecuteCommandBuffer(const CommandBuffer& buffer) { Device::Get().Execute(buffer); }

void Graphics::Blit(Ref<Texture> source, Ref<RenderTexture> target, Ref<Material> material,
                    int pass) {
  Scratch<CommandBuffer> commands;
  commands->Blit(source, ScreenOr(target), material, pass);
  Device::Get().Execute(*commands);
}

void Graphics::BlitMultiTap(Ref<Texture> source, Ref<RenderTexture> target, Ref<Material> material,
                            std::span<const Vector2> offsets) {
  std::array<Vector4, 4> places{};
  // Ends after four places, at the end of `offsets`, or at once without a source, whose size is
  // needed to divide by. Places not reached stay zero. An offset of 2 pixels in a picture 256 wide
  // becomes 2 / 256 = 0.0078.
  for (std::size_t i = 0; i < places.size() && i < offsets.size() && source; ++i)
    places[i] = {offsets[i].x / static_cast<float>(source->width()),
                 offsets[i].y / static_cast<float>(source->height())};
  MaterialPropertyBlock properties;
  properties.SetVectorArray("tapOffsets", places);
  Scratch<CommandBuffer> commands;
  commands->Blit(source, ScreenOr(target), material, 0, &properties);
  Device::Get().Execute(*commands);
}

void Graphics::SetRenderTarget(Ref<RenderTexture> target) {
  Scratch<CommandBuffer> commands;
  commands->SetRenderTarget(ScreenOr(target));
  Device::Get().Execute(*commands);
}

void Graphics::Draw(const Batch& batch, Ref<RenderTexture> target) {
  if (batch.IsEmpty()) return;
  if (!target) target = Screen::Picture();
  // Tested again, because the screen may have no picture either.
  if (!target) return;
  static CommandBuffer pixels;
  pixels.Clear();
  pixels.SetRenderTarget(target);
  // Pixel 0, 0 is the bottom left corner; in a target 1920 wide, x = 960 lands in the middle.
  // Target and matrices are executed before the batch, which relies on them.
  pixels.SetViewProjectionMatrices(Matrix4x4::Identity,
                                   Matrix4x4::Ortho(0, static_cast<float>(target->width()), 0,
                                                    static_cast<float>(target->height()), -1, 1));
  Device::Get().Execute(pixels);
  Device::Get().Execute(batch.Draws());
}

void Graphics::DrawMesh(Ref<Mesh> mesh, const Matrix4x4& matrix, Ref<Material> material, int layer,
                        Ref<Camera> camera, int subMesh, const MaterialPropertyBlock* properties,
                        ShadowCastingMode castShadows, bool receiveShadows) {
  if (!mesh || !material || !Screen::IsOpen()) return;
  // Nothing is drawn yet. The properties are copied, so the caller's need not outlive the call.
  Pipeline::Invite(
      {mesh, subMesh, matrix, material->Snapshot(),
       properties ? std::make_shared<const MaterialPropertyBlock>(*properties) : nullptr,
       material->renderQueue(), layer, camera, castShadows, receiveShadows});
}

void Graphics::DrawLine(Vector3 from, Vector3 to, Color color, float duration) {
  // DrawFrame returns early without an open screen, so lines taken then would not be cleared away.
  if (Screen::IsOpen()) debugLines->push_back({from, to, color, Time::unscaledTime + duration});
}

void Graphics::DrawBox(const Bounds& box, Color color, float duration) {
  // The 12 edges, each from the corner whose bit for that axis is clear; each becomes a debug line
  // of its own.
  for (int i = 0; i < 8; ++i)
    for (const int axis : {1, 2, 4})
      if (!(i & axis)) DrawLine(box.Corner(i), box.Corner(i | axis), color, duration);
}

// One callback for each overlay: a second registration replaces the first.
void Graphics::OnOverlay(Overlay overlay, void (*draw)()) { Overlays()[overlay] = draw; }

void Graphics::DrawFrame() {
  if (!Screen::IsOpen()) return;
  // Emptied at the start and not at the end, so that Record() can be read between frames.
  Written().Clear();
  Pipeline::RenderAll(&DrawAids);
  // Starts past kGizmos, which DrawAids has already run.
  for (int overlay = kBehind; overlay < kOverlays; ++overlay)
    if (const auto draw = Overlays()[overlay]) draw();
  Pipeline::ForgetGuests();
}

const CommandBuffer& Graphics::Record() { return Written(); }
void Graphics::Write(const Command& command) { Written().Add(Command(command)); }

// An idle device reports no compute shaders, and level 0 below.
bool SystemInfo::SupportsComputeShaders() { return !Device::Get().IsIdle(); }
int SystemInfo::GetGraphicsShaderLevel() { return Device::Get().IsIdle() ? 0 : 50; }
bool SystemInfo::SupportsRenderTextureFormat(RenderTextureFormat) { return true; }

}  // namespace engine
