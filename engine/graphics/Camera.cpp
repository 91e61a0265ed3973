/*
 * Keeps the list of enabled cameras and does the geometry of a view. World points pass through
 * worldToCameraMatrix and projectionMatrix to the viewport and return through the inverse of their
 * product; screen points differ from viewport points by the size and offset of `rect`. The
 * matrices are worked out at each call from the current fields and transform. Culling helpers turn
 * such a product into planes or pixel bounds, while drawing is handed to Pipeline.
 */
#include "engine/graphics/Camera.h"

#include <algorithm>

#include "engine/base/Sort.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/Pipeline.h"
#include "engine/scene/Describe.h"

namespace engine {

ENUM(CameraClearFlags, Skybox, SolidColor, Depth, Nothing)
DESCRIBE(Camera,
         FIELDS(fieldOfView, nearClipPlane, farClipPlane, orthographic, orthographicSize, depth,
                cullingMask, clearFlags, backgroundColor, rect, targetTexture, depthTextureMode,
                allowHDR, useEnvironment, showsBeams),
         CALLS(LookFrom, LookFromPlayer), STATICS(drawGizmos))

static std::vector<Camera*> enabledCameras;  // in order of enabling

// The list holds bare pointers, so an enabled camera must pass through OnDisable before it is
// destroyed.
void Camera::OnEnable() { enabledCameras.push_back(this); }
void Camera::OnDisable() { std::erase(enabledCameras, this); }

Ref<Camera> Camera::main() {
  // A camera that is disabled and enabled again moves to the end, so another one with the tag may
  // then be found first.
  for (Camera* camera : enabledCameras)
    if (camera->gameObject->tag == "MainCamera") return camera;
  return {};
}

void Camera::LookFrom(float x, float y, float z, float yaw, float pitch) {
  viewpoint_ = Viewpoint{{x, y, z}, Quaternion::Euler(pitch, yaw, 0)};
}
void Camera::LookFromPlayer() { viewpoint_ = std::optional<Viewpoint>(); }

std::vector<Ref<Camera>> Camera::AllCameras() {
  std::vector<Ref<Camera>> all;
  Pipeline::ListCameras(all);
  return all;
}
void Pipeline::ListCameras(std::vector<Ref<Camera>>& cameras) {
  // Sorting a copy leaves enabledCameras in order of enabling, on which main() relies.
  cameras.assign(enabledCameras.begin(), enabledCameras.end());
  InsertionSort(cameras,
                [](const Ref<Camera>& a, const Ref<Camera>& b) { return a->depth < b->depth; });
}

/// Where one part of a picture ends the next one begins.
static int PixelsOf(float start, float size, int whole) {
  // Rounding edges instead of sizes leaves no gap or overlap: thirds of 100 pixels have edges 0,
  // 33, 67 and 100, so they are 33, 34 and 33 wide.
  const auto edge = [whole](float at) {
    return Mathf::RoundToInt(static_cast<float>(whole) * Mathf::Clamp(at, -8.0f, 8.0f));
  };
  // At least one pixel, so that aspect() and the conversions from pixels don't divide by zero.
  return Mathf::Max(1, edge(start + size) - edge(start));
}
int Camera::pixelWidth() const {
  return PixelsOf(rect.x, rect.width, targetTexture ? targetTexture->width() : Screen::width());
}
int Camera::pixelHeight() const {
  return PixelsOf(rect.y, rect.height, targetTexture ? targetTexture->height() : Screen::height());
}

float Camera::aspect() const {
  return aspect_ > 0 ? aspect_
                     : static_cast<float>(pixelWidth()) / static_cast<float>(pixelHeight());
}

Matrix4x4 Camera::projectionMatrix() const {
  if (!orthographic)
    return Matrix4x4::Perspective(fieldOfView, aspect(), nearClipPlane, farClipPlane);
  // orthographicSize 5 with an aspect of 2 shows 20 by 10.
  const float height = orthographicSize, width = height * aspect();
  return Matrix4x4::Ortho(-width, width, -height, height, nearClipPlane, farClipPlane);
}

Matrix4x4 Camera::worldToCameraMatrix() const {
  // The scale of its object doesn't count.
  const Matrix4x4 pose = Matrix4x4::TRS(transform->Position(), transform->Rotation(), Vector3::One);
  // The transform looks along +z but the projection expects the view along -z, so a point 3 ahead
  // gets z = -3. That is why the conversions below negate z.
  return Matrix4x4::Scale({1, 1, -1}) * pose.Inverse();
}

Vector3 Camera::WorldToViewportPoint(Vector3 point) const {
  const Vector3 seen = worldToCameraMatrix().MultiplyPoint3x4(point);
  const Vector4 clip = projectionMatrix() * Vector4(seen, 1);
  // In perspective w is 0 for points level with the eye; a tiny number keeps the result finite.
  const float w = clip.w != 0 ? clip.w : 1e-6f;
  return {clip.x / w * 0.5f + 0.5f, clip.y / w * 0.5f + 0.5f, -seen.z};
}

Vector3 Camera::WorldToScreenPoint(Vector3 point) const {
  const Vector3 at = WorldToViewportPoint(point);
  const float width = static_cast<float>(pixelWidth()), height = static_cast<float>(pixelHeight());
  // Viewport points count from the camera's own part. For the right half of 200 pixels, pixelWidth
  // is 100 and rect.x / rect.width is 1, so x = 0 lands on pixel 100. `rect` must have a width and
  // height other than 0.
  return {(at.x + rect.x / rect.width) * width, (at.y + rect.y / rect.height) * height, at.z};
}

Vector3 Camera::ScreenToViewportPoint(Vector3 point) const {
  const float width = static_cast<float>(pixelWidth()), height = static_cast<float>(pixelHeight());
  return {point.x / width - rect.x / rect.width, point.y / height - rect.y / rect.height, point.z};
}

Vector3 Camera::ViewportToWorldPoint(Vector3 point) const {
  const Matrix4x4 projection = projectionMatrix();
  // Where that distance lies in the depth of the clip space.
  const Vector4 depth = projection * Vector4(0, 0, -point.z, 1);
  // The inverse needs depth as the projection yields it, which isn't proportional to distance in
  // perspective. At distance 0 there w is 0 and the depth falls back to 0.
  const Vector3 clip{point.x * 2 - 1, point.y * 2 - 1, depth.w != 0 ? depth.z / depth.w : 0};
  return (projection * worldToCameraMatrix()).Inverse().MultiplyPoint(clip);
}

Vector3 Camera::ScreenToWorldPoint(Vector3 point) const {
  return ViewportToWorldPoint(ScreenToViewportPoint(point));
}

Ray Camera::ViewportPointToRay(Vector3 point) const {
  // The ray starts on the near plane, not at the eye. Taking two points at different depths works
  // without perspective too, where the rays are parallel and differ in their start.
  const Vector3 start = ViewportToWorldPoint({point.x, point.y, nearClipPlane});
  const Vector3 further = ViewportToWorldPoint({point.x, point.y, nearClipPlane + 1});
  return {start, further - start};
}

Ray Camera::ScreenPointToRay(Vector3 point) const {
  return ViewportPointToRay(ScreenToViewportPoint(point));
}

std::array<Plane, 6> Camera::FrustumPlanes() const {
  return PlanesOf(projectionMatrix() * worldToCameraMatrix());
}

std::array<Plane, 6> Camera::PlanesOf(const Matrix4x4& viewProjection) {
  std::array<Plane, 6> planes;
  for (int i = 0; i < 6; ++i) {
    // A point is inside when x, y and z of its clip position lie between -w and w. Row 3 plus row
    // 0 is thus the left plane, row 3 minus row 0 the right one, and so on in pairs.
    const Vector4 side =
        viewProjection.Row(3) + viewProjection.Row(i / 2) * (i % 2 == 0 ? 1.0f : -1.0f);
    // Scaling all four numbers by the length of the normal turns distances into world units.
    const float length = Vector3(side).Magnitude();
    planes[static_cast<std::size_t>(i)].normal = Vector3(side) / length;
    planes[static_cast<std::size_t>(i)].distance = side.w / length;
  }
  return planes;
}

bool Camera::TestPlanesAABB(const std::array<Plane, 6>& planes, const Bounds& box) {
  for (const Plane& plane : planes) {
    // How far the box extends along the normal: extents (1, 2, 3) and normal (0, 1, 0) give 2, so
    // a centre 1.5 behind the plane still passes. A box outside near a corner of the view can pass
    // too, as the planes are tested one by one.
    const float reach = Mathf::Abs(plane.normal.x) * box.extents.x +
                        Mathf::Abs(plane.normal.y) * box.extents.y +
                        Mathf::Abs(plane.normal.z) * box.extents.z;
    if (plane.GetDistanceToPoint(box.center) < -reach) return false;
  }
  return true;
}

Rect Camera::RectOf(const Bounds& box, const Matrix4x4& viewProjection, Vector2 size,
                    const Rect& within) {
  // Inside out, so that the first corner sets both ends.
  Vector2 low = Vector2::One * Mathf::kInfinity, high = -low;
  // With this last row w stays 1, so the box reaches equally far to both sides of its projected
  // centre and its corners needn't be projected.
  if (viewProjection.Row(3) == Vector4(0, 0, 0, 1)) {  // no perspective: the middle will do
    const Vector4 middle = viewProjection * Vector4(box.center, 1);
    const auto reach = [&](int row) {
      return Mathf::Abs(viewProjection(row, 0)) * box.extents.x +
             Mathf::Abs(viewProjection(row, 1)) * box.extents.y +
             Mathf::Abs(viewProjection(row, 2)) * box.extents.z;
    };
    const Vector2 at(middle.x, middle.y), around(reach(0), reach(1));
    low = at - around;
    high = at + around;
  } else {
    for (int i = 0; i < 8; ++i) {
      const Vector4 corner = viewProjection * Vector4(box.Corner(i), 1);
      // Dividing by a w near or below zero would throw the corner far off or mirror it, so no
      // smaller bounds can be given.
      if (corner.w <= 0.01f) return within;
      const Vector2 at(corner.x / corner.w, corner.y / corner.w);
      low = Vector2::Min(low, at);
      high = Vector2::Max(high, at);
    }
  }
  const auto pixel = [size](Vector2 at) {
    const Vector2 place = Vector2::Scale((at + Vector2::One) * 0.5f, size);
    return Vector2(std::floor(place.x), std::floor(place.y));
  };
  const Vector2 start(within.x, within.y);
  low = Vector2::Max(pixel(low), start);
  // The pixel of `high` is itself touched, so the end lies one further: 3.2 to 5.7 gives 3 to 6,
  // three pixels.
  high = Vector2::Min(pixel(high) + Vector2::One, start + Vector2(within.width, within.height));
  // A box beside `within` would get a negative size; it becomes 0.
  return {low, Vector2::Max(high - low, {})};
}

void Camera::AddCommandBuffer(CameraEvent event, Ref<CommandBuffer> buffer) {
  buffers_[static_cast<std::size_t>(event)].push_back(buffer);
}

void Camera::RemoveCommandBuffer(CameraEvent event, Ref<CommandBuffer> buffer) {
  // Takes out all entries of this buffer for the event, even when it was added more than once.
  std::erase(buffers_[static_cast<std::size_t>(event)], buffer);
}

void Camera::Render() { Pipeline::Render({this}); }
void Camera::RenderWithShader(Ref<Shader> shader) { Pipeline::Render({this}, shader); }

// Lists its fields by hand, so a new one must be added here to be copied. Command buffers,
// depthTextureMode and showsBeams stay as they are, and a target texture is shared, not
// duplicated.
void Camera::CopyFrom(const Camera& other) {
  fieldOfView = other.fieldOfView;
  nearClipPlane = other.nearClipPlane;
  farClipPlane = other.farClipPlane;
  orthographic = other.orthographic;
  orthographicSize = other.orthographicSize;
  depth = other.depth;
  cullingMask = other.cullingMask;
  clearFlags = other.clearFlags;
  backgroundColor = other.backgroundColor;
  rect = other.rect;
  targetTexture = other.targetTexture;
  allowHDR = other.allowHDR;
  useEnvironment = other.useEnvironment;
  aspect_ = other.aspect_;
  transform->SetPositionAndRotation(other.transform->Position(), other.transform->Rotation());
}

}  // namespace engine
