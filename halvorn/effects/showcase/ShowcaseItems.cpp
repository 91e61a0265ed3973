#include "halvorn/effects/showcase/ShowcaseItems.h"

#include "engine/base/Text.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Light.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/ParticleSystemController.h"
#include "halvorn/effects/showcase/ShowcaseWords.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(ShowcaseItemList, FIELDS(extraItems, namePartsToStrip), CALLS(Next, Previous))
DESCRIBE(ShowcaseItemCycler)
DESCRIBE(ShowcaseClickSpawner, FIELDS(spawnLocked), CALLS(PickRandom, DestroyAllSpawned))

void ShowcaseItemList::Start() {
  if (!initialised_) Initialise();
}

void ShowcaseItemList::Initialise() {
  initialised_ = true;
  items_ = GetComponentsInChildren<ParticleSystemController>(true);
  items_.insert(items_.end(), extraItems.begin(), extraItems.end());
  lights_.clear();
  for (ParticleSystemController& item : Alive(items_)) {
    item.gameObject->SetActive(false);
    for (const auto& light : item.GetComponentsInChildren<Light>(true))
      lights_.push_back(light->gameObject);
  }
}

Ref<ParticleSystemController> ShowcaseItemList::Current() const {
  return items_.empty() ? nullptr : items_[current_];
}

void ShowcaseItemList::Move(int step) {
  if (!items_.empty()) current_ = (current_ + step + Count()) % Count();
}

std::string ShowcaseItemList::LabelText(bool strip) const {
  const auto item = Current();
  if (!item) return {};
  std::string name = Say(item->Name());
  std::size_t begin = 0;
  for (int i = 0; strip && i < namePartsToStrip; ++i) {
    const auto gap = name.find(' ', begin);
    begin = gap == name.npos ? 0 : gap + 1;
    if (begin == 0) break;  // too few words: all of them
  }
  return Text(current_ + 1, '/', items_.size(), "  ", name.substr(begin));
}

void ShowcaseItemList::SetLightsActive(bool active) {
  for (GameObject& light : Alive(lights_)) light.SetActive(active);
}

void ShowcaseItemCycler::Start() {
  ShowcaseItemList::Start();
  Switch(0);
}

void ShowcaseItemCycler::Switch(int step) {
  if (const auto item = Current()) item->gameObject->SetActive(false);
  Move(step);
  if (const auto item = Current()) item->gameObject->SetActive(true);
}

int ShowcaseItemCycler::ParticleCount() const {
  const auto item = Current();
  return item ? item->TotalParticleCount() : 0;
}

void ShowcaseClickSpawner::SpawnAtScreenPoint(Vector2 point, float distance) {
  const auto camera = Camera::main();
  const auto item = Current();
  if (spawnLocked || !camera || !item) return;
  const Vector3 eye = camera->transform->Position();
  const Vector3 far = camera->ScreenToWorldPoint({point.x, point.y, distance});
  const RaycastHit hit = Physics::Linecast(eye, far);
  const auto copy =
      Instantiate(Ref(item->gameObject), hit ? hit.point : far, item->transform->Rotation());
  copy->transform->SetParent(transform);
  copy->SetActive(true);
  std::erase_if(spawned_, [](const auto& it) { return !it; });
  spawned_.push_back(copy->GetComponent<ParticleSystemController>());
}

void ShowcaseClickSpawner::PickRandom() {
  if (Count() > 0) current_ = Looks::Chance().Range(0, Count());
}

void ShowcaseClickSpawner::DestroyAllSpawned() {
  for (ParticleSystemController& copy : Alive(spawned_)) Destroy(copy.gameObject);
  spawned_.clear();
}

int ShowcaseClickSpawner::ParticleCount() const {
  int count = 0;
  for (const ParticleSystemController& copy : Alive(spawned_)) count += copy.TotalParticleCount();
  return count;
}

}  // namespace halvorn
