#include "engine/base/Log.h"

#include <chrono>
#include <cstdio>
#include <deque>
#include <exception>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <utility>

#include "engine/base/Kind.h"
#include "engine/scene/Messenger.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

std::mutex lock;
LogCapture* capture = nullptr;
const std::thread::id mainThread = std::this_thread::get_id();

using Clock = std::chrono::steady_clock;

struct ToldLine {
  LogLine line;
  Clock::time_point last;  ///< when it came
  int repeats = 0;         ///< that weren't told
};
constexpr std::chrono::seconds kPause{1};  ///< after it, the same counts as new
constexpr std::size_t kRecentLines = 200;
std::deque<ToldLine>& Kept() {
  static auto* kept = new std::deque<ToldLine>;  // statics may log as they die
  return *kept;
}

/// Without the marks that colour a text on a screen.
std::string Plain(std::string_view text) {
  std::string plain;
  for (std::size_t at = 0; at < text.size();) {
    const std::string_view rest = text.substr(at);
    const bool isMark = rest.starts_with("<color=") || rest.starts_with("</color>") ||
                        rest.starts_with("<b>") || rest.starts_with("</b>");
    const std::size_t end = isMark ? rest.find('>') : rest.npos;
    if (end == rest.npos)
      plain += text[at++];
    else
      at += end + 1;
  }
  return plain;
}

/// What fails in every frame is told once, also where several things do so by turns, and from then
/// on only counted. False for what is new.
bool CountRepeat(const LogLine& line, Clock::time_point now) {
  for (auto told = Kept().rbegin(); told != Kept().rend(); ++told) {
    const bool goesOn =
        told == Kept().rbegin() || (line.level != LogLevel::Info && now - told->last < kPause);
    if (!goesOn || told->line.level != line.level || told->line.text != line.text) continue;
    told->last = now;
    ++told->repeats;
    return true;
  }
  return false;
}

/// How often each of them came, once it has ended.
void TellRepeats(Clock::time_point now) {
  for (ToldLine& told : Kept())
    if (told.repeats && now - told.last >= kPause)
      std::fprintf(stderr, "(and %d more like this: %s)\n", std::exchange(told.repeats, 0),
                   Plain(told.line.text).c_str());
}

}  // namespace

/// The part whose message is running, for lines that name neither an object nor a file: what it
/// asked for is often empty or wrong there.
static const Component* WhoAsked(std::string_view line) {
  const bool isElsewhere = std::this_thread::get_id() != mainThread;
  return isElsewhere || line.starts_with("assets/") ? nullptr : Messenger::running;
}

static void Write(LogLevel level, std::string_view line, const Object* about,
                  std::vector<LogCapture::Line>* held) {
  const Component* const asker = about || level == LogLevel::Info ? nullptr : WhoAsked(line);
  if (asker) about = asker;
  const auto* asset = dynamic_cast<const Asset*>(about);
  const bool hasFile = asset && !asset->Path().empty();
  const auto* thing = dynamic_cast<const GameObject*>(about);
  const auto* part = thing ? thing->transform : dynamic_cast<const Component*>(about);
  const std::string origin = part && level != LogLevel::Info ? part->Origin() : "";
  std::string text = hasFile ? Text("assets/", asset->Path(), ": ", line)
                     : about ? Text(line, " [", asker ? Text(asker->Type().name, " of ") : "",
                                    about->Name(), origin.empty() ? "" : ", ", origin, "]")
                             : std::string(line);
  if (held) {
    held->push_back({level, std::move(text)});
    return;
  }
  LogLine next{level, std::move(text)};
  const auto now = Clock::now();
  if (CountRepeat(next, now)) return;
  TellRepeats(now);
  static constexpr const char* kMarks[] = {"", "warning: ", "error: "};
  std::fprintf(stderr, "%s%s\n", kMarks[static_cast<int>(level)], Plain(next.text).c_str());
  Kept().push_back({std::move(next), now});
  if (Kept().size() > kRecentLines) Kept().pop_front();
}

void Log::Info(std::string_view line, const Object* about) {
  std::lock_guard guard(lock);
  Write(LogLevel::Info, line, about, capture ? &capture->lines_ : nullptr);
}
void Log::Warning(std::string_view line, const Object* about) {
  std::lock_guard guard(lock);
  Write(LogLevel::Warning, line, about, capture ? &capture->lines_ : nullptr);
}
void Log::Error(std::string_view line, const Object* about) {
  std::lock_guard guard(lock);
  Write(LogLevel::Error, line, about, capture ? &capture->lines_ : nullptr);
}

std::vector<LogLine> Log::Recent() {
  std::lock_guard guard(lock);
  std::vector<LogLine> lines;
  for (const ToldLine& told : Kept()) lines.push_back(told.line);
  return lines;
}

std::string Log::CurrentException() {
  try {
    throw;
  } catch (const std::exception& failure) {
    return failure.what();
  } catch (...) {
    return "an exception of unknown type";
  }
}

/// How long its lists are, of which one had no such entry.
static std::string ListSizes(const Object& object) {
  std::string sizes;
  for (const Field& field : object.Type().fields)
    if (field.kind->shape == Kind::kList)
      sizes += Text(sizes.empty() ? ". Entries: " : ", ",
                    field.kind->listSize(field.address(const_cast<Object*>(&object))), " in ",
                    field.name);
  return sizes;
}

/// Whom an exception is about, and which of his fields may be why.
struct Blame {
  const Object* whom;
  std::string fields;
};

/// Of the exception being handled: whose reference was empty, also where somebody else asked for
/// what he has. It may have been copied before; then those that miss the same, or lists that may be
/// too short.
static Blame FindBlame(const Object* about) {
  const MissingReference* missing = nullptr;
  try {
    throw;
  } catch (const MissingReference& failure) {
    missing = &failure;
  } catch (const std::out_of_range&) {
    if (about) return {about, ListSizes(*about)};
  } catch (...) {
  }
  if (!missing) return {about, {}};
  const auto find = [](const Object& object, auto&& isMeant) {
    std::string names;
    for (const Field& field : object.Type().fields) {
      const void* value = field.address(const_cast<Object*>(&object));
      if (field.kind->shape == Kind::kReference && isMeant(*field.kind, value))
        names += Text(names.empty() ? ". Empty: " : ", ", field.name);
    }
    return names;
  };
  if (const auto* owner = dynamic_cast<const Object*>(Slots::Before(missing->place)))
    if (std::string field =
            find(*owner, [&](const Kind&, const void* value) { return value == missing->place; });
        !field.empty())
      return {owner, std::move(field)};
  if (!about || !missing->type) return {about, {}};
  return {about, find(*about, [&](const Kind& kind, const void* value) {
            return *kind.target == *missing->type && !Slots::Find(kind.getReference(value));
          })};
}

void Log::Exception(std::string_view where, const Object* about) {
  const Blame blame = FindBlame(about);
  Error(Text(where, ": ", CurrentException(), blame.fields), blame.whom);
}

LogCapture::LogCapture() {
  std::lock_guard guard(lock);
  outer_ = std::exchange(capture, this);
}

LogCapture::~LogCapture() {
  std::lock_guard guard(lock);
  capture = outer_;
}

std::vector<LogLine> LogCapture::Lines() const {
  std::lock_guard guard(lock);
  return lines_;
}

int LogCapture::Count(LogLevel level) const {
  int count = 0;
  for (const Line& line : Lines()) count += line.level == level;
  return count;
}

bool LogCapture::Contains(std::string_view words) const {
  for (const Line& line : Lines())
    if (line.text.find(words) != line.text.npos) return true;
  return false;
}

void LogCapture::Clear() {
  std::lock_guard guard(lock);
  lines_.clear();
}

}  // namespace engine
