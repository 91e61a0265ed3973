/*
 * Ties each VolumeKind to its name and its field in GameOptions. The stepping comes from
 * SteppedOption, which gets the range of 0 to 100 in tens from GetScale.
 */
#include "halvorn/menus/options/VolumeOption.h"

#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

ENUM(VolumeKind, Effects, Master, Music, Voice)
DESCRIBE(VolumeOption, FIELDS(kind))

struct VolumeRow {
  std::string_view key;
  int GameOptions::*volume;
};
// Indexed by the number of the VolumeKind, so the rows must keep the order of the enum: Music is 2
// and finds the third row.
constexpr VolumeRow kRows[] = {{"Effects", &GameOptions::volume1},
                               {"Everything", &GameOptions::volume2},
                               {"Music", &GameOptions::volume3},
                               {"Voices", &GameOptions::volume4}};

static const VolumeRow& RowOf(VolumeKind kind) { return kRows[static_cast<int>(kind)]; }

void VolumeOption::ScaleVolume(float factor) { SaveManager::Options().ApplyVolumes(factor); }

void VolumeOption::Apply() {
  const auto loader = SceneLoader::Instance();
  // A factor of 1 during loading would break into the fade.
  if (!loader || !loader->isLoading) ScaleVolume(1);  // else it fades them
}

SteppedOption::Scale VolumeOption::GetScale() const {
  const VolumeRow& row = RowOf(kind);
  return {row.key, 0, 100, 10, true, row.volume};
}
std::string VolumeOption::Describe(int value) const { return Text(value, " %"); }

}  // namespace halvorn
