/*
 * Builds a line from a message and its context and passes it to WriteOnce, which compares its key
 * with that of the last line written. Both Log overloads share this memory, so a line from either
 * ends a run of repeats from the other. A run gives the line, one notice, then silence.
 */
#include "halvorn/util/motion/MotionDebugLog.h"

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "engine/scene/Transform.h"

namespace halvorn {
namespace {

struct LastLine {
  std::string key;
  bool repeated = false;
};
Static<LastLine> last;

void WriteOnce(std::string_view line, std::string key) {
  if (key != last->key) {
    *last = {std::move(key)};
    Log::Info(line);
  } else if (!last->repeated) {
    last->repeated = true;
    Log::Info("Motion: the last line repeats");
  }
}

std::string PlayState() { return Application::isPlaying ? " (playing)" : " (not playing)"; }

}  // namespace

void MotionDebugLog::Log(const Object& context, std::string_view message, bool withoutPath) {
  if (!enabled) return;
  std::string line = Text("Motion: ", message, ", ", context.Type().name);
  // Null for an object that is no component; such an object is logged by its type alone.
  const auto* component = dynamic_cast<const Component*>(&context);
  // A component that is just being made hangs on no object yet.
  if (withoutPath || !component || !component->gameObject) return WriteOnce(line, line);
  line += Text(" at ", HierarchyPath(*component->gameObject));
  // The key leaves out the play state, so the same message before and after play starts still
  // counts as a repeat.
  WriteOnce(line + PlayState(), line);
}

void MotionDebugLog::Log(std::string_view context, std::string_view message) {
  if (!enabled) return;
  const std::string line = Text("Motion: ", message, ", ", context);
  WriteOnce(line + PlayState(), line);
}

std::string MotionDebugLog::HierarchyPath(const GameObject& object) {
  std::string path;
  for (Ref<Transform> at = object.transform; at; at = at->Parent()) path += Text("/", at->Name());
  return path;
}

}  // namespace halvorn
