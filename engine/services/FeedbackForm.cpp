/*
 * Takes down a message, lets the child elements add to it and keeps the result as a folder of
 * files. Open starts a new report, Update and OnGUI edit and show it, and Send fills it, writes it
 * and closes the form. Completed is raised only after a successful write, not when the form is
 * merely closed.
 */
#include "engine/services/FeedbackForm.h"

#include <algorithm>
#include <ctime>
#include <filesystem>

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/services/Localization.h"
#include "engine/ui/Gui.h"

namespace engine {

DESCRIBE(FeedbackForm, CALLS(Close, Send))
DESCRIBE(FeedbackElement, FIELDS(order))

static std::string Translated(const std::string& text) {
  // The text serves as the end of the key and also as the fallback when there is no translation.
  return Localization::Source()
      .Translate("Feedback/" + text, Localization::CurrentLanguage())
      .value_or(text);
}

void FeedbackReport::Section::AppendLine(std::string_view line) { text += Text(line, "\n"); }

FeedbackReport::Section& FeedbackReport::AddSection(std::string title, int order) {
  // Inserts before the first section of a higher order, so sections of equal order stay in the
  // sequence in which they were added.
  const auto place = std::find_if(sections.begin(), sections.end(),
                                  [=](const Section& section) { return section.order > order; });
  return *sections.insert(place, {std::move(title), order, {}});
}

FeedbackReport::Section* FeedbackReport::FindSection(std::string_view title) {
  for (Section& section : sections)
    if (section.title == title) return &section;
  return nullptr;
}

void FeedbackReport::AttachFile(std::string fileName, std::string bytes) {
  attachments.push_back({std::move(fileName), std::move(bytes)});
}

std::string FeedbackReport::Write(const std::string& folder) const {
  const std::time_t now = std::time(nullptr);
  char stamp[32];
  std::strftime(stamp, sizeof stamp, "%Y-%m-%d %H-%M-%S", std::localtime(&now));
  std::string own = Text(folder, "/", stamp);
  // The stamp is exact to the second, so a further report within the same second gets ` (2)`, then
  // ` (3)`.
  for (int number = 2; std::filesystem::exists(own); ++number)
    own = Text(folder, "/", stamp, " (", number, ")");

  std::string text = Text(title, "\n\n", message, "\n");
  for (const Section& section : sections) text += Text("\n", section.title, "\n", section.text);
  try {
    File::Write(own + "/report.txt", text);
    for (const Attachment& attachment : attachments) {
      // Names come from outside; they may not lead elsewhere.
      const std::string name = std::filesystem::path(attachment.fileName).filename();
      File::Write(Text(own, "/", name), attachment.bytes);
    }
  } catch (const FileError&) {
    std::error_code ignored;
    // The overload with an error code doesn't throw, so a failed removal can't take the place of
    // the FileError that Send is waiting for.
    std::filesystem::remove_all(own, ignored);  // no half reports
    throw;
  }
  return own;
}

static Static<Ref<FeedbackForm>> enabledForm;

Ref<FeedbackForm> FeedbackForm::Instance() { return *enabledForm; }

void FeedbackForm::OnEnable() { enabledForm = this; }

void FeedbackForm::Open(std::string text) {
  // Listeners last for one report only: whoever wants to hear of this one has to add theirs after
  // calling Open.
  Completed.Clear();
  report = {};
  report.message = std::move(text);
  // The next Update only clears justOpened_, so a Return that opened the form doesn't send it as
  // well.
  isShown_ = justOpened_ = true;
  hasFailed_ = false;
}

void FeedbackForm::Close() {
  // Closing a form that is already closed leaves closedIn_ alone; otherwise IsShown would become
  // true again for that frame.
  if (std::exchange(isShown_, false)) closedIn_ = Time::frameCount;
}

// The form still counts as shown for the rest of the frame in which it closed, so code that asks
// later in that frame doesn't act on the same key press.
bool FeedbackForm::IsShown() const { return isShown_ || closedIn_ == Time::frameCount; }

void FeedbackForm::Send() {
  // Copied before the elements add their parts. Without it, a second attempt after a failed write
  // would carry their sections and the log twice.
  const FeedbackReport typed = report;
  const auto elements = GetComponentsInChildren<FeedbackElement>();
  for (FeedbackElement& element : Alive(elements)) {
    Log::Guard("A part of the report is missing", &element, [&] { element.FillReport(); });
  }
  std::string log;
  for (const LogLine& line : Log::Recent()) log += line.text + "\n";
  report.AttachFile("log.txt", log);
  try {
    Log::Info(
        Text("The report is in ", report.Write(Application::persistentDataPath() + "/reports")));
  } catch (const FileError& error) {
    Log::Error(error.what(), this);
    report = typed;  // he may try again
    hasFailed_ = true;
    return;
  }
  // Closes before the listeners run, so a form that one of them opens again is not shut
  // afterwards.
  Close();
  Completed();
}

void FeedbackForm::Update() {
  if (!isShown_ || std::exchange(justOpened_, false)) return;
  Input::Edit(report.message);
  if (Input::GetKeyDown(KeyCode::Return) || Input::GetKeyDown(KeyCode::KeypadEnter)) Send();
}

void FeedbackForm::OnGUI() {
  if (!isShown_) return;
  // All sizes scale with the height of the screen: at 1080 the unit is 1.5 and the form measures
  // 1080 by 540.
  const float unit = static_cast<float>(Screen::height()) / 720;
  const Vector2 size = Vector2(720, 360) * unit;
  const Rect form((Screen::width() - size.x) / 2, (Screen::height() - size.y) / 2, size.x, size.y);
  const float margin = 24 * unit, button = 40 * unit;
  GUI::Box({0, 0, float(Screen::width()), float(Screen::height())});  // what lies below has to wait
  GUI::color = {0.08f, 0.06f, 0.16f, 1};
  GUI::DrawTexture(form, Texture2D::White());
  GUI::color = Color::White;
  GUI::Label({form.x + margin, form.y + margin, size.x, button},
             Translated(hasFailed_ ? "This could not be kept. Is the disk full?"
                                   : "What is on your mind?"),
             {.fontSize = 24 * unit});
  GUI::Label({form.x + margin, form.y + margin + button, size.x - 2 * margin, size.y - 4 * button},
             report.message + "_", {.fontSize = 18 * unit, .wordWrap = true, .showsEnd = true});
  // Two buttons share the width with three margins. At unit 1 each is (720 - 72) / 2 = 324 wide;
  // they begin at 24 and 372 from the left edge, which leaves 24 on the right.
  const float y = form.y + size.y - margin - button, width = (size.x - 3 * margin) / 2;
  const auto isPressed = [&](float x, const std::string& text) {
    return GUI::Button({x, y, width, button}, Translated(text), 18 * unit);
  };
  if (isPressed(form.x + margin, "Send")) Send();
  if (isPressed(form.x + 2 * margin + width, "Cancel")) Close();
}

}  // namespace engine
