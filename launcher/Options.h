#pragma once

#include <string>
#include <vector>

#include "engine/base/Vector.h"

/// What the command line asks for.
struct Options {
  bool offscreen = false;
  engine::Vector2Int size;  ///< of the picture; 0 for the usual
  int frames = 0;           ///< to play; 0 for as long as the player likes
  float step = 0;           ///< seconds of each frame; 0 for as long as it really took
  std::string shot;         ///< where the last picture goes
  float every = 0;          ///< seconds between further pictures; 0 for none
  std::string sound;        ///< where all that is heard goes
  std::string script;
  std::string scene;
  std::vector<float> eye;  ///< place, yaw and pitch to look from; empty for the player's
  /// For the developer's console.
  struct Line {
    float time;  ///< seconds since the start
    std::string text;
  };
  std::vector<Line> lines;
  std::string data;
  bool help = false;
  std::vector<std::string> rest;  ///< for the game itself

  /// Throws std::invalid_argument that tells what is wrong.
  explicit Options(const std::vector<std::string>& arguments);

  static std::string Help();
};
