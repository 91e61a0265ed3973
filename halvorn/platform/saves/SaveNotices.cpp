/*
 * Gathers sentences for the player from any thread and hands them over in one go, translated only
 * when they are taken.
 */
#include "halvorn/platform/saves/SaveNotices.h"

#include <algorithm>
#include <mutex>

#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

static Static<std::vector<std::string>> waiting;
static std::mutex lock;  // of the list

void SaveNotices::Add(std::string_view sentence) {
  {
    std::lock_guard guard(lock);
    if (std::find(waiting->begin(), waiting->end(), sentence) != waiting->end()) return;
    waiting->emplace_back(sentence);
  }
  // Raised after the lock is released, so that a handler may call Take at once; the mutex can't be
  // locked twice by one thread. A duplicate returns earlier and raises nothing.
  Added.Raise();
}

std::vector<std::string> SaveNotices::Take() {
  std::vector<std::string> sentences;
  {
    std::lock_guard guard(lock);
    sentences.swap(*waiting);
  }
  for (std::string& sentence : sentences)
    sentence = Localizer::Translate(sentence, "Saves", sentence);
  return sentences;
}

}  // namespace halvorn
