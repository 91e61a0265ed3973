#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Listeners.h"
#include "engine/scene/Behaviour.h"

namespace engine {

/// What a player has to say, with what the game adds to it.
struct FeedbackReport {
  struct Section {
    std::string title;
    int order = 0;  ///< low ones come first
    std::string text;
    void AppendLine(std::string_view line);
  };
  struct Attachment {
    std::string fileName, bytes;
  };

  std::string title;
  std::string message;
  std::vector<Section> sections;
  std::vector<Attachment> attachments;

  Section& AddSection(std::string title, int order = 0);
  Section* FindSection(std::string_view title);
  void AttachFile(std::string fileName, std::string bytes);

  /// Writes it to a new folder below `folder` and gives that. Throws FileError.
  std::string Write(const std::string& folder) const;
};

/// A form in which players write to the makers of the game. Reports stay on this machine, in
/// `reports` in the user's folder.
class FeedbackForm : public Behaviour {
 public:
  Listeners<> Completed;  ///< the report was sent; they hear of no other than the one being written

  static Ref<FeedbackForm> Instance();  ///< may be none
  /// Also in the frame in which it closes: the key that does so isn't meant for others.
  bool IsShown() const;
  void Open(std::string text = "");
  void Close();
  void Send();

  FeedbackReport report;  ///< the one being written

 protected:
  void OnEnable() override;
  void Update() override;
  void OnGUI() override;

 private:
  bool isShown_ = false;
  int closedIn_ = -1;        ///< frame
  bool justOpened_ = false;  ///< the key that has opened it isn't meant for it
  bool hasFailed_ = false;   ///< to write the report

  TYPE(FeedbackForm, Behaviour)
};

/// Adds to the reports of the form that it stands on or below.
class FeedbackElement : public Behaviour {
 public:
  int order = 0;

  virtual void FillReport() = 0;
  Ref<FeedbackForm> Form() const { return GetComponentInParent<FeedbackForm>(true); }

  TYPE(FeedbackElement, Behaviour)
};

}  // namespace engine
