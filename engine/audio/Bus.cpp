/*
 * Keeps named factors for each bus and multiplies them when its volume is asked for; those that
 * fade move on in Advance.
 */
#include "engine/audio/Bus.h"

#include <map>
#include <string>

#include "engine/base/Mathf.h"
#include "engine/base/Text.h"

namespace engine {
namespace {

struct Factor {
  float now = 1, target = 1, speed = 0;
};
using Factors = std::map<std::string, Factor, std::less<>>;
std::map<std::string, Factors, std::less<>> buses;

float Product(std::string_view bus) {
  float volume = 1;
  if (const auto found = buses.find(bus); found != buses.end())
    for (const auto& [by, factor] : found->second) volume *= factor.now;
  return volume;
}

}  // namespace

float Bus::Volume(std::string_view bus, bool loops) {
  // With "Master" at 0.5, "Effects" at 0.8 and "Effects loops" at 0.5, a loop in "Effects" gets
  // 0.2. A bus without factors counts as 1.
  return Product("Master") * (bus == "Master" ? 1 : Product(bus)) *
         (loops ? Product(Text(bus, kLoops)) : 1);
}

void Bus::SetVolume(std::string_view bus, std::string_view by, float volume, float fade) {
  Factor& factor = buses[std::string(bus)][std::string(by)];
  factor.target = volume;
  // Measured from where the factor is now, even amid another fade: from 1 to 0.5 in 2 s makes 0.25
  // a second.
  factor.speed = fade > 0 ? Mathf::Abs(volume - factor.now) / fade : Mathf::kInfinity;
  if (fade <= 0) factor.now = volume;
}

void Bus::Advance(float seconds) {
  for (auto& [bus, factors] : buses)
    for (auto& [by, factor] : factors)
      if (factor.now != factor.target)
        factor.now = Mathf::MoveTowards(factor.now, factor.target, factor.speed * seconds);
}

void Bus::Reset() { buses.clear(); }

}  // namespace engine
