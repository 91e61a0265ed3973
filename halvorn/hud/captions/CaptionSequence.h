#pragma once

#include <string>
#include <vector>

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct CaptionLine {
  std::string text;         ///< in English; translations are found by sequence and number
  float speed = 1;          ///< of typing; 0 counts as 1
  float minTimeFactor = 1;  ///< how long it stays, times what is usual; 0 counts as 1
  std::string waitKey;      ///< it stays until the player has done this
};

/// Something to be told on the caption panel, line by line.
class CaptionSequence : public Asset {
 public:
  std::string titleKey;  ///< who speaks
  float startDelay = 0;  ///< seconds
  float speedFactor = 1;
  Ref<CaptionSequence> followUp;  ///< told next; may be none
  std::string endKey;             ///< what the player knows at its end
  std::vector<CaptionLine> lines;

  std::string GetTitle() const;
  std::string GetLineText(int line) const;

  TYPE(CaptionSequence, Asset)
};

}  // namespace halvorn
