/*
 * Puts a model together from the parts of a preset, outside play, and shows its levels of detail
 * by their size on screen. OnFieldsChanged starts Build, which clears the children, places the
 * body, hangs slots and attachments on bones found by name, and then calls BuildLods and SetupAim
 * if the preset asks for them. BuildLods fills a SizeLevels, whose Update picks the level to show.
 */
#include "halvorn/effects/showcase/EffectLodBuilder.h"

#include <cctype>
#include <cmath>
#include <utility>

#include "engine/animation/Animator.h"
#include "engine/base/Application.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/effects/showcase/ShowcaseFigures.h"

namespace halvorn {

RECORD(ModelPart, prefab, bone)
RECORD(ModelAttachment, part, subPart)
RECORD(ModelPreset, name, bodyPrefab, slots, attachments, buildLods, setupAim)
DESCRIBE(ModelPresetLibrary, FIELDS(presets))
RECORD(SizeLevels::Level, smallestShare, renderers)
DESCRIBE(SizeLevels, FIELDS(levels))
DESCRIBE(EffectLodBuilder, FIELDS(library, presetIndex), MUST_HAVE(library))

/// All places on an object and below it that have such a name.
static std::vector<Ref<Transform>> Bones(const GameObject& object, std::string_view name) {
  std::vector<Ref<Transform>> bones = object.GetComponentsInChildren<Transform>();
  std::erase_if(bones, [&](const auto& bone) { return bone->Name() != name; });
  return bones;
}

// An empty text means no complaint. OnFieldsChanged passes over an index out of range in silence,
// so this is where it comes to light.
static std::string WhyUnbuilt(const Component& component) {
  const auto* builder = dynamic_cast<const EffectLodBuilder*>(&component);
  if (!builder || !builder->library) return {};
  const auto count = std::ssize(builder->library->presets);
  if (builder->presetIndex >= 0 && builder->presetIndex < count) return {};
  return Text("EffectLodBuilder builds nothing: its library has ", count, " presets, from 0 on");
}
AT_START(AlsoCheck(&WhyUnbuilt));

void EffectLodBuilder::OnFieldsChanged() {
  if (!library || presetIndex < 0 || presetIndex >= std::ssize(library->presets)) return;
  Build(library->presets[presetIndex]);
}

std::vector<Ref<Transform>> EffectLodBuilder::BonesOf(const GameObject& body,
                                                      const std::string& name) const {
  auto bones = Bones(body, name);
  if (bones.empty() && library)
    Resources::TellFault(*library, name, Text("The body has no \"", name, '"'));
  return bones;
}

Ref<GameObject> EffectLodBuilder::Place(const Ref<GameObject>& prefab, Transform& on) {
  if (!prefab) return {};
  const auto part = Instantiate(prefab, Ref(&on));
  // Bones and BuildLods go by names, so the part must bear the prefab's own.
  part->SetName(prefab->Name());
  part->transform->SetLocalPosition(Vector3::Zero);
  part->transform->SetLocalRotation(Quaternion::Identity);
  part->transform->SetLocalScale(Vector3::One);
  return part;
}

void EffectLodBuilder::Build(const ModelPreset& preset) {
  // The children must go at once, since the loop below runs until ChildCount is 0.
  if (Application::isPlaying) return;
  while (transform->ChildCount() > 0) DestroyImmediate(transform->GetChild(0)->gameObject);
  auto body = Place(preset.bodyPrefab, *transform);
  // Without a bodyPrefab the first slot that has a prefab becomes the body, and its bone is
  // ignored. Later slots go on the first bone of their name, whereas Attach serves each bone that
  // has it.
  for (const ModelPart& slot : preset.slots) {
    if (!body) {
      body = Place(slot.prefab, *transform);
    } else if (const auto bones = BonesOf(*body, slot.bone); !bones.empty()) {
      Place(slot.prefab, *bones.front());
    }
  }
  if (!body) return;
  for (const ModelAttachment& attachment : preset.attachments) Attach(attachment, *body);
  if (preset.buildLods) BuildLods(*body);
  if (preset.setupAim)
    SetupAim();
  else if (const auto character = GetComponent<ShowcaseCharacter>())
    character->superseded = true;  // it knows none of these parts
}

// Puts the part on each bone of that name, then the subPart on the first match within the part, or
// within the bone if there is no part. Without a match it sits on the part or bone itself.
void EffectLodBuilder::Attach(const ModelAttachment& attachment, GameObject& body) {
  for (const auto& bone : BonesOf(body, attachment.part.bone)) {
    const auto part = Place(attachment.part.prefab, *bone);
    GameObject& host = part ? *part : *bone->gameObject;
    const auto below = Bones(host, attachment.subPart.bone);
    Place(attachment.subPart.prefab, below.empty() ? *host.transform : *below.front());
  }
}

/// The more levels, the closer together; the last one stays until almost nothing is left.
static float SmallestShare(int level, int count) {
  // With 4 levels, level 0 has a step of 2.5 and a height of 6.25, so a share of 0.645; levels 1
  // to 3 follow with 0.27, 0.145 and 0.02. A single level comes out at -0.48, which the floor
  // lifts to 0.02.
  const float step = 10.f / static_cast<float>(count) * static_cast<float>(level + 1);
  const bool isFine = static_cast<float>(count) * 0.5f > static_cast<float>(level);
  const float height = isFine ? 10 - step * 1.5f : 5 - step * 0.5f;
  return Mathf::Max(height / 10 + 0.02f, 0.02f);
}

void EffectLodBuilder::BuildLods(GameObject& model) {
  const auto group = model.AddComponent<SizeLevels>();
  for (const auto& renderer : model.GetComponentsInChildren<Renderer>()) {
    const char last = renderer->Name().empty() ? ' ' : renderer->Name().back();
    // The last digit of the name is the level: "Wheel2" goes to 2, and so does "Wheel12". A
    // renderer without one joins no level, so SizeLevels leaves it alone.
    if (!std::isdigit(static_cast<unsigned char>(last))) continue;
    const std::size_t level = last - '0';
    if (group->levels.size() <= level) group->levels.resize(level + 1);
    group->levels[level].renderers.push_back(renderer);
  }
  const int count = static_cast<int>(group->levels.size());
  for (int i = 0; i < count; ++i) group->levels[i].smallestShare = SmallestShare(i, count);
}

void EffectLodBuilder::SetupAim() {
  // This marks the builder's own character as well, so it must come before superseded is cleared
  // below.
  for (const auto& other : GetComponentsInChildren<ShowcaseCharacter>()) other->superseded = true;
  auto character = GetComponent<ShowcaseCharacter>();
  if (!character) {
    character = gameObject->AddComponent<ShowcaseCharacter>();
    character->simpleAim = true;
    character->yawLimits = character->pitchLimits = {-60, 60};
    character->yawSpeed = character->pitchSpeed = 30;
  }
  character->superseded = false;
  const auto find = [&](std::string_view name) {
    const auto bones = Bones(*gameObject, name);
    return bones.empty() ? nullptr : Ref<GameObject>(bones.front()->gameObject);
  };
  // Fills in only what is empty, so that what was chosen before is kept.
  if (!character->bodyObject) character->bodyObject = find("Body");
  if (!character->headObject) character->headObject = find("Head");
  if (character->animators.empty()) character->animators = GetComponentsInChildren<Animator>();
}

void SizeLevels::Update() {
  const auto camera = Camera::main();
  if (!camera || levels.empty()) return;
  float radius = 0;
  for (const Level& level : levels)
    for (const Renderer& renderer : Alive(level.renderers))
      radius = Mathf::Max(radius, renderer.bounds().extents.Magnitude());
  const float distance = Vector3::Distance(camera->transform->Position(), transform->Position());
  // Half the height that the camera sees at that distance: at 10 metres and 60 degrees about 5.77,
  // so a radius of 1 has a share of 0.17 and, with the 4 levels worked out at SmallestShare, shows
  // level 2.
  const float seen = distance * std::tan(camera->fieldOfView * Mathf::kDeg2Rad / 2);
  const float share = radius / Mathf::Max(seen, 1e-4f);
  int shown = 0;
  while (shown < std::ssize(levels) && share < levels[shown].smallestShare) ++shown;
  // Below the last share no level is shown, as -1 matches none of them.
  if (shown == std::ssize(levels)) shown = -1;
  if (shown == std::exchange(shown_, shown)) return;
  for (int i = 0; i < std::ssize(levels); ++i)
    for (Renderer& renderer : Alive(levels[i].renderers)) renderer.SetEnabled(i == shown);
}

}  // namespace halvorn
