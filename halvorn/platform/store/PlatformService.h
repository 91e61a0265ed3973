#pragma once

#include <memory>
#include <string>

#include "engine/base/Delegate.h"
#include "engine/base/Kind.h"
#include "engine/scene/Routine.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What differs from one store to another: where records are kept, achievements, web pages.
class PlatformService {
 public:
  PlatformService();
  virtual ~PlatformService() = default;

  /// The one that this game is sold with.
  static std::shared_ptr<PlatformService> Create();

  // Stored records, by name. Any thread.
  virtual const std::string& BasePath() const { return basePath_; }
  virtual void Write(const std::string& name, const std::string& content);
  /// False, and the record as it was, when there is none that can be read.
  virtual bool Read(const std::string& name, const Kind& kind, void* record);
  virtual void Delete(const std::string& name);

  // Folders for files that are no records, each with a slash at its end.
  virtual std::string AddOnPath() const;   ///< beside the game's own data
  virtual std::string ValuesPath() const;  ///< what the developer's console has kept
  virtual std::string ReportsPath() const;

  /// Before the options are loaded; false when there is nothing to start.
  virtual bool Initialize() { return false; }
  /// When the options are being loaded.
  virtual void PostInitialize() {}
  virtual void UnlockAchievement(const std::string& /*name*/) {}

  // For stores with steps of their own.
  virtual Routine WaitOneFrame();
  virtual Routine UnloadUnusedAssets();
  virtual bool IsAnyControllerConnected() const;
  /// Gives the joystick that was used last to the first player, and calls back with true.
  virtual void AssignLastJoystick(Delegate<void(bool)> done);

  /// Shows a web page in the player's browser; anything else is refused, with an error.
  static void OpenUrl(const std::string& address);
  /// How dates and numbers are written here: "de_DE.UTF-8".
  static std::string CultureName();

 private:
  const std::string basePath_;
};

}  // namespace halvorn
