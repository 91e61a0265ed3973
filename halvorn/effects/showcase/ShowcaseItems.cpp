/*
 * Gathers effects, keeps one of them chosen by its index, and shows it in one of two ways.
 * ShowcaseItemCycler switches the chosen object itself on and the one before it off;
 * ShowcaseClickSpawner leaves copies of it where one clicks. ShowcaseItemPanel works on whichever
 * list sits beside it, through the virtual Next and Previous. Until Initialise has filled items_,
 * Current() is none and steps do nothing.
 */
#include "halvorn/effects/showcase/ShowcaseItems.h"

#include <algorithm>

#include "engine/base/Text.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Light.h"
#include "engine/input/Input.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/effects/ParticleSystemController.h"
#include "halvorn/effects/movers/CloneRing.h"
#include "halvorn/effects/showcase/ShowcaseWords.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(ShowcaseItemList, FIELDS(extraItems, namePartsToStrip, hideItemsOnInit),
         CALLS(Next, Previous))
DESCRIBE(ShowcaseItemCycler)
DESCRIBE(ShowcaseItemPanel, CALLS(ShowNextItem, ShowPreviousItem), NEEDS(ShowcaseItemList))
DESCRIBE(ShowcaseClickSpawner, FIELDS(spawnLocked), CALLS(PickRandom, DestroyAllSpawned))

void ShowcaseItemList::Start() {
  // Initialise may have been called before; running it again could hide the items anew.
  if (!initialised_) Initialise();
}

void ShowcaseItemList::Initialise() {
  initialised_ = true;
  items_ = GetComponentsInChildren<ParticleSystemController>(true);
  items_.insert(items_.end(), extraItems.begin(), extraItems.end());
  lights_.clear();
  for (ParticleSystemController& item : Alive(items_)) {
    if (hideItemsOnInit) item.gameObject->SetActive(false);
    // Looks with true because its item may just have been switched off above.
    for (const auto& light : item.GetComponentsInChildren<Light>(true))
      lights_.push_back(light->gameObject);
  }
}

Ref<ParticleSystemController> ShowcaseItemList::Current() const {
  return items_.empty() ? nullptr : items_[current_];
}

void ShowcaseItemList::Move(int step) {
  // Count() is added so that the sum does not go below zero: from 0 with 9 items, -1 gives 8.
  if (!items_.empty()) current_ = (current_ + step + Count()) % Count();
}

std::string ShowcaseItemList::LabelText(bool strip) const {
  const auto item = Current();
  if (!item) return {};
  std::string name = Say(item->Name());
  std::size_t begin = 0;
  // Each pass skips one word: with "FX Embers" and one part to strip, the gap at 2 sets begin to
  // 3. A second part finds no gap, sets 0 and leaves the name whole.
  for (int i = 0; strip && i < namePartsToStrip; ++i) {
    const auto gap = name.find(' ', begin);
    begin = gap == name.npos ? 0 : gap + 1;
    if (begin == 0) break;  // too few words: all of them
  }
  return Text(current_ + 1, '/', items_.size(), "  ", name.substr(begin));
}

void ShowcaseItemList::SetLightsActive(bool active) {
  // Kept for the copies a ShowcaseClickSpawner makes later, which are not among lights_.
  lightsActive_ = active;
  for (GameObject& light : Alive(lights_)) light.SetActive(active);
}

void ShowcaseItemCycler::Start() {
  ShowcaseItemList::Start();
  // The base has filled the list and may have hidden it; a step of 0 brings the present one into
  // sight.
  Switch(0);
}

void ShowcaseItemCycler::Switch(int step) {
  // Goes off before Move, which changes what Current() gives.
  if (const auto item = Current()) item->gameObject->SetActive(false);
  Move(step);
  if (const auto item = Current()) item->gameObject->SetActive(true);
}

int ShowcaseItemCycler::ParticleCount() const {
  const auto item = Current();
  return item ? item->TotalParticleCount() : 0;
}

// ---- By itself ---------------------------------------------------------------------------------

void ShowcaseItemPanel::Awake() { items_ = GetComponent<ShowcaseItemList>(); }

void ShowcaseItemPanel::ShowNextItem() {
  if (items_) items_->Next();
}
void ShowcaseItemPanel::ShowPreviousItem() {
  if (items_) items_->Previous();
}

void ShowcaseItemPanel::Update() {
  const float wheel = Input::mouseScrollDelta();
  if (wheel < 0) ShowNextItem();
  if (wheel > 0) ShowPreviousItem();
}

void ShowcaseItemPanel::OnGUI() {
  if (!items_) return;
  const GUIHeight sheet(kSheet);
  const float left = sheet.Width() - 260;
  GUI::Box({left, 6, 250, 82});
  GUI::Label({left + 10, 12, 230, 20}, items_->LabelText(), {.fontSize = 13, .bold = true});
  GUI::Label({left + 10, 32, 230, 18}, Text(items_->ParticleCount(), ' ', Say("particles")),
             {.fontSize = 12});
  if (GUI::Button({left + 10, 56, 110, 24}, Say("Previous"))) ShowPreviousItem();
  if (GUI::Button({left + 130, 56, 110, 24}, Say("Next"))) ShowNextItem();
}

// ---- Where one clicks --------------------------------------------------------------------------

void ShowcaseClickSpawner::SpawnAtScreenPoint(Vector2 point, float distance) {
  const auto camera = Camera::main();
  const auto item = Current();
  if (spawnLocked || !camera || !item) return;
  const Vector3 eye = camera->transform->Position();
  const Vector3 far = camera->ScreenToWorldPoint({point.x, point.y, distance});
  // Something nearer than distance on the line from the eye takes the effect; otherwise it hangs
  // in the air at the line's end.
  const RaycastHit hit = Physics::Linecast(eye, far);
  const auto copy = Copy(*item);
  copy->transform->SetPositionAndRotation(hit ? hit.point : far, item->transform->Rotation());
  copy->transform->SetParent(transform);
  copy->SetActive(true);
  const auto played = copy->GetComponent<ParticleSystemController>();
  // The ring may hand back a copy that is still listed; its old entry goes, or ParticleCount would
  // add it twice.
  std::erase_if(spawned_, [&](const auto& it) { return !it || it == played; });
  spawned_.push_back(played);
}

Ref<GameObject> ShowcaseClickSpawner::Copy(const ParticleSystemController& item) {
  constexpr int kMostAtOnce = 8;
  const Ref<GameObject> original = item.gameObject;
  if (!CloneRing::Instance()) return Instantiate(original);
  // Prepared once for an original; the list also tells DestroyAllSpawned what to release.
  if (!std::count(prepared_.begin(), prepared_.end(), original)) {
    CloneRing::Prepare(original, kMostAtOnce);
    prepared_.push_back(original);
  }
  const auto copy = CloneRing::Take(original, false);
  copy->SetActive(false);  // it begins anew
  // The ring's copies may be older than the last change of the lights, so they take the present
  // state here; a plain clone has it from its original.
  for (const auto& light : copy->GetComponentsInChildren<Light>(true))
    light->gameObject->SetActive(lightsActive_);
  return copy;
}

void ShowcaseClickSpawner::PickRandom() {
  if (Count() > 0) current_ = Looks::Chance().Range(0, Count());
}

void ShowcaseClickSpawner::DestroyAllSpawned() {
  // Forgetting the originals afterwards makes the next Copy prepare them again.
  for (const Ref<GameObject>& original : prepared_) CloneRing::Release(original);
  prepared_.clear();
  for (ParticleSystemController& copy : Alive(spawned_)) Destroy(copy.gameObject);
  spawned_.clear();
}

int ShowcaseClickSpawner::ParticleCount() const {
  int count = 0;
  for (const ParticleSystemController& copy : Alive(spawned_)) count += copy.TotalParticleCount();
  return count;
}

}  // namespace halvorn
