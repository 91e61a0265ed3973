/*
 * Builds one mesh out of all live particles of the ParticleSystem on the same object, anew for the
 * camera given to Prepare. Its vertices are already in world space, which is why DrawnMatrix is
 * the identity. Prepare clears the mesh when there is nothing to show, and otherwise fills it with
 * camera-facing or stretched squares, or with copies of a mesh. Both ways read size and colour
 * from a Look, a table worked out once per call, and place particles through ShownFrom, as
 * localBounds does.
 */
#include "engine/particles/ParticleRenderer.h"

#include <array>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(ParticleRenderMode, Billboard, Stretch, Mesh)
DESCRIBE(ParticleRenderer,
         FIELDS(renderMode, lengthScale, velocityScale, mesh, mostPerMetre, facesEye),
         NEEDS(ParticleSystem))

ParticleRenderer::ParticleRenderer() : drawn_(std::make_unique<Mesh>()) {
  shadowCastingMode = ShadowCastingMode::Off;
}
ParticleRenderer::~ParticleRenderer() = default;

/// Size and colour over a particle's life, worked out once for all of them.
struct ParticleRenderer::Look {
  // 63 steps need 64 entries, so that entry 0 is birth and entry 63 the end of life.
  static constexpr int kSteps = 63;
  std::array<float, kSteps + 1> size;
  std::array<Color32, kSteps + 1> color;

  explicit Look(const ParticleSystem& system) {
    for (int i = 0; i <= kSteps; ++i) {
      const float age = static_cast<float>(i) / kSteps;
      size[i] = system.sizeOverLifetime.keys.empty() ? 1 : system.sizeOverLifetime.Evaluate(age);
      color[i] = system.colorOverLifetime.Evaluate(age);
    }
  }
  static int Step(const Particle& particle) {
    // The clamp keeps the index within the tables even if a particle was given more remaining than
    // start lifetime. With 3 of 4 seconds left, age is 0.25, and 0.25 * 63 + 0.5 = 16.25 gives
    // entry 16.
    const float age = 1 - particle.remainingLifetime / particle.startLifetime;
    return static_cast<int>(Mathf::Clamp01(age) * kSteps + 0.5f);
  }
  static Color32 Times(Color32 a, Color32 b) {
    // Adding 127 rounds to the nearest value, so 255 leaves the other factor as it is, and 128
    // times 128 gives 64.
    const auto times = [](int x, int y) { return static_cast<std::uint8_t>((x * y + 127) / 255); };
    return {times(a.r, b.r), times(a.g, b.g), times(a.b, b.b), times(a.a, b.a)};
  }
};

/// Those that go along with their object are seen where that is seen; see SmoothMotion.
Matrix4x4 ParticleRenderer::ShownFrom(const ParticleSystem& system) const {
  // The base class must be named here: this class's own DrawnMatrix is the identity and would
  // leave local particles at the world's origin.
  const bool goAlong = system.main.simulationSpace == ParticleSystemSimulationSpace::Local;
  return goAlong ? Renderer::DrawnMatrix() : system.SimulationToWorld();
}

Bounds ParticleRenderer::localBounds() const {
  // Gathered once a frame however often it is asked for; particles changed after the first call
  // count from the next frame on.
  if (boundsFrame_ == Time::frameCount) return bounds_;
  boundsFrame_ = Time::frameCount;
  const Ref<ParticleSystem> system = GetComponent<ParticleSystem>();
  // Without particles, min and max would stay infinite, so the bounds shrink to a point at the
  // object.
  if (!system || system->Particles().empty()) return bounds_ = {transform->Position(), {}};
  Vector3 min = Vector3::One * Mathf::kInfinity, max = -min;
  float reach = 0;
  for (const Particle& particle : system->Particles()) {
    min = Vector3::Min(min, particle.position);
    max = Vector3::Max(max, particle.position);
    reach = Mathf::Max(reach, particle.startSize);
  }
  bounds_ = Transformed(Bounds::MinMax(min, max), ShownFrom(*system));
  // The box so far holds only the particles' middles. A largest start size of 0.5 with a
  // lengthScale of 3 expands it by 0.5 * 6 = 3; the factor never falls below 2.
  bounds_.Expand(reach * Mathf::Max(2.f, lengthScale * 2));
  return bounds_;
}

const Mesh* ParticleRenderer::DrawnMesh() const {
  return drawn_->vertices.empty() ? nullptr : drawn_.get();
}

void ParticleRenderer::Prepare(const Camera& camera) {
  const Ref<ParticleSystem> system = GetComponent<ParticleSystem>();
  if (!system || system->Particles().empty())
    drawn_->Clear();
  else if (renderMode == ParticleRenderMode::Mesh)
    DrawMeshes(*system, camera.transform->Position());
  else
    DrawSquares(*system, camera);
  if (!sharedMaterial()) SetMaterial(Resources::Load<Material>("spark"));
  drawn_->bounds = localBounds();
  drawn_->Changed(true);
}

void ParticleRenderer::DrawSquares(const ParticleSystem& system, const Camera& camera) {
  const Look look(system);
  const Matrix4x4 toWorld = ShownFrom(system);
  const Vector3 eye = camera.transform->Position();
  const Vector3 right = camera.transform->Right(), up = camera.transform->Up();
  const bool stretch = renderMode == ParticleRenderMode::Stretch;

  // Corners and indices are the same for every particle: only new ones are written.
  const std::size_t count = system.Particles().size(), before = drawn_->uv.size() / 4;
  drawn_->vertices.resize(count * 4);
  drawn_->colors.resize(count * 4);
  drawn_->uv.resize(count * 4);
  drawn_->subMeshes.resize(1);
  auto& indices = drawn_->subMeshes[0].indices;
  indices.resize(count * 6);
  // With 10 squares from before and 12 particles now, only squares 10 and 11 are filled in; with
  // fewer particles the loop does not run, as the resizing has already cut the rest.
  for (std::size_t i = before; i < count; ++i) {
    // This order must match the order in which the four vertices are written below, or the texture
    // would be twisted.
    constexpr Vector2 kCorners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    constexpr std::uint32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
    for (int corner = 0; corner < 4; ++corner) drawn_->uv[i * 4 + corner] = kCorners[corner];
    for (int index = 0; index < 6; ++index)
      indices[i * 6 + index] = static_cast<std::uint32_t>(i * 4) + kTriangles[index];
  }

  Vector3* vertex = drawn_->vertices.data();
  Color32* color = drawn_->colors.data();
  for (const Particle& particle : system.Particles()) {
    const int step = Look::Step(particle);
    const float half = particle.startSize * look.size[step] * 0.5f;
    const Vector3 middle = toWorld.MultiplyPoint3x4(particle.position);
    Vector3 across = right * half, along = up * half;
    if (stretch) {
      // Flight is taken into world space first, since the eye and the corners are there too.
      const Vector3 velocity = toWorld.MultiplyVector(particle.velocity);
      const Vector3 way = velocity.Normalized();
      // At right angles to both the flight and the line of sight, so the square shows its width
      // while its length stays on the path.
      across = Vector3::Cross(way, middle - eye).Normalized() * half;
      // Half the length: for a size of 0.2, lengthScale 2, velocityScale 0.05 and 10 metres a
      // second it is 0.1 * 2 + 10 * 0.05 * 0.5 = 0.45, so 0.9 metres from end to end.
      along = way * (half * lengthScale + velocity.Magnitude() * velocityScale * 0.5f);
    } else if (particle.rotation != 0) {
      const float turn = particle.rotation * Mathf::kDeg2Rad;
      const float c = std::cos(turn) * half, s = std::sin(turn) * half;
      // Turns the square within the camera's plane. At 90 degrees its upper side points to the
      // camera's right.
      across = right * c - up * s;
      along = right * s + up * c;
    }
    *vertex++ = middle - across - along;
    *vertex++ = middle - across + along;
    *vertex++ = middle + across + along;
    *vertex++ = middle + across - along;
    const Color32 shade = Look::Times(particle.startColor, look.color[step]);
    color = std::fill_n(color, 4, shade);
  }
}

void ParticleRenderer::DrawMeshes(const ParticleSystem& system, Vector3 eye) {
  std::vector<std::uint32_t> indices;  // their memory stays
  if (drawn_->SubMeshCount() > 0) indices = std::move(drawn_->subMeshes[0].indices);
  indices.clear();
  drawn_->Clear();
  // Leaves the mesh cleared, so DrawnMesh gives null.
  if (!mesh) return;
  const Look look(system);
  const Matrix4x4 toWorld = ShownFrom(system);
  // An attribute is used only if it has one entry for each vertex; this keeps the indexing by
  // vertex below within its array.
  const bool shaded = mesh->normals.size() == mesh->vertices.size();
  const bool coloured = mesh->colors.size() == mesh->vertices.size();
  const bool textured = mesh->uv.size() == mesh->vertices.size();
  const std::size_t corners = mesh->vertices.size(), all = corners * system.Particles().size();
  drawn_->vertices.resize(all);
  drawn_->colors.resize(all);
  if (shaded) drawn_->normals.resize(all);
  if (textured) drawn_->uv.resize(all);
  std::size_t first = 0;
  for (const Particle& particle : system.Particles()) {
    const int step = Look::Step(particle);
    const Color32 shade = Look::Times(particle.startColor, look.color[step]);
    const Vector3 middle = toWorld.MultiplyPoint3x4(particle.position);
    float size = particle.startSize * look.size[step];
    // With mostPerMetre at 0.05, a particle 10 metres away is at most 0.5 in size.
    if (mostPerMetre > 0) size = Mathf::Min(size, Vector3::Distance(middle, eye) * mostPerMetre);
    // Each tumbles about an axis of its own.
    const auto part = [&](int shift) {
      // Maps one byte of the seed to -1 to 1: 0 gives -1, 51 gives -0.6, 255 gives 1. The seed
      // stays with the particle, so its axis is the same in every frame.
      return static_cast<float>(particle.randomSeed >> shift & 255) / 127.5f - 1;
    };
    auto turn = Quaternion::AngleAxis(particle.rotation, {part(0), part(8), part(16)});
    // The particle's own turn applies first, then the one that points the mesh's z axis away from
    // the eye.
    if (facesEye) turn = Quaternion::LookRotation(middle - eye) * turn;
    // The three turned axes are worked out once for each particle, so a vertex needs only sums and
    // products.
    const Vector3 right = turn * Vector3::Right, up = turn * Vector3::Up,
                  forward = turn * Vector3::Forward;
    const auto turned = [&](Vector3 way) { return right * way.x + up * way.y + forward * way.z; };
    for (std::size_t i = 0; i < corners; ++i) {
      drawn_->vertices[first + i] = middle + turned(mesh->vertices[i]) * size;
      drawn_->colors[first + i] = coloured ? Look::Times(shade, mesh->colors[i]) : shade;
      if (shaded) drawn_->normals[first + i] = turned(mesh->normals[i]);
      if (textured) drawn_->uv[first + i] = mesh->uv[i];
    }
    // All submeshes end up in a single one. Indices move on by the vertices already written: with
    // 24 vertices in the mesh, the second particle's begin at 24.
    for (const SubMesh& subMesh : mesh->subMeshes)
      for (const std::uint32_t index : subMesh.indices)
        indices.push_back(static_cast<std::uint32_t>(first) + index);
    first += corners;
  }
  drawn_->subMeshes.push_back({MeshTopology::Triangles, std::move(indices)});
}

}  // namespace engine
