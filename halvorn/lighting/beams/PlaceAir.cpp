/*
 * Lets several objects change the look of a place at once without touching its own Environment,
 * and fades from one place's look to the next. Set applies all changes in order to a fresh copy
 * and puts that in use, while Get still returns the place's own. AirFlow watches Get for a new
 * place, then registers a change of its own through Set that mixes the old look back in, less with
 * each frame.
 */
#include "halvorn/lighting/beams/PlaceAir.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/Mathf.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Describe.h"

namespace halvorn {
namespace {

struct Changes {
  std::vector<std::pair<const Object*, PlaceAir::Change>> all;
  Ref<Environment> place;  ///< as it is without them
  Ref<Environment> mixed;  ///< what is in use meanwhile
};
Static<Changes> changes;

std::string ToHex(Color color) {
  const Color32 bytes(color);
  // Seven characters and the closing zero: 255, 128, 0 becomes #FF8000. Alpha is dropped.
  char text[8];
  std::snprintf(text, sizeof text, "#%02X%02X%02X", bytes.r, bytes.g, bytes.b);
  return text;
}

}  // namespace

DESCRIBE(AirFlow, FIELDS(seconds))

void PlaceAir::Set(const Object& who, Change change) {
  auto& [all, place, mixed] = *changes;
  // Whoever came first stays first: the air would leap if two of them changed places.
  const auto his = std::find_if(all.begin(), all.end(), [&](auto& it) { return it.first == &who; });
  if (!change)
    std::erase_if(all, [&](const auto& it) { return it.first == &who; });
  else if (his != all.end())
    his->second = std::move(change);
  else
    all.emplace_back(&who, std::move(change));
  // Must come before mixed is emptied, as Get recognises the copy in use by it.
  place = Get();  // somebody may have come to another one since
  const auto last = std::exchange(mixed, {});
  if (!all.empty()) {
    mixed = place ? Object::Instantiate(place) : Ref(new Environment);
    for (const auto& [by, act] : all) act(*mixed);
  }
  Environment::Use(mixed ? mixed : place);
  // The former copy goes only after Use has put another in its place.
  Object::Destroy(last);
}

Ref<Environment> PlaceAir::Get() {
  const auto inUse = Environment::Get();
  // If something else has been put in use since the last Set, that is the place now, and the next
  // Set builds on it.
  return changes->mixed && inUse == changes->mixed ? changes->place : inUse;
}

// A part of 0 leaves air as it is, and 1 gives it the other's values.
void PlaceAir::Blend(Environment& air, const Environment& other, float part) {
  // Not the width of the sun's bands: as it changed they would sweep over everything.
  for (float Environment::*value :
       {&Environment::ambientIntensity, &Environment::occlusion, &Environment::occlusionRadius,
        &Environment::hazeDistance, &Environment::hazeGround, &Environment::hazeGlow,
        &Environment::beams, &Environment::bloom, &Environment::bloomThreshold,
        &Environment::exposure, &Environment::lift, &Environment::saturation,
        &Environment::contrast, &Environment::vignette})
    air.*value = Mathf::Lerp(air.*value, other.*value, part);
  for (Color Environment::*value :
       {&Environment::ambientSkyColor, &Environment::ambientEquatorColor,
        &Environment::ambientGroundColor, &Environment::liftColor, &Environment::darkTone,
        &Environment::brightTone})
    air.*value = Color::Lerp(air.*value, other.*value, part);
  const auto blend = [&](const std::string& from, const std::string& to) {
    return ToHex(Color::Lerp(Palette::Find(from), Palette::Find(to), part));
  };
  air.beamColor = blend(air.beamColor, other.beamColor);
  // Layers that only one of the two has are not blended; those of air stay as they are.
  for (std::size_t i = 0; i < std::min(air.haze.size(), other.haze.size()); ++i)
    air.haze[i] = {blend(air.haze[i].color, other.haze[i].color),
                   Mathf::Lerp(air.haze[i].distance, other.haze[i].distance, part)};
}

static Ref<Environment> CopyOf(const Ref<Environment>& air) {
  return air ? Object::Instantiate(air) : Ref(new Environment);
}

void AirFlow::Update() {
  const auto now = PlaceAir::Get();
  // The flag also shows a change where both refs are null but the standard look hasn't been taken
  // up yet.
  if (now != place_ || isStandard_ == bool(now)) {
    // From what is seen, as one may follow another within a moment.
    if (!here_) here_ = CopyOf({});
    // here_ is a plain copy of the place so far. Mixing in what is left of before_ gives the look
    // on screen, which then becomes the start of the new fade.
    if (left_ > 0) PlaceAir::Blend(*here_, *before_, Mathf::SmoothStep(0, 1, left_));
    Destroy(std::exchange(before_, std::exchange(here_, CopyOf(now))));
    place_ = now;
    isStandard_ = !now;
    left_ = 1;
  }
  if (left_ == 0) return;
  // Falls from 1 to 0 in the given seconds, whatever the time scale: with 2 seconds and frames of
  // 0.02, by 0.01 each. The lower limit prevents a division by zero.
  left_ = Mathf::MoveTowards(left_, 0.f, Time::unscaledDeltaTime / std::max(seconds, 0.01f));
  if (left_ == 0) return PlaceAir::Set(*this, {});
  PlaceAir::Set(*this, [this, part = Mathf::SmoothStep(0, 1, left_)](Environment& air) {
    PlaceAir::Blend(air, *before_, part);
  });
}

void AirFlow::OnDisable() {
  // This comes first, because the registered change reads before_, which is destroyed below.
  PlaceAir::Set(*this, {});
  left_ = 0;
  for (Ref<Environment>* copy : {&here_, &before_}) Destroy(std::exchange(*copy, nullptr));
}

}  // namespace halvorn
