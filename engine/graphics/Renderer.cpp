/*
 * Keeps what drawn things have in common: the list of enabled renderers, their materials, their
 * override values and the place where they are drawn. Materials are shared until material() or
 * materials() asks for them; Own then puts a copy into the slot and remembers it until OnDestroy.
 * Bounds and visibility start from DrawnMatrix, so a place given by DrawAt moves them as well. A
 * separate check goes through the fields of a component and reports a shader value that no
 * material in its reach has.
 */
#include "engine/graphics/Renderer.h"

#include "engine/base/Scratch.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/picture/Pipeline.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"

namespace engine {

ENUM(ShadowCastingMode, Off, On, TwoSided, ShadowsOnly)
DESCRIBE(Renderer, FIELDS(shadowCastingMode, receiveShadows, sortingOrder, material_, materials_))

/// The values of shaders that a field names: one, a list of them, or none.
static std::vector<PropertyId> ValuesNamedBy(const Field& field, const void* value) {
  // The type of the field has to be compared first, as the pointer carries none and is cast
  // blindly.
  if (*field.kind->type == typeid(PropertyId)) return {*static_cast<const PropertyId*>(value)};
  if (*field.kind->type == typeid(std::vector<PropertyId>))
    return *static_cast<const std::vector<PropertyId>*>(value);
  return {};
}

/// What changes a value of shaders does so on the renderers that it names, or else on those of its
/// own object and below it. Without any, they may come later.
static bool MayChange(const Component& component, PropertyId name) {
  // Renderers below the component and those in its lists are looked at together, and one material
  // with the value is enough. Materials without a shader do not count as present, so a component
  // that finds only such ones gets no complaint.
  bool hasAny = false, hasIt = false;
  const auto look = [&](const Renderer& renderer) {
    for (const Material& material : Alive(renderer.sharedMaterials())) {
      hasAny |= bool(material.shader());
      hasIt |= material.HasProperty(name);
    }
  };
  for (const auto& renderer : component.GetComponentsInChildren<Renderer>(true)) look(*renderer);
  for (const Field& list : component.Type().fields)
    if (*list.kind->type == typeid(std::vector<Ref<Renderer>>))
      for (const Renderer& renderer : Alive(*static_cast<std::vector<Ref<Renderer>>*>(
               list.address(const_cast<Component*>(&component)))))
        look(renderer);
  return hasIt || !hasAny;
}

// Gives the first complaint only; an empty text means that there is none. Names left empty are
// passed over.
static std::string WhyUnchanged(const Component& component) {
  for (const Field& field : component.Type().fields)
    for (const PropertyId name :
         ValuesNamedBy(field, field.address(const_cast<Component*>(&component))))
      if (!name.Name().empty() && !MayChange(component, name))
        return Text(component.Type().name, " changes nothing: no material there has a value \"",
                    name.Name(), '"');
  return {};
}
AT_START(AlsoCheck(&WhyUnchanged));

// Each renderer in here knows its position by index_, which lets OnDisable remove it without a
// search.
static std::vector<Renderer*> enabledRenderers;

const std::vector<Renderer*>& Renderer::All() { return enabledRenderers; }

void Renderer::OnEnable() {
  index_ = enabledRenderers.size();
  enabledRenderers.push_back(this);
}

// The last renderer takes over the free position, so the order of the list is not kept. With A, B,
// C and A leaving, C gets index 0 and the list becomes C, B. The index has to be handed over
// before the swap, while back() is still the one that moves.
void Renderer::OnDisable() {
  enabledRenderers.back()->index_ = index_;
  std::swap(enabledRenderers[index_], enabledRenderers.back());
  enabledRenderers.pop_back();
}

void Renderer::OnDestroy() {
  for (const Ref<Material>& copy : own_) Destroy(copy);
}

void Renderer::OnFieldsChanged() {
  // The short form moves into the first slot and is then cleared; otherwise the next change of
  // fields would overwrite a material set since.
  if (material_) {
    if (materials_.empty()) materials_.resize(1);
    materials_[0] = material_;
    material_ = nullptr;
  }
  // A copy of something that had materials of its own gets its own too: the others end with it.
  for (std::size_t i = 0; i < materials_.size(); ++i)
    if (materials_[i] && materials_[i]->owner) Own(i);
}

// Makes sure that the slot holds a copy belonging to this renderer. Empty slots stay empty, and a
// second call finds the owner set and copies nothing. The index must lie within materials_. A copy
// that is later replaced in its slot stays in own_ until OnDestroy.
Ref<Material> Renderer::Own(std::size_t index) {
  Ref<Material>& material = materials_[index];
  if (!material || material->owner == Ref<Object>(this)) return material;
  material = own_.emplace_back(Instantiate(material));
  material->owner = this;
  return material;
}

Ref<Material> Renderer::material() { return materials_.empty() ? nullptr : Own(0); }

// The list itself is returned by value: putting another material into it changes nothing here
// until it goes through SetMaterials.
std::vector<Ref<Material>> Renderer::materials() {
  for (std::size_t i = 0; i < materials_.size(); ++i) Own(i);
  return materials_;
}

// Replaces the first slot alone and makes no copy; further slots keep what they have.
void Renderer::SetMaterial(Ref<Material> material) {
  if (materials_.empty()) materials_.resize(1);
  materials_[0] = material;
}

void Renderer::SetMaterials(std::vector<Ref<Material>> materials) {
  materials_ = std::move(materials);
}

// Stores a fresh constant copy instead of writing to the old one, so whoever still holds the
// pointer from Block() keeps unchanged values. An empty block is stored as null.
void Renderer::SetPropertyBlock(const MaterialPropertyBlock& block) {
  block_ = block.IsEmpty() ? nullptr : std::make_shared<const MaterialPropertyBlock>(block);
}

void Renderer::GetPropertyBlock(MaterialPropertyBlock& block) const {
  if (block_)
    block = *block_;
  else
    block.Clear();
}

// A place from DrawAt counts only while the frame number matches, so it lapses by itself and needs
// no reset.
const Matrix4x4& Renderer::DrawnMatrix() const {
  return placedFrame_ == Time::frameCount ? place_ : transform->LocalToWorld();
}

void Renderer::DrawAt(const Matrix4x4& place) {
  place_ = place;
  placedFrame_ = Time::frameCount;
}

// Absolute values keep the parts from cancelling out, so the new box holds the turned one. Extents
// of 1, 2, 3 turned by 90 degrees about z become 2, 1, 3; at 45 degrees x grows to about 2.12.
Bounds Transformed(const Bounds& box, const Matrix4x4& matrix) {
  Bounds moved;
  moved.center = matrix.MultiplyPoint3x4(box.center);
  for (int row = 0; row < 3; ++row) {
    (&moved.extents.x)[row] = Mathf::Abs(matrix(row, 0)) * box.extents.x +
                              Mathf::Abs(matrix(row, 1)) * box.extents.y +
                              Mathf::Abs(matrix(row, 2)) * box.extents.z;
  }
  return moved;
}

Bounds Renderer::bounds() const { return Transformed(localBounds(), DrawnMatrix()); }

bool Renderer::isVisible() const {
  if (!isActiveAndEnabled()) return false;
  const Bounds box = bounds();
  Scratch<std::vector<Ref<Camera>>> cameras;
  Pipeline::ListCameras(*cameras);
  // One camera is enough, but it must both show the layer and have the box in its view.
  for (const Ref<Camera>& camera : *cameras)
    if (camera->cullingMask.Contains(gameObject->layer) &&
        Camera::TestPlanesAABB(camera->FrustumPlanes(), box))
      return true;
  return false;
}

}  // namespace engine
