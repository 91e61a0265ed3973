#pragma once

#include <string>
#include <vector>

#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class Label;
}

namespace halvorn {

struct SaveData;

/// For several players, or several tries: each has a profile of his own.
class ProfileSlotPage : public GameplayMenuPage {
 public:
  std::vector<Ref<Label>> slotEntries;  ///< tell of the profiles, from that of slot 0

  void Open() override;
  void RefreshSlots();
  /// Goes on with that profile; a new one, if there is none yet.
  void SelectSlot(int slot);

 protected:
  void Start() override;

 private:
  static void OnProfileLoaded();
  static std::string Describe(int slot, const SaveData* profile);

  TYPE(ProfileSlotPage, GameplayMenuPage)
};

/// Names the profile in use.
class SaveSlotLabel : public Behaviour {
 public:
  Ref<Label> label;
  std::string text = "Profile {0}";

  static std::string Name(std::string_view text = "Profile {0}");  ///< in the player's language

  void Refresh();

 protected:
  void Start() override;

  TYPE(SaveSlotLabel, Behaviour)
};

}  // namespace halvorn
