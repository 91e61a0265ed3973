// Canvases on the screen and in the world: walks their trees and gathers what there is to see.
#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/base/Scratch.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Graphics.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasBoard.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Sheet.h"

namespace engine {

DESCRIBE(CanvasBoard)

namespace {

/// What a component does for the picture, known by its class.
enum Role { kNone, kGraphic, kGroup, kMask, kShadow, kCanvas };

// Each class is searched only once: kNone is stored first and each match overwrites it, so a later
// entry wins, and a class without a role stays kNone.
Role RoleOf(const TypeInfo& type) {
  static std::unordered_map<const TypeInfo*, Role> known;
  const auto [entry, isNew] = known.try_emplace(&type, kNone);
  if (isNew)
    for (const auto& [info, role] : {std::pair{&Graphic::Info(), kGraphic},
                                     {&CanvasGroup::Info(), kGroup},
                                     {&RectMask::Info(), kMask},
                                     {&Shadow::Info(), kShadow},
                                     {&Canvas::Info(), kCanvas}})
      if (type.IsA(*info)) entry->second = role;
  return entry->second;
}

/// The smallest upright rectangle round a rectangle that a matrix has moved.
Rect BoxOf(const RectTransform& rectangle, const Matrix4x4& matrix) {
  const Rect rect = rectangle.GetRect();
  const Bounds box = Transformed(Bounds::MinMax(Vector3(rect.Min()), Vector3(rect.Max())), matrix);
  return Rect::MinMax(Vector2(box.Min()), Vector2(box.Max()));
}

/// What lies in both; a mask of none hides nothing.
Rect Common(Rect rect, const std::optional<Rect>& mask) {
  if (!mask) return rect;
  // The outer Max keeps the size from going negative when the two don't meet: 0 to 10 and 20 to 30
  // give low 20 and high 10, which is raised to 20, so nothing is left.
  const Vector2 low = Vector2::Max(rect.Min(), mask->Min());
  return Rect::MinMax(low, Vector2::Max(low, Vector2::Min(rect.Max(), mask->Max())));
}

/// Gives a patch that the next call overwrites.
const Sheet::Patch& Within(const Rect& mask, const Sheet::Patch& patch) {
  const Vector2 low = mask.Min(), high = mask.Max();
  const auto beyond = [low, high](Vector3 at) {  // which of its sides, as bits
    return (at.x < low.x) | (at.x > high.x) << 1 | (at.y < low.y) << 2 | (at.y > high.y) << 3;
  };
  static Sheet::Patch kept;
  static std::vector<DrawVertex> seen;
  kept.texture = patch.texture;
  // The old vertices all stay, even those of hidden triangles, so that the old indices still fit;
  // corners made by cutting go behind them.
  kept.vertices = patch.vertices;
  kept.indices.clear();
  for (std::size_t i = 0; i + 2 < patch.indices.size(); i += 3) {
    const std::uint32_t a = patch.indices[i], b = patch.indices[i + 1], c = patch.indices[i + 2];
    const DrawVertex corners[] = {patch.vertices[a], patch.vertices[b], patch.vertices[c]};
    const int sides[] = {beyond(corners[0].position), beyond(corners[1].position),
                         beyond(corners[2].position)};
    // A common bit puts all three corners beyond the same side, so no part can show. Corners
    // beyond different sides share no bit, yet the triangle may cross the mask and goes on to be
    // cut.
    if (sides[0] & sides[1] & sides[2]) continue;  // hidden
    if (!(sides[0] | sides[1] | sides[2])) {
      kept.indices.insert(kept.indices.end(), {a, b, c});
      continue;
    }
    seen.assign(std::begin(corners), std::end(corners));
    CutTo(mask, seen);
    const auto first = static_cast<std::uint32_t>(kept.vertices.size());
    kept.vertices.insert(kept.vertices.end(), seen.begin(), seen.end());
    // What is left is convex, so a fan from its first corner fills it: five corners give 0-1-2,
    // 0-2-3 and 0-3-4. Fewer than three add no indices.
    for (std::uint32_t corner = 2; corner < seen.size(); ++corner)
      kept.indices.insert(kept.indices.end(), {first, first + corner - 1, first + corner});
  }
  return kept;
}

/// Walks a canvas from back to front. `Receiver` gets each graphic's sheet, the matrix that it is
/// to be drawn with, and the mask round it.
template <class Receiver>
class Walk {
 public:
  Walk(const Matrix4x4& toTarget, float scale, Receiver receiver)
      : toTarget_(toTarget), scale_(scale), receiver_(receiver) {}

  // The alpha and the mask are copies, so what a group or mask changes here reaches this object
  // and its children but not its siblings. Children are drawn after their parent and so lie in
  // front.
  void Go(const Transform& transform, float alpha = 1, std::optional<Rect> mask = {}) {
    if (!transform.gameObject->activeSelf()) return;
    const Graphic* graphic = nullptr;
    shadows_.clear();
    for (const Component* component : transform.gameObject->Components()) {
      const Role role = RoleOf(component->Type());
      // The role is asked first, as only a class with a role is known to be a Behaviour. A canvas
      // that is off ends the walk for all below it; another component that is off just doesn't
      // count.
      if (role == kNone || !static_cast<const Behaviour*>(component)->enabled()) {
        if (role == kCanvas) return;
        continue;
      }
      if (role == kGraphic) graphic = static_cast<const Graphic*>(component);
      if (role == kShadow) shadows_.push_back(static_cast<const Shadow*>(component));
      if (role == kGroup) alpha *= static_cast<const CanvasGroup*>(component)->Alpha();
      // The box is in the target's space. Draw comes after the loop, so the mask also holds for a
      // graphic on the same object.
      if (role == kMask)
        if (const Ref<RectTransform> rectangle = RectTransform::Of(*component))
          mask = Common(BoxOf(*rectangle, toTarget_ * rectangle->LocalToWorld()), mask);
    }
    if (alpha <= 0) return;
    if (graphic) Draw(*graphic, alpha, mask);
    for (const Transform* child : transform.Children()) Go(*child, alpha, mask);
  }

 private:
  void Draw(const Graphic& graphic, float alpha, const std::optional<Rect>& mask) {
    const Color tint = graphic.Tint() * Color(1, 1, 1, alpha);
    if (tint.a <= 0 || graphic.color.a <= 0) return;
    const Matrix4x4 matrix = toTarget_ * graphic.transform->LocalToWorld();
    sheet_.Clear();
    sheet_.isUpright = scale_ == 0 && matrix(1, 0) == 0 && matrix(0, 1) == 0 && matrix(0, 0) > 0 &&
                       matrix(0, 0) == matrix(1, 1);
    // The larger of both: the soft edge of a bar that has shrunk to nothing would tower over it.
    sheet_.scale = scale_ != 0 ? scale_
                               : Mathf::Max(Vector3(matrix.columns[0]).Magnitude(),
                                            Vector3(matrix.columns[1]).Magnitude());
    sheet_.origin = Vector2(matrix.Position());
    // A graphic that throws is left out whole: its half-filled sheet isn't painted, and the walk
    // goes on.
    try {
      graphic.Draw(sheet_);
    } catch (...) {
      Log::Exception("Draw", &graphic);
      return;
    }
    // Shadows come first, so they lie behind. They need a copy, since Paint moves and tints
    // vertices in place and the last loop still wants the sheet as it was drawn.
    for (const Shadow* shadow : shadows_)
      for (int copy = 0; copy < shadow->Copies(); ++copy)
        for (const Sheet::Patch& patch : sheet_.patches) {
          shade_ = patch;
          for (DrawVertex& vertex : shade_.vertices) {
            const Color paint = shadow->effectColor;
            // Vertex alpha runs from 0 to 255. A shadow alpha of 0.5 on a vertex of 128 gives
            // about 0.25, so soft edges stay soft in the shadow.
            vertex.color = paint.WithAlpha(paint.a * vertex.color.a / 255);
          }
          Paint(shade_, tint, matrix, shadow->Offset(copy), mask);
        }
    for (Sheet::Patch& patch : sheet_.patches) Paint(patch, tint, matrix, {}, mask);
  }

  void Paint(Sheet::Patch& patch, Color tint, const Matrix4x4& matrix, Vector2 offset,
             const std::optional<Rect>& mask) {
    if (patch.vertices.empty()) return;
    const bool isPlain = tint == Color::White;
    for (DrawVertex& vertex : patch.vertices) {
      // The offset is added before the matrix, so it is in the graphic's own units and turns and
      // grows with it.
      vertex.position = matrix.MultiplyPoint3x4(vertex.position + Vector3(offset));
      if (!isPlain) vertex.color = Color(vertex.color) * tint;
    }
    receiver_(patch, mask);
  }

  Matrix4x4 toTarget_;
  float scale_;  ///< pixels for each unit, for letters; 0 asks the matrix
  Receiver receiver_;
  // Walks follow one another, and take over the memory of the last.
  static inline Sheet sheet_;
  static inline Sheet::Patch shade_;
  static inline std::vector<const Shadow*> shadows_;
};

// Draws in the order of the list. EventSystem::Raycast goes through the same list from its end, so
// that what is drawn last gets the pointer first; the two must agree.
void DrawScreenCanvases() {
  static Batch batch;
  batch.Clear();
  Scratch<std::vector<Canvas*>> canvases;
  Canvas::ListOnScreen(*canvases);
  for (const Canvas* canvas : *canvases) {
    Walk walk(Matrix4x4::Identity, 0,
              [&](const Sheet::Patch& patch, const std::optional<Rect>& mask) {
                batch.SetClip(mask);
                batch.Add(patch.vertices, patch.indices, patch.texture);
              });
    walk.Go(*canvas->transform);
  }
  if (!batch.IsEmpty()) Graphics::Draw(batch);
}
AT_START(Graphics::OnOverlay(Graphics::kCanvas, &DrawScreenCanvases));

}  // namespace

// ---- In the world ------------------------------------------------------------------------------

CanvasBoard::CanvasBoard() : mesh_(std::make_unique<Mesh>()) {
  shadowCastingMode = ShadowCastingMode::Off;
}
CanvasBoard::~CanvasBoard() = default;

void CanvasBoard::OnDestroy() {
  Renderer::OnDestroy();
  for (const auto& [texture, material] : materialOf_) Destroy(material);
}

Bounds CanvasBoard::localBounds() const {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle) return {};
  const Rect rect = rectangle->GetRect();
  return Bounds::MinMax(Vector3(rect.Min()), Vector3(rect.Max()));
}

/// Pixels that a canvas unit takes on the screen, in steps, so that letters are seldom drawn anew.
static float LetterScale(const Camera& camera, const CanvasBoard& board) {
  const float unit = Vector3(board.transform->LocalToWorld().columns[1]).Magnitude();
  const float distance = camera.WorldToScreenPoint(board.bounds().center).z;
  // Half the height times the projection's y scale gives the pixels of a world unit at distance 1.
  // With 1080 pixels, a y scale of 1, canvas units of 0.01 and a distance of 2.7 it is 540 * 0.01
  // / 2.7 = 2. The near plane keeps the divisor above zero for a board behind the camera.
  const float pixels = static_cast<float>(camera.pixelHeight()) / 2 *
                       camera.projectionMatrix()(1, 1) * unit /
                       (camera.orthographic ? 1 : Mathf::Max(distance, camera.nearClipPlane));
  // Steps are half powers of two: 3 has the logarithm 1.58, doubled and rounded 3, halved 1.5,
  // which gives 2.83. Small moves of the camera thus often leave the scale as it is.
  return std::exp2(std::round(std::log2(Mathf::Clamp(pixels, 0.1f, 16.0f)) * 2) / 2);
}

/// What stands on a canvas, as one mesh with a part for each texture.
struct BoardShape {
  std::vector<Vector3> vertices;
  std::vector<Vector2> uv;
  std::vector<Color32> colors;
  std::vector<std::uint32_t> indices;
  std::vector<std::size_t> ends;  ///< of each part's indices
  std::vector<Ref<Texture>> textures;

  void Clear() {
    vertices.clear();
    uv.clear();
    colors.clear();
    indices.clear();
    ends.clear();
    textures.clear();
  }
  void Add(const Sheet::Patch& patch) {
    // Only neighbours with the same texture share a part, since the order from back to front must
    // hold: textures A, A, B, A make three parts.
    if (textures.empty() || textures.back() != patch.texture) {
      textures.push_back(patch.texture);
      ends.emplace_back();
    }
    const auto first = static_cast<std::uint32_t>(vertices.size());
    for (const DrawVertex& vertex : patch.vertices) {
      vertices.push_back(vertex.position);
      uv.push_back(vertex.uv);
      colors.push_back(vertex.color);
    }
    for (const std::uint32_t index : patch.indices) indices.push_back(first + index);
    ends.back() = indices.size();
  }
  bool IsShownBy(const Mesh& mesh) const {
    return colors == mesh.colors && std::ranges::equal(vertices, mesh.vertices, ExactlyEqual()) &&
           std::ranges::equal(uv, mesh.uv, ExactlyEqual());
  }
  // Swaps rather than copies, so the mesh's former lists come back as memory for the next Prepare;
  // afterwards the shape no longer describes the mesh.
  void MoveTo(Mesh& mesh) {
    mesh.vertices.swap(vertices);
    mesh.uv.swap(uv);
    mesh.colors.swap(colors);
    mesh.subMeshes.clear();
    auto next = indices.begin();
    for (const std::size_t end : ends) {
      const auto begin = std::exchange(next, indices.begin() + static_cast<std::ptrdiff_t>(end));
      mesh.subMeshes.push_back({MeshTopology::Triangles, {begin, next}});
    }
    mesh.Changed();
  }
};

void CanvasBoard::Prepare(const Camera& camera) {
  static BoardShape shape;  // most often all is as it was, and only its memory is needed again
  shape.Clear();
  // Vertices are made in the board's own space, so moving the board doesn't alter them unless the
  // letter scale takes a step.
  Walk walk(transform->WorldToLocal(), LetterScale(camera, *this),
            [&](const Sheet::Patch& whole, const std::optional<Rect>& mask) {
              shape.Add(mask ? Within(*mask, whole) : whole);
            });
  const Ref<Canvas> canvas = GetComponent<Canvas>();
  // If the canvas is missing, off or not meant for the world, the shape stays empty, which also
  // clears what the mesh showed before.
  if (canvas && canvas->enabled() && canvas->renderMode == RenderMode::WorldSpace)
    walk.Go(*transform);
  if (shape.textures == textures_ && shape.IsShownBy(*mesh_)) return;

  shape.MoveTo(*mesh_);
  textures_.swap(shape.textures);
  std::vector<Ref<Material>> materials;
  for (const Ref<Texture>& texture : textures_) materials.push_back(MaterialFor(texture));
  SetMaterials(std::move(materials));
}

Ref<Material> CanvasBoard::MaterialFor(const Ref<Texture>& texture) {
  // Entries stay when a texture is no longer shown, so its return needs no new material. Null is a
  // key of its own and gets plain white.
  Ref<Material>& material = materialOf_[texture];
  if (material) return material;
  material = Instantiate(Resources::Load<Material>("sprite"));
  if (material) material->SetMainTexture(texture ? texture : Ref<Texture>(Texture2D::White()));
  return material;
}

}  // namespace engine
