/*
 * Makes copies of an object differ when they start, by hiding, destroying or shifting parts of
 * them. The random choices come from a stream seeded with the object's position, so the same place
 * gives the same result again.
 */
#include "halvorn/effects/Variety.h"

#include "engine/animation/Animator.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

DESCRIBE(Variety)
DESCRIBE(RandomChildPicker)
DESCRIBE(RandomSubsetKeeper, FIELDS(objects, keepMin, keepMax), MUST_HAVE(objects))
DESCRIBE(RandomRemoval, FIELDS(removalChance))
DESCRIBE(RandomAnimationStart, FIELDS(stateName), NEEDS(Animator))
DESCRIBE(ChildColliderDisabler)

RandomStream Variety::ChanceOfPlace() const {
  return RandomStream(FrameworkUtility::PositionHash(transform->Position()));
}

void RandomChildPicker::Start() {
  const auto& children = transform->Children();
  const int chosen = ChanceOfPlace().Range(0, transform->ChildCount());
  for (int i = 0; i < std::ssize(children); ++i) children[i]->gameObject->SetActive(i == chosen);
}

void RandomSubsetKeeper::Start() {
  // One stream serves all draws here, as a second one from the same place would repeat the first's
  // numbers.
  RandomStream chance = ChanceOfPlace();
  auto left = objects;
  // Of 10 objects with a draw of 4, six go; a draw of 10 or more removes none.
  for (int tooMany = static_cast<int>(left.size()) - chance.Range(keepMin, keepMax);
       tooMany > 0 && !left.empty(); --tooMany) {
    const auto one = left.begin() + chance.Range(0, left.size());
    if (*one) Destroy(*one);
    // Taken out of the copy so that it cannot be drawn twice.
    left.erase(one);
  }
}

void RandomRemoval::Start() {
  if (ChanceOfPlace().value() < removalChance) Destroy(gameObject);
}

void RandomAnimationStart::Start() {
  if (const auto animator = GetComponent<Animator>())
    animator->Play(stateName, 0, ChanceOfPlace().value());
}

void ChildColliderDisabler::Start() {
  for (const auto& collider : GetComponentsInChildren<Collider>(true))
    if (collider->gameObject != gameObject) collider->SetEnabled(false);
}

}  // namespace halvorn
