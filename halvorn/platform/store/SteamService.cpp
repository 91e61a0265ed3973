/*
 * Connects the game with the Steam client and does without it where it can. Initialize tries to
 * start the client, and IsValid then decides on each call whether a page opens in the client's
 * overlay or in the browser.
 */
#include "halvorn/platform/store/SteamService.h"

#include "engine/base/Log.h"
#include "engine/services/SteamClient.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/store/PlatformSettings.h"

namespace halvorn {

static void OpenOutside(const std::string& address) {
  Log::Error(Text("The shop's client can't show ", address, ", so the browser does"));
  PlatformService::OpenUrl(address);
}

bool SteamService::IsValid() { return PlatformSettings::Active() && SteamClient::IsValid(); }

bool SteamService::Initialize() {
  // A client that can't be started mustn't stop the game, so the failure is logged and IsValid
  // gives the answer.
  try {
    SteamClient::Init(PlatformSettings::Active()->steamAppId);
    Log::Info("The shop's client is there");
  } catch (const std::exception& failure) {
    Log::Info(Text("The game runs without its shop: ", failure.what()));
  }
  return IsValid();
}

void SteamService::UnlockAchievement(const std::string& name) {
  Log::Info(Text("Achievement: ", name));
  // Handed to the BackgroundWorker, so that the caller needn't wait for the client.
  BackgroundWorker::EnqueueWrite(
      "achievement " + name, name,
      [](const std::string&, const std::string& name) { SteamClient::Achieve(name); });
}

void SteamService::OpenStore() {
  if (IsValid()) return SteamClient::OpenStoreOverlay(PlatformSettings::Active()->steamAppId);
  OpenOutside(PlatformSettings::Active()->storePageUrl);
}

void SteamService::OpenWebPage(const std::string& address) {
  if (IsValid()) return SteamClient::OpenWebOverlay(address);
  OpenOutside(address);
}

}  // namespace halvorn
