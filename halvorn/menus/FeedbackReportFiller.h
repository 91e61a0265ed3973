#pragma once

#include "engine/base/Static.h"
#include "engine/services/FeedbackForm.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct ContentRoller;

/// Adds to what a player writes where he is, what he plays with, and his profile.
class FeedbackReportFiller : public FeedbackElement {
 public:
  static inline Static<bool> reportFlag{true};  ///< no report was written yet

  void FillReport() override;
  static std::string Now();  ///< date and time, as they are written here

 private:
  void AddRun(FeedbackReport& report, const ContentRoller& choice) const;
  void AddSettings(FeedbackReport& report) const;

  TYPE(FeedbackReportFiller, FeedbackElement)
};

}  // namespace halvorn
