#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/input/ControllerMap.h"

namespace engine {

/// Somebody who plays: reads actions by name, whatever they are bound to. Answers hold for a whole
/// frame. An unknown name is told once and reads as not pressed.
class InputPlayer : public Tracked {
 public:
  explicit InputPlayer(int id);
  ~InputPlayer() override;

  const int id;  ///< the first is 0
  bool isPlaying = true;

  bool GetButton(std::string_view action) const;      ///< held
  bool GetButtonDown(std::string_view action) const;  ///< went down in this frame
  bool GetButtonUp(std::string_view action) const;
  /// One of its keys went down in this frame, also while another one is held.
  bool GetButtonStruck(std::string_view action) const;
  /// Nothing does it but a button of the mouse, or did until this frame.
  bool IsClick(std::string_view action) const;
  bool GetAnyButton() const;
  /// Held for the action's press time; still true in the frame that ends it.
  bool GetButtonTimedPress(std::string_view action) const;
  bool GetButtonTimedPressUp(std::string_view action) const;  ///< ended in this frame
  float GetAxis(std::string_view action) const;
  float GetAxisPrevious(std::string_view action) const;  ///< of the frame before
  /// What of it is a way that a mouse went in this frame; the rest tells how far something is held.
  float GetAxisWay(std::string_view action) const;

  // What the player has in hand.
  const std::vector<Ref<Controller>>& Controllers() const { return controllers_; }
  std::vector<Ref<Controller>> Joysticks() const;
  bool Holds(Ref<Controller> controller) const;
  void AddController(Ref<Controller> controller);  ///< takes it from whoever had it
  void RemoveController(Ref<Controller> controller);
  /// The one that was pressed or moved last; none at first, and when it was pulled out. Who moves a
  /// stick and the mouse at once goes on with the one that he had.
  Ref<Controller> LastActiveController() const { return lastActive_; }
  /// The joystick in use, else his first one.
  Ref<Controller> PreferredJoystick() const;

  // What the elements of these controllers do. There are maps for every kind of controller, also
  // while none is plugged in.
  std::vector<Ref<ControllerMap>> Maps() const;
  Ref<ControllerMap> GetMap(ControllerKind kind, std::string_view category = "Default",
                            std::string_view layout = "Default") const;
  /// Adds the map as the settings have it, or puts it back to that. None when they have no such.
  Ref<ControllerMap> LoadMap(ControllerKind kind, std::string_view category,
                             std::string_view layout, bool enabled = true);
  void LoadDefaultMaps(ControllerKind kind);
  /// An empty layout means all. Gives the number of maps.
  int SetMapsEnabled(bool enabled, std::string_view category, std::string_view layout = "");
  int SetMapsEnabled(bool enabled, ControllerKind kind);

  /// On all joysticks; see Controller. Other motors go on unless told to stop.
  void SetVibration(int motor, float level, float seconds = 0, bool stopOthers = false);
  void StopVibration();

 private:
  friend struct InputKit;
  friend struct InputEvents;

  struct Sum;
  struct ActionState {
    void Take(const Sum& sum, const InputBehaviour& behaviour);

    float value = 0, previous = 0;
    float way = 0;  ///< of a mouse, part of the value
    bool held = false, pressed = false, released = false, struck = false;
    bool isClick = false;
    float pressTime = 0;        ///< real time of the last press
    float simulated = 0;        ///< set by InputEvents
    bool simulatedTap = false;  ///< went down since the last frame
  };
  const ActionState& Find(std::string_view action) const;
  void Simulate(std::string_view action, float value);
  void Use(Ref<Controller> controller, bool moves);
  void Update();
  void AddUp(std::vector<Sum>& sums) const;

  std::vector<Ref<Controller>> controllers_;
  Ref<Controller> lastActive_;
  float usedAt_ = 0;  ///< unscaled time
  std::vector<std::unique_ptr<ControllerMap>> maps_;
  std::vector<ActionState> actions_;  ///< in the order of the kit's actions
};

}  // namespace engine
