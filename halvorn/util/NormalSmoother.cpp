/*
 * Averages the normals of all vertices that share a place and stores the result in their colours.
 * Apply fetches the mesh and reports what is missing; it runs at the start or when applyNow is
 * set, if asked to.
 */
#include "halvorn/util/NormalSmoother.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(SmoothNormalLength, One, Even)
DESCRIBE(NormalSmoother, FIELDS(mode, applyOnStart, applyNow), CALLS(Apply))

void NormalSmoother::Start() {
  if (applyOnStart) Apply();
}

void NormalSmoother::OnFieldsChanged() {
  // The flag is reset before the work, so one setting gives one run.
  if (std::exchange(applyNow, false)) Apply();
}

void NormalSmoother::Apply() {
  const Ref<MeshFilter> filter = GetComponent<MeshFilter>();
  if (!filter) return Log::Error("There is no mesh renderer whose normals could be smoothed", this);
  const Ref<Mesh> mesh = filter->sharedMesh();
  if (!mesh) return Log::Error("There is no mesh whose normals could be smoothed", this);
  SmoothNormalsToColors(*mesh);
  Log::Info("Smoothed normals are in the vertex colours", this);
}

void NormalSmoother::SmoothNormalsToColors(Mesh& mesh) const {
  std::vector<std::vector<std::size_t>> places;  // vertices that lie in one place
  for (std::size_t i = 0; i < mesh.normals.size(); ++i) {
    // Comparing with the first vertex of a place is enough, as the others joined it by the same
    // test.
    const auto here = std::find_if(places.begin(), places.end(), [&](const auto& place) {
      return mesh.vertices[place[0]] == mesh.vertices[i];
    });
    if (here != places.end())
      here->push_back(i);
    else
      places.push_back({i});
  }

  mesh.colors.resize(mesh.normals.size());
  for (const auto& place : places) {
    Vector3 normal;
    for (const std::size_t i : place) normal += mesh.normals[i];
    normal.Normalize();
    if (mode == SmoothNormalLength::Even) {
      float cosines = 0;  // of the angles to the normals around
      for (const std::size_t i : place) cosines += Vector3::Dot(mesh.normals[i], normal);
      // Makes the mean distance along the normals one half. At a cube's corner with three normals
      // the cosines add up to 1.732, so the factor is 0.866 and the vector becomes (0.5, 0.5,
      // 0.5). Normals that cancel out would divide by zero, hence the test.
      if (cosines > 0) normal *= 0.5f * static_cast<float>(place.size()) / cosines;
      // A colour would cut off what is longer, and leave it pointing aside.
      normal /= std::max({1.f, std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)});
    }
    // Moves -1 to 0, 0 to 0.5 and 1 to 1; whoever reads the colours has to undo this.
    const Vector3 packed = (normal + Vector3::One) * 0.5f;
    for (const std::size_t i : place) mesh.colors[i] = Color(packed.x, packed.y, packed.z);
  }
  mesh.Changed(true);
}

}  // namespace halvorn
