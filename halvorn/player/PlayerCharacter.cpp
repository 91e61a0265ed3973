#include "halvorn/player/PlayerCharacter.h"

#include "engine/scene/Describe.h"
#include "engine/services/Console.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/body/AnimationSoundRelay.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(PlayerCharacter, FIELDS(runMode, jumpGraceTime))

void PlayerCharacter::Awake() {
  SingletonBehaviour::Awake();
  hub = GetComponent<PlayerEventHub>();
  motor = GetComponent<FirstPersonMotor>();
  cameraRig = GetComponentInChildren<FirstPersonCameraRig>();
  inputHandler = GetComponentInChildren<FirstPersonInputHandler>();
  soundRelay = GetComponentInChildren<AnimationSoundRelay>();
  body = GetComponent<StunnableBody>();
  if (const auto console = Console::Instance()) {
    console->Opened.Add(Bind<&PlayerCharacter::OnConsoleOpened>(this));
    console->Closed.Add(Bind<&PlayerCharacter::OnConsoleClosed>(this));
  }
}

void PlayerCharacter::OnConsoleOpened() {
  PauseController::Instance()->AddPauser(Console::Instance());
}
void PlayerCharacter::OnConsoleClosed() {
  PauseController::Instance()->RemovePauser(Console::Instance());
}

void PlayerCharacter::Update() { started_ = true; }

}  // namespace halvorn
