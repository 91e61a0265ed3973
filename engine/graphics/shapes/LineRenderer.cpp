/*
 * Builds flat bands that face the camera, one through set positions and one through points
 * recorded while an object moves. Prepare hands the points, the look and the eye's position to
 * BuildBand, which refills the renderer's own mesh; DrawnMesh then gives that mesh out. It faces
 * only the camera that Prepare was last called for, so each camera needs a call before its
 * drawing. The trail's points are gathered and dropped in LateUpdate and lie in world space
 * throughout.
 */
#include "engine/graphics/shapes/LineRenderer.h"

#include <cmath>

#include "engine/base/Scratch.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/picture/Pipeline.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

DESCRIBE(LineRenderer, FIELDS(startWidth, endWidth, startColor, endColor, colorGradient,
                              useWorldSpace, loop, positions_))
DESCRIBE(TrailRenderer, FIELDS(time, startWidth, endWidth, startColor, endColor, colorGradient,
                               minVertexDistance, emitting, autodestruct))

namespace {

/// The look of a band from its start (0) to its end (1).
struct BandStyle {
  float startWidth, endWidth;
  Color startColor, endColor;
  // Only a reference: a style must not outlive the renderer whose gradient it uses.
  const Gradient& gradient;

  Color ColorAt(float t) const {
    const bool plain = gradient.colorKeys.empty() && gradient.alphaKeys.empty();
    return plain ? Color::Lerp(startColor, endColor, t) : gradient.Evaluate(t);
  }
};

/// How wide a pixel is at a distance of 1; 0 without perspective, or where nothing may be
/// see-through.
float PixelOf(const Camera& camera, const Ref<Material>& material) {
  constexpr int kSeeThrough = 2500;
  if (camera.orthographic || !material || material->renderQueue() < kSeeThrough) return 0;
  // With a field of view of 60 degrees and a picture 1080 high this is about 0.00107, so at a
  // distance of 10 a pixel is about 0.0107 wide. The 0 given above switches the widening in
  // BuildBand off.
  return 2 * std::tan(camera.fieldOfView / 2 * Mathf::kDeg2Rad) /
         static_cast<float>(Pipeline::PictureSize(camera).y);
}

/// Lays two rows of vertices along the points, turned towards `eye`. What is thinner than a pixel
/// would break into dots: it becomes as wide as one, and fainter.
void BuildBand(Mesh& mesh, const std::vector<Vector3>& points, bool loop, const BandStyle& style,
               Vector3 eye, float pixel) {
  // A loop gets a further pair of vertices at its first point. They lie in the same place but have
  // t = 1 instead of 0, so that colour and uv run through to the end.
  const std::size_t count = points.size() + (loop ? 1 : 0);
  mesh.vertices.resize(count * 2);
  mesh.uv.resize(count * 2);
  mesh.colors.resize(count * 2);
  if (mesh.subMeshes.empty()) mesh.subMeshes.resize(1);
  std::vector<std::uint32_t>& indices = mesh.subMeshes[0].indices;
  indices.clear();

  // The whole length must be known first, as t is the share of it covered so far. If all points
  // coincide it is 0, and t stays 0.
  float length = 0, along = 0;
  for (std::size_t i = 1; i < count; ++i)
    length += Vector3::Distance(points[i - 1], points[i % points.size()]);
  for (std::size_t i = 0; i < count; ++i) {
    const Vector3 point = points[i % points.size()];
    // At an open end the missing neighbour is the point itself. One of the cross products below is
    // then zero, and the other alone sets the direction; this relies on Normalized giving zero for
    // a zero vector.
    const Vector3 before = i > 0 ? points[i - 1] : loop ? points.back() : point;
    const Vector3 after = i + 1 < count || loop ? points[(i + 1) % points.size()] : point;
    if (i > 0) along += Vector3::Distance(before, point);
    const float t = length > 0 ? Mathf::Clamp01(along / length) : 0;
    const float own = Mathf::Lerp(style.startWidth, style.endWidth, t);
    const float width = Mathf::Max(own, Vector3::Distance(point, eye) * pixel);
    // What moves both edges by the width; at sharp corners that would be endless.
    const Vector3 one = Vector3::Cross(point - before, point - eye).Normalized();
    const Vector3 other = Vector3::Cross(after - point, point - eye).Normalized();
    // On a straight run the sum is 2 long and is divided by 2, which leaves half the width to each
    // side. At a right angle it is 1.41 long and divided by 1, so the edges reach further out and
    // the band keeps its width. The limit of 0.25 keeps this offset to about 1.41 widths at most.
    const Vector3 side =
        (one + other) * (width / 2 / Mathf::Max(1 + Vector3::Dot(one, other), 0.25f));
    mesh.vertices[i * 2] = point - side;
    mesh.vertices[i * 2 + 1] = point + side;
    mesh.uv[i * 2] = {t, 0};
    mesh.uv[i * 2 + 1] = {t, 1};
    Color color = style.ColorAt(t);
    // A band 0.005 wide where a pixel is 0.01 is drawn twice as wide with half the alpha.
    if (own < width) color.a *= own / width;
    mesh.colors[i * 2] = mesh.colors[i * 2 + 1] = color;
    // Each pair is joined to the one before it by two triangles; the first has none before it.
    if (i == 0) continue;
    const auto first = static_cast<std::uint32_t>(i * 2 - 2);
    for (const std::uint32_t corner : {0, 1, 3, 0, 3, 2}) indices.push_back(first + corner);
  }
  mesh.Changed();
}

Bounds BoundsOf(const std::vector<Vector3>& points, float width) {
  if (points.empty()) return {};
  // Starts at the first point, so that the origin isn't drawn into the box.
  Bounds box(points[0], {});
  for (const Vector3 point : points) box.Encapsulate(point);
  box.Expand(width);
  return box;
}

}  // namespace

LineRenderer::LineRenderer() : mesh_(std::make_unique<Mesh>()) {
  shadowCastingMode = ShadowCastingMode::Off;
}
LineRenderer::~LineRenderer() = default;

void LineRenderer::SetPositionCount(int count) {
  positions_.resize(static_cast<std::size_t>(Mathf::Max(count, 0)));
}

Vector3 LineRenderer::GetPosition(int index) const {
  // A negative index becomes a huge one here, so the single comparison rejects both ends.
  const auto place = static_cast<std::size_t>(index);
  return place < positions_.size() ? positions_[place] : Vector3();
}

void LineRenderer::SetPosition(int index, Vector3 position) {
  const auto place = static_cast<std::size_t>(index);
  if (place < positions_.size()) positions_[place] = position;
}

Bounds LineRenderer::localBounds() const {
  return BoundsOf(positions_, Mathf::Max(startWidth, endWidth));
}

const Matrix4x4& LineRenderer::DrawnMatrix() const {
  // World positions must not be moved again by the object's matrix. Prepare matches this: it takes
  // the eye into the object's space only when the positions are in it.
  return useWorldSpace ? Matrix4x4::Identity : Renderer::DrawnMatrix();
}

const Mesh* LineRenderer::DrawnMesh() const {
  return positions_.size() > 1 ? mesh_.get() : nullptr;
}

void LineRenderer::Prepare(const Camera& camera) {
  if (positions_.size() < 2) return;
  // Comes before PixelOf, which reads the material's render queue.
  if (!sharedMaterial()) SetMaterial(Resources::Load<Material>("line"));
  const Vector3 eye = camera.transform->Position();
  BuildBand(*mesh_, positions_, loop, {startWidth, endWidth, startColor, endColor, colorGradient},
            useWorldSpace ? eye : transform->InverseTransformPoint(eye),
            PixelOf(camera, sharedMaterial()));
}

TrailRenderer::TrailRenderer() : mesh_(std::make_unique<Mesh>()) {
  shadowCastingMode = ShadowCastingMode::Off;
}
TrailRenderer::~TrailRenderer() = default;

void TrailRenderer::OnDisable() {
  Renderer::OnDisable();
  // Otherwise a trail enabled again elsewhere would stretch from its old points to the new place.
  Clear();
}

void TrailRenderer::LateUpdate() {
  const bool had = !points_.empty();
  std::erase_if(points_, [this](const Point& p) { return p.born + time < Time::time; });
  // `had` spares a trail that hasn't begun yet. The check comes before a new point is added, so an
  // object that stands still until its last point expires is destroyed even while emitting.
  if (autodestruct && had && points_.empty()) {
    Destroy(gameObject);
    return;
  }
  const Vector3 here = transform->Position();
  const bool moved =
      points_.empty() || Vector3::Distance(points_.back().position, here) >= minVertexDistance;
  if (emitting && moved) points_.push_back({here, Time::time});
}

Bounds TrailRenderer::localBounds() const {
  Scratch<std::vector<Vector3>> positions;
  // The band reaches from the last point to the object while emitting, so the object's place
  // belongs to the box.
  positions->push_back(transform->Position());
  for (const Point& point : points_) positions->push_back(point.position);
  return BoundsOf(*positions, Mathf::Max(startWidth, endWidth));
}

const Matrix4x4& TrailRenderer::DrawnMatrix() const { return Matrix4x4::Identity; }
const Mesh* TrailRenderer::DrawnMesh() const { return points_.empty() ? nullptr : mesh_.get(); }

void TrailRenderer::Prepare(const Camera& camera) {
  if (points_.empty()) return;
  if (!sharedMaterial()) SetMaterial(Resources::Load<Material>("line"));
  Scratch<std::vector<Vector3>> positions;  // from the object to the oldest
  if (emitting) positions->push_back(transform->Position());
  // Newest first, so that startWidth and startColor lie at the object and the end values at the
  // oldest point. A single position, as when emitting has stopped and one point is left, gives no
  // triangles.
  for (std::size_t i = points_.size(); i-- > 0;) positions->push_back(points_[i].position);
  BuildBand(*mesh_, *positions, false, {startWidth, endWidth, startColor, endColor, colorGradient},
            camera.transform->Position(), PixelOf(camera, sharedMaterial()));
}

}  // namespace engine
