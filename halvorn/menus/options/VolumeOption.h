#pragma once

#include "halvorn/menus/options/SteppedOption.h"

namespace halvorn {

enum class VolumeKind { Effects, Master, Music, Voice };

/// How loud something is, in percent.
class VolumeOption : public SteppedOption {
 public:
  VolumeKind kind = VolumeKind::Master;

  /// Fades everything while the picture is covered; 1 is what the player has set.
  static void ScaleVolume(float factor);

 protected:
  Scale GetScale() const override;
  std::string Describe(int value) const override;
  void Apply() override;

  TYPE(VolumeOption, SteppedOption)
};

}  // namespace halvorn
