/*
 * Turns cameras, renderers and guests into finished pictures. RenderAll puts the main camera at
 * the viewpoint if there is one, RenderPictures groups cameras that draw over each other, and
 * Render draws each group on sheets taken from a pool. There a Shot per camera culls, sorts and
 * paints, with the Lighting that the first camera set up. Image effects follow each camera, and
 * Develop brings the light into the target. Commands are gathered and must be flushed before
 * anything else draws on the device, or the order breaks.
 */
#include "engine/graphics/picture/Pipeline.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "engine/base/Scratch.h"
#include "engine/base/Static.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/graphics/Immediate.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/DrawList.h"
#include "engine/graphics/picture/Film.h"
#include "engine/graphics/picture/Lighting.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Messenger.h"

namespace engine {
namespace {

// Subjects refer to these by index, and the items in draw lists point at their matrix, material
// and properties. So the list must not change between the gathering of subjects and the last
// drawing of a shot.
Static<std::vector<Pipeline::Guest>> guests;

// Parts and draw items keep the address of a material's pointer, not a copy. So even no material
// needs a place that outlives them.
const std::shared_ptr<const MaterialState> kNoMaterial;

void GatherSubjects(const Camera& camera, std::vector<Subject>& subjects) {
  subjects.reserve(Renderer::All().size() + guests->size());
  for (Renderer* renderer : Renderer::All())
    subjects.push_back({renderer->bounds(), renderer, -1, renderer->gameObject->layer,
                        renderer->shadowCastingMode});
  for (std::size_t i = 0; i < guests->size(); ++i) {
    const Pipeline::Guest& guest = (*guests)[i];
    const Mesh* mesh = guest.mesh.Get();
    // Skipped guests leave no gap to worry about, since the index that a subject gets counts in
    // the whole list.
    if (!mesh || (guest.camera && guest.camera.Get() != &camera)) continue;
    subjects.push_back({Transformed(mesh->bounds, guest.matrix), nullptr, static_cast<int>(i),
                        guest.layer, guest.castShadows});
  }
}

struct Part {
  const Mesh* mesh;
  int subMesh;
  const Matrix4x4* matrix;
  const std::shared_ptr<const MaterialState>* material;
  const std::shared_ptr<const MaterialPropertyBlock>* properties;
  int queue, order;
  std::uint32_t materialId;
  bool receivesShadows;
};

template <class Use>
void ForEachPart(const Subject& subject, Use use) {
  // A guest is a single part with its mesh known to be there, as GatherSubjects let in no other. A
  // renderer gives one part for each piece of its mesh, and none while it has no mesh.
  if (!subject.renderer) {
    const Pipeline::Guest& guest = (*guests)[static_cast<std::size_t>(subject.guest)];
    use(Part{guest.mesh.Get(), guest.subMesh, &guest.matrix, &guest.material, &guest.properties,
             guest.queue, 0, 0, guest.receiveShadows});
    return;
  }
  const Renderer& renderer = *subject.renderer;
  const Mesh* mesh = renderer.DrawnMesh();
  if (!mesh) return;
  const auto& materials = renderer.sharedMaterials();
  const Matrix4x4& matrix = renderer.DrawnMatrix();
  for (std::size_t i = 0; i < mesh->subMeshes.size(); ++i) {
    // Where there are fewer materials than parts the last one serves the rest.
    const Material* material =
        materials.empty() ? nullptr : materials[std::min(i, materials.size() - 1)].Get();
    use(Part{mesh, static_cast<int>(i), &matrix, material ? &material->Snapshot() : &kNoMaterial,
             &renderer.Block(), material ? material->renderQueue() : 2000, renderer.sortingOrder,
             material ? material->Id().slot : 0, renderer.receiveShadows});
  }
}

DrawList::Item ItemOf(const Part& part) {
  DrawList::Item item{0,
                      part.mesh,
                      part.subMesh,
                      part.material,
                      part.properties,
                      false,
                      false,
                      command::Instance(*part.matrix)};
  const Vector4(&rows)[3] = item.instance.rows;
  // The triple product of the rows is the determinant. A scale of (-1, 1, 1) gives -1: such a
  // matrix turns triangles inside out, and their front is then wound the other way.
  item.mirrored =
      Vector3::Dot(Vector3::Cross(Vector3(rows[0]), Vector3(rows[1])), Vector3(rows[2])) < 0;
  return item;
}

void FillWithCasters(DrawList& list, const Subject& subject) {
  ForEachPart(subject, [&](const Part& part) {
    // See-through parts throw no shadow, so a mesh with both kinds of material casts only that of
    // its solid parts.
    if (part.queue >= DrawList::kTransparent) return;
    DrawList::Item item = ItemOf(part);
    item.twoSided = subject.casts == ShadowCastingMode::TwoSided;
    list.Add(item);
  });
}

/// Tells the camera's components, but none that is off.
template <auto Message>
void Tell(Camera& camera, MessageIndex index) {
  const auto& components = camera.gameObject->Components();
  // By index and with the size asked anew, since a message may add or remove components. Wants has
  // to come before the cast, which takes it for granted that whoever listens is a Behaviour.
  for (std::size_t i = 0; i < components.size(); ++i)
    if (Messenger::Wants(*components[i], index) &&
        static_cast<Behaviour*>(components[i])->isActiveAndEnabled())
      Messenger::SendTo<Message>(*components[i], index);
}

/// One camera's part of a picture.
class Shot {
 public:
  Shot(Camera& camera, Ref<RenderTexture> picture, Ref<RenderTexture> depth, const Environment& air,
       Ref<Shader> replacement)
      : camera_(camera), picture_(picture), depth_(depth), air_(air) {
    if (!replacement) return;
    auto state = std::make_shared<MaterialState>();
    state->shader = replacement;
    replacement_ = state;
  }

  // Callbacks come before the subjects are gathered, so that what they move or switch on is seen
  // in this picture. The first camera must have been drawn before any other, because the others
  // use the lighting that it leaves in `lighting`. With a replacement shader there are no shadows,
  // lamps, sky or see-through things, just the solid ones.
  void Draw(bool isFirst, std::optional<Lighting>& lighting) {
    Tell<&Messenger::OnPreCull>(camera_, MessageIndex::OnPreCull);
    (*Camera::onPreCull)(&camera_);
    Tell<&Messenger::OnPreRender>(camera_, MessageIndex::OnPreRender);
    (*Camera::onPreRender)(&camera_);

    // The others see by the light of the first.
    if (isFirst) lighting.emplace(camera_, air_);
    Scratch<std::vector<Subject>> gathered;
    std::vector<Subject>& subjects = *gathered;
    GatherSubjects(camera_, subjects);
    Collect(subjects, isFirst);

    const bool isRich = isFirst && camera_.useEnvironment && !replacement_ &&
                        QualitySettings::GetQualityLevel() > 0;
    // Little pictures, and what is drawn over others, are done sooner without.
    const bool depthFirst =
        isRich || (isFirst && !camera_.targetTexture) || camera_.depthTextureMode;
    commands_.Add(command::SetCameraTargets{picture_, depth_});
    Clear(isFirst, depthFirst);
    DrawDepth(isFirst, depthFirst);
    // Shadow maps go to the device by themselves, so the clearing and the depths recorded so far
    // have to run first.
    Flush();

    if (isFirst && !replacement_) {
      lighting->DrawSunShadows(subjects, &FillWithCasters);
      // Sends what DrawSunShadows has aimed, and is flushed at once, because buffers added to
      // lamps run during DrawLampShadows and read sun and air.
      lighting->Publish(commands_);
      Flush();
      lighting->DrawLampShadows(subjects, &FillWithCasters);
    }
    // The shadow maps have taken the target and the view away.
    Aim();
    if (isRich && air_.occlusion > 0)
      Film::Occlude(commands_, depth_, air_);
    else
      Film::LeaveUnoccluded(commands_);
    Run(CameraEvent::BeforeLighting);
    Run(CameraEvent::AfterLighting);

    Run(CameraEvent::BeforeForwardOpaque);
    Aim();
    // Order matters from here on: lamps add to solid things already painted, the sky then fills
    // what is left, and see-through things come last, since they need everything behind them to be
    // there.
    solid_.Record(commands_, replacement_);
    if (!replacement_) lighting->RecordLamps(commands_, solid_, camera_);
    Run(CameraEvent::AfterForwardOpaque);
    Run(CameraEvent::BeforeSkybox);
    if (camera_.clearFlags == CameraClearFlags::Skybox && !replacement_) DrawSky();
    Run(CameraEvent::AfterSkybox);
    Run(CameraEvent::BeforeForwardAlpha);
    Aim();
    if (!replacement_) clear_.Record(commands_, {});
    Run(CameraEvent::AfterForwardAlpha);
    Run(CameraEvent::BeforeImageEffects);
    Flush();
  }

 private:
  /// What is thrown past it or catches up with it: the near plane would cut that open, right across
  /// the picture.
  bool FliesThroughEye(const Subject& subject) const {
    constexpr float kSmall = 0.8f;  // metres from its middle
    const Vector3 size = subject.bounds.extents;
    return !camera_.orthographic && Mathf::Max(size.x, Mathf::Max(size.y, size.z)) < kSmall &&
           subject.bounds.Contains(camera_.transform->Position()) &&
           dynamic_cast<const MeshRenderer*>(subject.renderer);  // sparks are as small as they look
  }

  void Collect(std::vector<Subject>& subjects, bool isFirst) {
    const std::array<Plane, 6> planes = camera_.FrustumPlanes();
    const Vector3 eye = camera_.transform->Position(), forward = camera_.transform->Forward();
    for (Subject& subject : subjects) {
      // What is left out here stays in `subjects`, since it may still throw a shadow into the
      // picture from outside.
      if (!camera_.cullingMask.Contains(subject.layer) ||
          subject.casts == ShadowCastingMode::ShadowsOnly ||
          !Camera::TestPlanesAABB(planes, subject.bounds))
        continue;
      subject.Prepare(camera_);
      const bool isSolidSeen = !isFirst || !FliesThroughEye(subject);  // hands lie close by design
      const float distance = Vector3::Dot(subject.bounds.center - eye, forward);
      ForEachPart(subject, [&](const Part& part) {
        DrawList::Item item = ItemOf(part);
        // Points into the caller's vector, which therefore must not grow as long as the lists are
        // in use.
        item.subject = &subject;
        const bool isPlace = subject.renderer && subject.renderer->gameObject->isStatic;
        // Two bits: 1 for a part that takes no shadows, 2 for something static. A static wall
        // without shadows on it has 3.
        item.instance.flags = (part.receivesShadows ? 0 : 1) + (isPlace ? 2 : 0);
        if (part.queue < DrawList::kTransparent) {
          if (!isSolidSeen) return;
          const auto mesh = part.mesh->Id().slot + static_cast<std::uint32_t>(part.subMesh);
          // Queue in the top 16 bits, then 24 for the material and 24 for the mesh. So the queue
          // decides first, and within it parts with the same material and then the same mesh come
          // to stand side by side.
          item.key = std::uint64_t(part.queue) << 48 |
                     std::uint64_t(part.materialId & 0xffffff) << 24 | (mesh & 0xffffff);
          solid_.Add(item);
        } else {
          // In millimetres; what is around the eye may have its middle behind it.
          const int along = static_cast<int>(Mathf::Clamp(distance, -1e6f, 1e6f) * 1000);
          const std::uint32_t far = static_cast<std::uint32_t>(along) ^ 0x80000000;
          item.tie = subject.renderer ? subject.renderer->Id().slot : 0;
          // The sorting order outweighs the queue, and that the distance. Adding 0x8000 keeps
          // negative orders in front: -1 becomes 0x7fff, 0 becomes 0x8000.
          item.key = std::uint64_t((static_cast<std::uint32_t>(part.order) + 0x8000) & 0xffff)
                         << 48 |
                     std::uint64_t(part.queue & 0xffff) << 32 | ~far;
          clear_.Add(item);
        }
      });
    }
    solid_.Sort();
    clear_.Sort();
  }

  /// Points the next draws at the picture again, whatever happened since.
  void Aim() {
    commands_.Add(command::SetTarget{{picture_}, depth_, -1});
    commands_.SetViewProjectionMatrices(camera_.worldToCameraMatrix(), camera_.projectionMatrix());
  }

  void Clear(bool isFirst, bool depthFirst) {
    const bool isNothing = camera_.clearFlags == CameraClearFlags::Nothing;
    if (isNothing && !isFirst) return;
    // The sheet comes from a pool and may hold an old picture, so the first camera clears its
    // colour even if it is set to Depth or Nothing. The exception is Nothing with a replacement
    // shader, for which Render has copied the target onto the sheet. A later camera set to Depth
    // keeps the colours below it.
    const bool all =
        isFirst ? !(isNothing && replacement_) : camera_.clearFlags != CameraClearFlags::Depth;
    const Color shown =
        camera_.clearFlags == CameraClearFlags::SolidColor ? camera_.backgroundColor : Color::Clear;
    // The sky will cover everything that nothing else does.
    const bool sky = camera_.clearFlags == CameraClearFlags::Skybox && !replacement_;
    const bool color = all && !sky;
    // On the target that the next draws have, too: each change has its price.
    command::SetTarget target{{}, depth_, -1};
    if (color || !depthFirst) target.colors.push_back(picture_);
    commands_.Add(std::move(target));
    commands_.ClearRenderTarget(true, color, shown.Linear());
  }

  /// First only how far everything is: what follows then paints each pixel once, and effects know
  /// the distances.
  void DrawDepth(bool isFirst, bool isWanted) {
    Run(CameraEvent::BeforeDepthTexture);
    if (isWanted) {
      commands_.Add(command::SetTarget{{}, depth_, -1});
      commands_.SetViewProjectionMatrices(camera_.worldToCameraMatrix(),
                                          camera_.projectionMatrix());
      solid_.RecordDepth(commands_, false);
    }
    // Only the first camera's depth is published, as the others may draw into a depth of their own
    // that effects must not see.
    if (isFirst) commands_.SetGlobalTexture("depthTexture", depth_);
    Run(CameraEvent::AfterDepthTexture);
    if (!(camera_.depthTextureMode & DepthTextureMode::DepthNormals)) return;

    Run(CameraEvent::BeforeDepthNormalsTexture);
    static const PropertyId kName("depthNormalsTexture");
    commands_.GetTemporaryRT(kName, -1, -1, 0, FilterMode::Point, RenderTextureFormat::ARGBHalf);
    // Shares the depth drawn above. That is sure to be there, since any depthTextureMode makes
    // Draw ask for it.
    commands_.Add(command::SetTarget{{RenderTarget(kName)}, depth_, -1});
    commands_.SetViewProjectionMatrices(camera_.worldToCameraMatrix(), camera_.projectionMatrix());
    commands_.ClearRenderTarget(false, true, Color(0, 0, 1, 1));
    auto normals = std::make_shared<MaterialState>();
    normals->shader = Shader::Find("normals");
    solid_.Record(commands_, normals);
    Run(CameraEvent::AfterDepthNormalsTexture);
  }

  void DrawSky() {
    Aim();
    static Static<Ref<Material>> sky;
    if (!*sky) sky = Ref<Material>(new Material("sky"));
    commands_.DrawProcedural(Matrix4x4::Identity, *sky, 0, MeshTopology::Triangles, 3);
  }

  void Run(CameraEvent event) {
    // Returns without aiming, so callers that draw next have to call Aim themselves.
    const auto& buffers = camera_.CommandBuffers(event);
    if (buffers.empty()) return;
    // The buffers go straight to the device. What has been recorded must run before them, with the
    // picture as target, and afterwards the target is set again, since they may have changed it.
    Aim();
    Flush();
    for (const CommandBuffer& buffer : Alive(buffers)) Device::Get().Execute(buffer);
    Aim();
  }

  void Flush() {
    Device::Get().Execute(commands_);
    commands_.Clear();
  }

  Camera& camera_;
  Ref<RenderTexture> picture_, depth_;
  const Environment& air_;
  std::shared_ptr<const MaterialState> replacement_;
  Scratch<DrawList> solidList_, clearList_;
  Scratch<CommandBuffer> commandList_;
  // Short names for the borrowed objects above. Members are set up in the order in which they are
  // declared, so these must stay below them.
  DrawList &solid_ = *solidList_, &clear_ = *clearList_;
  CommandBuffer& commands_ = *commandList_;
};

/// What a picture comes about on.
struct Sheets {
  Ref<RenderTexture> light, depth;  ///< as the cameras see it, by the distances of the first
  Ref<RenderTexture> target;        ///< where it is shown
  Rect viewport;                    ///< its part of that, in pixels
  Matrix4x4 view{}, projection{};   ///< of the first camera
  Ref<RenderTexture> depthOver{};   ///< of what others draw over the world; none if nobody does

  /// Than where it is shown.
  bool IsSmaller() const {
    return static_cast<float>(light->width()) != viewport.width ||
           static_cast<float>(light->height()) != viewport.height;
  }
  /// Lets effects know distances: by the eye that these belong to, whichever camera drew last.
  void TellDistances(CommandBuffer& commands) const {
    commands.SetGlobalTexture("depthTexture", depth);
    commands.SetViewProjectionMatrices(view, projection);
  }
};

/// Lets the camera's components change the picture, in their order. Gives the last one.
Ref<RenderTexture> RunImageEffects(Camera& camera, Ref<RenderTexture> picture, const Sheets& sheets,
                                   bool finished = false) {
  // Takes over `picture`: when an effect has written a new one, the old goes back to the pool, so
  // callers must go on with what is returned and release that. The small buffer restores depth
  // texture and matrices before the first effect and after each.
  Scratch<CommandBuffer> view;
  sheets.TellDistances(*view);
  Device::Get().Execute(*view);
  for (std::size_t i = 0; i < camera.gameObject->Components().size(); ++i) {
    Component& component = *camera.gameObject->Components()[i];
    if (!Messenger::Wants(component, MessageIndex::OnRenderImage) ||
        !static_cast<Behaviour&>(component).isActiveAndEnabled() ||
        (dynamic_cast<OnFinishedPicture*>(&component) != nullptr) != finished)
      continue;
    const Ref<RenderTexture> next =
        RenderTexture::GetTemporary(picture->width(), picture->height(), 0, picture->format());
    // An effect may return without drawing. The count of writes tells, and then the empty sheet is
    // released instead of the picture.
    const std::uint64_t writes = next->writes;
    Messenger::SendTo<&Messenger::OnRenderImage>(component, MessageIndex::OnRenderImage, *picture,
                                                 next.Get());
    const bool written = next && next->writes != writes;  // if not, the picture passes on as it is
    RenderTexture::ReleaseTemporary(written ? picture : next);
    if (written) picture = next;
    Device::Get().Execute(*view);  // it may have drawn by hand, or with another camera
  }
  return picture;
}

/// The last one counts; none if nobody has one.
PostProcessLayer* FindLayer(const std::vector<Ref<Camera>>& cameras) {
  PostProcessLayer* layer = nullptr;
  for (const Camera& camera : Alive(cameras))
    if (const auto found = camera.GetComponent<PostProcessLayer>();
        found && found->isActiveAndEnabled())
      layer = found.Get();
  return layer;
}

bool ChangesFinishedPicture(const Ref<Camera>& camera) {
  // The list is walked as it is, not through Alive, so it may hold cameras that are gone.
  if (!camera) return false;
  return std::ranges::any_of(camera->gameObject->Components(), [](const Component* component) {
    return Messenger::Wants(*component, MessageIndex::OnRenderImage) &&
           dynamic_cast<const OnFinishedPicture*>(component) &&
           static_cast<const Behaviour*>(component)->isActiveAndEnabled();
  });
}

void Focus(const Sheets& sheets, const PostProcessLayer& layer) {
  const DepthOfField* lens = layer.Find<DepthOfField>();
  if (!lens || lens->focalLength <= 1) return;
  Scratch<CommandBuffer> commands;
  Film::Focus(*commands, sheets.light, sheets.depth, *lens);
  Device::Get().Execute(*commands);
}

/// From light to what is shown.
void Develop(const Sheets& sheets, const std::vector<Ref<Camera>>& cameras, Camera& last,
             const Environment& air, PostProcessLayer* layer) {
  const int width = sheets.light->width(), height = sheets.light->height();
  // What changes the finished picture needs it on a sheet of its own.
  const bool isTouchedUp = std::ranges::any_of(cameras, ChangesFinishedPicture);
  // Without touch-ups and at full size the picture is developed straight into its part of the
  // target, which saves a sheet and a copy. Otherwise `place` is the whole of a sheet of its own,
  // and the blit at the end brings it to the viewport's size.
  const bool isApart = isTouchedUp || sheets.IsSmaller();
  Ref<RenderTexture> shown =
      isApart ? RenderTexture::GetTemporary(width, height, 0, sheets.target->format())
              : sheets.target;
  const Rect place =
      isApart ? Rect(0, 0, static_cast<float>(width), static_cast<float>(height)) : sheets.viewport;
  Scratch<CommandBuffer> list;
  CommandBuffer& commands = *list;
  sheets.TellDistances(commands);
  commands.SetGlobalTexture("depthOverTexture",
                            sheets.depthOver ? Ref<Texture>(sheets.depthOver) : Texture2D::White());
  if (layer) layer->Render(PostProcessEffectSettings::BeforeStack, commands, last, sheets.light);
  Film::Develop(commands, sheets.light, shown, place, air, last, layer);
  if (layer) layer->Render(PostProcessEffectSettings::AfterStack, commands, last, shown);
  // Has to run before the touch-ups, which draw on the device themselves and read `shown`.
  Device::Get().Execute(commands);
  if (!isApart) return;

  if (isTouchedUp)
    for (Camera& camera : Alive(cameras)) shown = RunImageEffects(camera, shown, sheets, true);
  commands.Clear();
  commands.Add(command::Blit{shown, sheets.target, {}, 0, {}, sheets.viewport});
  Device::Get().Execute(commands);
  RenderTexture::ReleaseTemporary(shown);
}

/// For whoever draws by hand over the finished picture.
void TellThatItIsDrawn(Camera& camera) {
  // Set before the callbacks, so that what they draw by hand lies where this camera saw it.
  GL::SetCamera(camera.worldToCameraMatrix(), camera.projectionMatrix());
  Tell<&Messenger::OnPostRender>(camera, MessageIndex::OnPostRender);
  (*Camera::onPostRender)(&camera);
  for (const CameraEvent event : {CameraEvent::AfterImageEffects, CameraEvent::AfterEverything})
    for (const CommandBuffer& buffer : Alive(camera.CommandBuffers(event)))
      Device::Get().Execute(buffer);
}

}  // namespace

// A guest stays until ForgetGuests, so every picture drawn in between can show it.
void Pipeline::Invite(Guest guest) { guests->push_back(std::move(guest)); }
void Pipeline::ForgetGuests() { guests->clear(); }

void Pipeline::RenderAll(void (*over)()) {
  // Without a viewpoint the main camera isn't even looked for, and all is drawn from where cameras
  // stand.
  const Ref<Camera> eye = *Camera::viewpoint_ ? Camera::main() : nullptr;
  if (!eye) {
    RenderPictures();
    return over();
  }
  const Vector3 position = eye->transform->Position();
  const Quaternion rotation = eye->transform->Rotation();
  const Camera::Viewpoint& from = **Camera::viewpoint_;
  eye->transform->SetPositionAndRotation(from.position, from.rotation);
  RenderPictures();
  over();
  // Only now, since `over` still counts on the camera being at the viewpoint. The camera may have
  // been destroyed while pictures were drawn, hence the question.
  if (eye) eye->transform->SetPositionAndRotation(position, rotation);
}

void Pipeline::RenderPictures() {
  Scratch<std::vector<Ref<Camera>>> all, together;
  ListCameras(*all);
  const std::size_t count = all->size();
  // Each with the first camera of its picture: itself, unless it draws over what another one began.
  // None for a picture that the next one hides.
  Scratch<std::vector<std::size_t>> first;
  for (std::size_t i = 0; i < count; ++i) {
    const Camera& camera = *(*all)[i];
    const bool isOver = camera.clearFlags == CameraClearFlags::Depth ||
                        camera.clearFlags == CameraClearFlags::Nothing;
    first->push_back(i);
    // Looks back for the nearest camera that begins a picture on the same target and part of it. A
    // world camera and a second one set to Depth get 0 and 0 and are rendered together; if none is
    // found, the camera begins a picture itself.
    for (std::size_t other = i; isOver && other-- > 0;) {
      const Camera& under = *(*all)[other];
      if ((*first)[other] != other || under.targetTexture != camera.targetTexture ||
          !(under.rect == camera.rect))
        continue;
      (*first)[i] = other;
      break;
    }
    // A camera that starts afresh hides whatever was on its place. If a third one with a skybox
    // follows those two, both get 3, the count, which matches no index, and only the third is
    // rendered.
    for (std::size_t other = 0; !isOver && other < i; ++other) {
      const Camera& under = *(*all)[other];
      if (under.targetTexture == camera.targetTexture && under.rect == camera.rect)
        (*first)[other] = count;
    }
  }
  for (std::size_t i = 0; i < count; ++i) {
    if ((*first)[i] != i) continue;
    together->clear();
    for (std::size_t other = i; other < count; ++other)
      if ((*first)[other] == i) together->push_back((*all)[other]);
    try {
      Render(*together);
    } catch (...) {  // say, one has lost its target: the others go on
      Log::Exception("Camera", (*all)[i].Get());
    }
  }
}

Vector2Int Pipeline::PictureSize(const Camera& camera) {
  // Only pictures for the screen are scaled: 1920 by 1080 at 0.5 are drawn as 960 by 540, while a
  // target texture keeps its size. A side is never less than 1.
  const float scale =
      camera.targetTexture ? 1 : Mathf::Clamp(*QualitySettings::renderScale, 0.25f, 1);
  const auto part = [scale](int whole) {
    return Mathf::Max(1, Mathf::RoundToInt(static_cast<float>(whole) * scale));
  };
  return {part(camera.pixelWidth()), part(camera.pixelHeight())};
}

void Pipeline::Render(const std::vector<Ref<Camera>>& cameras, Ref<Shader> replacement) {
  // The list must not be empty. Its first camera settles target, size and viewport for all, as
  // RenderPictures puts only those together that share them.
  if (!cameras[0]) return;
  const Camera& first = *cameras[0];
  const Ref<RenderTexture> target = first.targetTexture ? first.targetTexture : Screen::Picture();
  if (!target) return;
  const Environment& air = Environment::Active();
  const auto [width, height] = PictureSize(first);
  Sheets sheets{
      RenderTexture::GetTemporary(width, height, 0, RenderTextureFormat::DefaultHDR),
      RenderTexture::GetTemporary(width, height, 32, RenderTextureFormat::Depth), target,
      Rect(Mathf::Round(first.rect.x * static_cast<float>(target->width())),
           Mathf::Round(first.rect.y * static_cast<float>(target->height())),
           static_cast<float>(first.pixelWidth()), static_cast<float>(first.pixelHeight()))};
  sheets.depth->filterMode = FilterMode::Point;
  // A replacement shader may add to what an effect has drawn.
  if (replacement && first.clearFlags == CameraClearFlags::Nothing)
    Graphics::Blit(target, sheets.light);

  PostProcessLayer* layer = replacement ? nullptr : FindLayer(cameras);
  if (layer) layer->Blend(first);
  std::optional<Lighting> lighting;
  Camera* last = nullptr;
  for (Camera& camera : Alive(cameras)) {  // one that is destroyed meanwhile still ends
    last = &camera;
    const bool isFirst = last == &first;
    // A camera set to Nothing goes on with the depths of the first, so the world can hide what it
    // draws. Others get a second sheet, which they can share because Clear empties it for each of
    // them.
    const bool goesOn = isFirst || camera.clearFlags == CameraClearFlags::Nothing;
    // What is drawn over the first picture must not spoil the distances that effects ask for.
    if (!goesOn && !sheets.depthOver) {
      sheets.depthOver = RenderTexture::GetTemporary(width, height, 32, RenderTextureFormat::Depth);
      sheets.depthOver->filterMode = FilterMode::Point;
    }
    Shot(camera, sheets.light, goesOn ? sheets.depth : sheets.depthOver, air, replacement)
        .Draw(isFirst, lighting);
    if (isFirst) {
      // Read after drawing, since callbacks such as OnPreCull may have moved the camera.
      sheets.view = camera.worldToCameraMatrix();
      sheets.projection = camera.projectionMatrix();
    }
    // Before the other cameras draw, so that what they put over the world stays sharp.
    if (layer && isFirst) Focus(sheets, *layer);
    if (!replacement) sheets.light = RunImageEffects(camera, sheets.light, sheets);
  }

  Scratch<CommandBuffer> list;
  CommandBuffer& commands = *list;
  if (replacement)
    commands.Add(command::Blit{sheets.light, target, {}, 0, {}, sheets.viewport});
  else
    Develop(sheets, cameras, *last, air, layer);
  // What is drawn by hand from here on goes over the finished picture.
  commands.Add(command::SetCameraTargets{target, sheets.IsSmaller() ? nullptr : sheets.depth});
  commands.Add(command::SetTarget{{target}, {}, -1});
  Device::Get().Execute(commands);

  // Comes before the sheets are released, because the camera targets set above may still name the
  // depth.
  for (Camera& camera : Alive(cameras)) TellThatItIsDrawn(camera);
  RenderTexture::ReleaseTemporary(sheets.light);
  RenderTexture::ReleaseTemporary(sheets.depth);
  RenderTexture::ReleaseTemporary(sheets.depthOver);
}

}  // namespace engine
