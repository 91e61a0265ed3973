/*
 * Builds or damages components by seeded dice and lets the world run, and calls their operations
 * before they wake. Tinker knows no component by name: it writes through the fields and kinds that
 * TypeInfo describes, and then reports the change by OnFieldsChanged. There is no EXPECT, since a
 * crash or a hang is what would fail. The same seed throws the same dice, so a failing case can be
 * repeated.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/World.h"
#include "engine/base/Kind.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/TypeInfo.h"
#include "engine/graphics/Camera.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/Engine.h"

namespace halvorn {
namespace {

/// Makes things of any components there are, with any values that data could give them.
class Tinker {
 public:
  Tinker(int seed, bool isWild) : dice_(seed), isWild_(isWild) {
    for (const TypeInfo* type : TypeInfo::All())
      if (type->make && type->IsA(Component::Info()) && !type->IsA(Transform::Info()))
        types_.push_back(type);
  }

  Ref<GameObject> Make() {
    const auto thing = GameObject::CreatePrefab("Thing");
    // These two come first, which is why the filling below starts at 2. All components are added
    // before any is filled, so a reference may also mean a later one.
    known_ = {thing, Resources::Load<GameObject>("props/crate")};
    // The upper end is left out, as Pick relies on, so this is one to five.
    for (int i = dice_.Range(1, 6); i > 0; --i) {
      const bool isChild = dice_.value() < 0.3f;
      const auto object = isChild ? GameObject::Create("Part", thing->transform) : thing;
      known_.push_back(object->AddComponent(*Pick(types_)));
    }
    for (std::size_t i = 2; i < known_.size(); ++i) {
      auto& component = static_cast<Component&>(*known_[i]);
      Fill(component.Type().fields, &component);
      component.OnFieldsChanged();
    }
    return thing;
  }

  /// Gives some fields of a finished thing other values, and its lists other lengths.
  void Damage(const GameObject& thing) {
    std::vector<Component*> parts;
    known_.clear();
    for (const auto& part : thing.GetComponentsInChildren<Component>(true)) {
      known_.push_back(part);
      if (!part->Type().fields.empty() && !part->Type().IsA(Transform::Info()))
        parts.push_back(part.Get());
    }
    // Without parts there is nothing to Pick from. Otherwise one to three fields change, perhaps
    // the same one twice.
    for (int i = parts.empty() ? 0 : dice_.Range(1, 4); i > 0; --i) {
      Component& part = *Pick(parts);
      const Field& field = Pick(part.Type().fields);
      Fill(*field.kind, field.address(&part));
      part.OnFieldsChanged();
    }
  }

 private:
  template <class T>
  const T& Pick(const std::vector<T>& from) {
    return from[dice_.Range(0, static_cast<int>(from.size()))];
  }

  // About six in ten fields keep what they have; within a record the dice are thrown again for
  // each field.
  void Fill(const std::vector<Field>& fields, void* owner) {
    for (const Field& field : fields)
      if (dice_.value() < 0.4f) Fill(*field.kind, field.address(owner));
  }

  void Fill(const Kind& kind, void* value) {
    switch (kind.shape) {
      case Kind::kBool:
        *static_cast<bool*>(value) = dice_.value() < 0.5f;
        return;
      case Kind::kInteger:
        // A tame Tinker doesn't throw the first dice at all, so the same seed leads it elsewhere
        // than a wild one.
        return kind.setInteger(
            value, isWild_ && dice_.value() < 0.3f ? Pick(kWildIntegers) : dice_.Range(0, 10));
      case Kind::kEnum:
        return kind.setInteger(value, Pick(EnumNames(*kind.type)).value);
      case Kind::kNumber:
        return kind.setNumber(value, Number());
      case Kind::kText:
        *static_cast<std::string*>(value) = Pick(kTexts);
        return;
      case Kind::kFloats:
        for (std::size_t i = 0; i < kind.count; ++i) static_cast<float*>(value)[i] = Number();
        return;
      case Kind::kIntegers:
        for (std::size_t i = 0; i < kind.count; ++i)
          static_cast<int*>(value)[i] = dice_.Range(0, 9);
        return;
      case Kind::kReference:
        return Refer(kind, value);
      case Kind::kList:
        kind.listResize(value, dice_.Range(0, 4));
        for (std::size_t i = 0; i < kind.listSize(value); ++i)
          Fill(*kind.element, kind.listAt(value, i));
        return;
      case Kind::kMap:
        return Fill(*kind.element, kind.mapEntry(value, Pick(kTexts)));
      case Kind::kRecord:
        return Fill(kind.Fields(), value);
      case Kind::kOther:
        return;
    }
  }

  float Number() {
    return isWild_ && dice_.value() < 0.3f ? Pick(kWildNumbers) : dice_.Range(0.f, 10.f);
  }

  void Refer(const Kind& kind, void* value) {
    for (int tries = 0; tries < 4; ++tries)
      if (kind.setReference(value, Pick(known_).Get())) return;
    if (const Ref<Object> standIn = Resources::StandIn(*kind.target))
      kind.setReference(value, standIn.Get());
  }

  inline static const std::vector<std::string> kTexts{"", "Fire1", "Idle", "Thing", "\xC3\xA4 {0}"};
  // Twice 1 << 30 no longer fits an int of 32 bits.
  inline static const std::vector<std::int64_t> kWildIntegers{-1, 1000, 1 << 30, -(1 << 30)};
  // Squared, 1e30 overflows a float to infinity and 1e-30 becomes zero, by which something may
  // then divide.
  inline static const std::vector<float> kWildNumbers{0,      -1,     1e30f,
                                                      -1e30f, 1e-30f, Mathf::kInfinity};

  RandomStream dice_;
  const bool isWild_;
  std::vector<const TypeInfo*> types_;
  std::vector<Ref<Object>> known_;  ///< what references may mean
};

class Anything : public testing::TestWithParam<int> {};

/// Whatever a designer writes, the game goes on: it neither crashes nor hangs.
TEST_P(Anything, MayStandInAScene) {
  constexpr int kCases = 50;
  for (int i = 0; i < kCases; ++i) {
    // Made before the world and so destroyed after it, it also catches what is logged while the
    // world goes down.
    LogCapture quiet;
    World world;
    world.Create<Camera>({0, 0, -10});
    // Seeds don't overlap: parameter 3 has 150 to 199. Odd cases are wild.
    Object::Instantiate(Tinker(GetParam() * kCases + i, i % 2).Make());
    for (int frame = 0; frame < 8; ++frame) world.Step();
  }
}
INSTANTIATE_TEST_SUITE_P(Seeds, Anything, testing::Range(0, 20));

/// Values that fit together no longer do, while others go on using them. DAMAGE=7 tries other
/// damage.
TEST(Anything, MayBeDamaged) {
  constexpr int kCases = 200;
  const char* wish = std::getenv("DAMAGE");
  // Unset means 1, and so the Tinker seeds 200 to 399; 7 means 1400 to 1599. What isn't a number
  // counts as 0.
  const int seed = wish ? std::atoi(wish) : 1;
  RandomStream dice(seed);
  LogCapture quiet;
  World world;
  std::vector<Ref<GameObject>> prefabs;
  for (const char* folder : {"enemies", "gadgets", "devices", "props", "great"})
    for (const auto& prefab : Resources::LoadAll<GameObject>(folder)) prefabs.push_back(prefab);
  for (int i = 0; i < kCases; ++i) {
    if (i % 10 == 0) SceneManager::LoadSceneNow("range");  // or all they leave there slows it down
    const auto place = GameObject::Create("Place");
    place->SetActive(false);  // it wakes up with its damage
    const auto thing = Object::Instantiate(prefabs[dice.Range(0, static_cast<int>(prefabs.size()))],
                                           place->transform);
    Tinker(seed * kCases + i, i % 2).Damage(*thing);
    place->SetActive(true);
    for (int frame = 0; frame < 8; ++frame) world.Step();
    Object::DestroyImmediate(place);
  }
}

void Call(Component& part, const Operation& operation) {
  std::vector<void*> arguments;
  // Each argument belongs to this function, and goes back to the same kind that made it once the
  // call is over.
  for (const Kind* kind : operation.parameters) arguments.push_back(kind->make());
  Log::Guard(operation.name, &part, [&] { operation.invoke(part, arguments.data(), nullptr); });
  for (std::size_t i = 0; i < arguments.size(); ++i) operation.parameters[i]->destroy(arguments[i]);
}

/// Wires and messages reach also what has never been there. Much of that fails, and tells why; none
/// of it writes where it has no business.
TEST(Anything, MayBeCalledBeforeItWakes) {
  LogCapture quiet;
  World world;
  for (const TypeInfo* type : TypeInfo::All()) {
    if (!type->make || !type->IsA(Component::Info())) continue;
    const auto thing = GameObject::Create("Thing");
    // Before the component is added, or it would wake at once.
    thing->SetActive(false);
    const Ref<Component> part = thing->AddComponent(*type);
    // All operations meet the same part, so later ones find what earlier ones left behind.
    for (const Operation& operation : type->operations)
      if (part && !operation.isStatic) Call(*part, operation);
  }
}

}  // namespace
}  // namespace halvorn
