#pragma once

#include "engine/base/AtStart.h"

namespace engine {

/// The order of everything that happens in a frame. Systems hook themselves into it:
///
///   AT_START(Frame::On(Frame::kPhysics, &StepPhysics));
struct Frame {
  enum Stage {
    kScenes,     ///< first: scenes come and go
    kInput,      ///< devices are read; edges hold for the whole frame
    kStep,       ///< first in each fixed step, before FixedUpdate
    kForces,     ///< once in each fixed step, after FixedUpdate: what drives bodies by forces
    kPhysics,    ///< once in each fixed step, then: bodies move, contacts are told
    kAnimation,  ///< after Update and the routines
    kParticles,
    kAudio,    ///< after LateUpdate
    kLayout,   ///< canvases bring their sizes up to date
    kDrawing,  ///< cameras, then canvases, then OnGUI (SendOnGUI)
    kOver,     ///< the game ends in this process; all of it still stands
    kReset,    ///< a new game begins in this process: forget everything
    kStages
  };
  static void On(Stage stage, void (*work)());

  /// Lets one frame pass; `delta` is real seconds since the last one, capped at 1/3.
  static void Run(float delta);

  /// Lets all components draw with GUI; called by the system that draws it.
  static void SendOnGUI();

  /// Tells all components whether the window has the keyboard.
  static void SetFocused(bool focused);

  /// Tells all components that the application ends.
  static void Quit();

  /// Ends everything and puts all clocks and statics back: a new game in the same process.
  static void Reset();
  static inline double begin = 0;      ///< seconds; what the game's clock is put back to
  static inline double realBegin = 0;  ///< and the one that never stands still
};

}  // namespace engine
