/*
 * Fills the report of a feedback form with the current run, the settings and the saved profile.
 * FillReport writes into the form's own report: first the run, if there is one, then the settings,
 * then the profile as an attached file.
 */
#include "halvorn/menus/FeedbackReportFiller.h"

#include <ctime>

#include "engine/input/Controller.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/services/SteamClient.h"
#include "halvorn/menus/FrontEndSettings.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(FeedbackReportFiller)

static std::string NameOf(Ref<Asset> asset) { return asset ? asset->Name() : "none"; }

void FeedbackReportFiller::FillReport() {
  reportFlag = false;
  FeedbackReport& report = Form()->report;
  const auto map = RunMapManager::Instance();
  // A run is described only inside a level and with a choice made, since AddRun reads the choice
  // through a reference.
  if (LevelManager::Instance() && map && map->selectedChoice) AddRun(report, *map->selectedChoice);
  AddSettings(report);

  const auto saves = SaveManager::Instance();
  saves->WriteProfile();
  // The attachment is made from the profile in memory, after WriteProfile has run, and not read
  // back from a file.
  report.AttachFile("profile.json", ToJsonText(saves->profile));
}

std::string FeedbackReportFiller::Now() {
  const std::time_t now = std::time(nullptr);
  char date[64];
  // strftime returns the number of characters written, which becomes the length of the string.
  // Were 64 bytes too few, it would return 0 and the text would be empty.
  return {date, std::strftime(date, sizeof date, "%c", std::localtime(&now))};
}

void FeedbackReportFiller::AddRun(FeedbackReport& report, const ContentRoller& choice) const {
  FeedbackReport::Section& run = report.AddSection("Run", order);
  run.AppendLine(Text("Seed: ", choice.seed));
  run.AppendLine(Text("Floor: ", NameOf(choice.floorDefinition)));
  run.AppendLine(Text("Level: ", NameOf(choice.content)));
}

void FeedbackReportFiller::AddSettings(FeedbackReport& report) const {
  FeedbackReport::Section& settings = report.AddSection("Settings", order);
  const ControllerKind kind = InputManager::LastActiveControllerType();
  settings.AppendLine(Text("Controller: ", ToJson(KindOf<ControllerKind>(), &kind).text));
  const auto frontEnd = FrontEndSettings::Instance();
  settings.AppendLine(Text("Build: ", frontEnd->infoText));
  if (frontEnd->showPlayerName) settings.AppendLine("The player's name is shown");

  // Without Steam there is no name to give, so both the title and the player's line are left out.
  if (!SteamClient::IsValid()) return;
  const std::string player = SteamClient::Name();
  // A title that is already there is kept.
  if (report.title.empty()) report.title = Text(player, ", ", Now());
  settings.AppendLine(Text("Player: ", player));
}

}  // namespace halvorn
