#pragma once

#include <string>

#include "engine/scene/Object.h"

namespace engine {

/// A plain text file: `assets/texts/NAME.txt`.
class TextAsset : public Asset {
 public:
  std::string text;

  TYPE(TextAsset, Asset)
};

}  // namespace engine
