/*
 * Tunes values of the player's parts by command, keeps them in text files, drops them and takes
 * them back. A value set by hand or taken from a file must outlast a change of profile, so control
 * is locked and unlocked before it is read.
 */
#include "halvorn/developer/ValueCommands.h"

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/services/CommandLine.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Values : public Arena {
 protected:
  Values() { world.Create<SaveFiles>(); }
  // A file that is not there reads as empty text, so the check on its ending fails and prints what
  // was found.
  static std::string Kept(std::string_view name) {
    return File::Read(Text(Application::persistentDataPath(), "/values/", name, ".txt"))
        .value_or("");
  }
};

TEST_F(Values, TunedByHandLastAndCanBeKept) {
  const auto motor = player->motor;
  const float usual = motor->acceleration;
  RunCommand("FirstPersonMotor.acceleration 0.31");
  player->LockControl();  // switches a profile
  player->UnlockControl();
  EXPECT_EQ(motor->acceleration, 0.31f);

  // The "../" is dropped: the file must lie in the values folder under the plain name.
  RunCommand("KeepValues FirstPersonMotor ../quick");
  const std::string kept = Kept("quick");
  // Only the end is compared, because other lines may stand before the type.
  EXPECT_TRUE(kept.ends_with("type FirstPersonMotor\nacceleration 0.31\n")) << kept;

  RunCommand("DropValues FirstPersonMotor");
  EXPECT_EQ(motor->acceleration, usual);
  RunCommand("TakeValues quick");
  player->LockControl();
  player->UnlockControl();
  EXPECT_EQ(motor->acceleration, 0.31f);

  LogCapture log;
  RunCommand("KeepValues FirstPersonMotor quick");  // replaces nothing
  RunCommand("TakeValues slow");
  // The file holds values of FirstPersonMotor, so it does not fit this type. With the two refusals
  // above that makes three errors.
  RunCommand("TakeValuesAt PlayerCharacter quick");
  EXPECT_EQ(log.Count(LogLevel::Error), 3);
}

// The dash force has no profile to return to, so DropValues must itself know what the value was
// before.
TEST_F(Values, OfPartsWithoutProfilesAreKeptToo) {
  const float usual = player->dashForce;
  RunCommand("PlayerCharacter.dashForce 3");
  RunCommand("KeepValues PlayerCharacter dash");
  EXPECT_TRUE(Kept("dash").ends_with("type PlayerCharacter\ndashForce 3\n")) << Kept("dash");
  RunCommand("DropValues PlayerCharacter");
  EXPECT_EQ(player->dashForce, usual);
  RunCommand("TakeValues dash");
  EXPECT_EQ(player->dashForce, 3);
}

}  // namespace
}  // namespace halvorn
