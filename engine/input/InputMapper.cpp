/*
 * Keeps a list of mappers that wait for input and lets them look for a pressed element once a
 * frame. Start puts a mapper on the list; UpdateAll calls Update, which hands the first allowed
 * one of Candidates to Bind. A mapper leaves the list before Mapped, Stopped or TimedOut is told,
 * so a listener may call Start again at once.
 */
#include "engine/input/InputMapper.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/input/Devices.h"
#include "engine/input/InputKit.h"

namespace engine {
namespace {

Static<std::vector<Ref<InputMapper>>> listening;
constexpr float kMouseStroke = 10;  // pixels in a frame that are meant as a choice

}  // namespace

void InputMapper::Start(const Context& context) {
  // Leaving the list first keeps a mapper from standing in it twice. One that was still waiting
  // tells Stopped, even when the new context then fails.
  Stop();
  if (!context.map || !InputKit::FindAction(context.actionId)) {
    Failed("There is no such action or no such controller to bind");
    return;
  }
  context_ = context;
  startTime_ = Time::unscaledTime;
  listening->push_back(this);
}

bool InputMapper::IsListening() const {
  return std::find(listening->begin(), listening->end(), Ref<InputMapper>::From(Id())) !=
         listening->end();
}

void InputMapper::Stop() {
  if (std::erase(*listening, Ref<InputMapper>(this))) Stopped();
}

void InputMapper::UpdateAll() {
  // Runs over a copy, since listeners may start or stop mappers and so change the list;
  // IsListening skips those stopped meanwhile.
  const std::vector<Ref<InputMapper>> all = *listening;
  for (InputMapper& mapper : Alive(all))
    if (mapper.IsListening()) mapper.Update();
  std::erase(*listening, nullptr);
}

void InputMapper::Update() {
  if (!context_.map) return Stop();
  // Input comes before the time limit, so a press in the very frame that would time out is still
  // bound.
  for (const Candidate& candidate : Candidates())
    if (!isElementAllowed || isElementAllowed(candidate)) return Bind(candidate);
  if (timeOut <= 0 || Time::unscaledTime - startTime_ < timeOut) return;
  std::erase(*listening, Ref<InputMapper>(this));
  TimedOut();
}

std::vector<InputMapper::Candidate> InputMapper::Candidates() const {
  const bool wantsAxis = context_.side == AxisRange::Full &&
                         InputKit::FindAction(context_.actionId)->type == InputActionType::Axis;
  std::vector<Candidate> candidates;
  for (Ref<Controller> controller : InputKit::Controllers()) {
    if (controller->kind != context_.map->kind) continue;
    for (InputElement element : controller->PressedElements()) {
      if (element.id == kMouseX || element.id == kMouseY) {
        if (element.id == kMouseX ? ignoreMouseX : ignoreMouseY) continue;
        if (controller->Read(element).value < kMouseStroke) continue;
      }
      if (wantsAxis) {
        // Which half was moved doesn't matter when a whole axis is wanted. What has no named
        // whole, such as a key, passes only with allowButtonsOnFullAxis.
        const InputElement whole{element.id, AxisRange::Full, true};
        const bool hasWhole = element.isAxis && !whole.Name(controller->kind).empty();
        if (hasWhole) element = whole;
        if (!hasWhole && !allowButtonsOnFullAxis) continue;
      }
      candidates.push_back({controller, element, std::string(element.Name(controller->kind))});
    }
  }
  return candidates;
}

void InputMapper::Bind(const Candidate& candidate) {
  Conflict conflict;
  // Ranges clash when they are equal or one is Full, so the two halves of an axis may serve two
  // actions. The binding to be replaced is no conflict.
  for (Ref<ElementMap> other : context_.map->ElementMaps())
    if (other != context_.replaced && other->element.id == candidate.element.id &&
        (other->element.range == candidate.element.range ||
         other->element.range == AxisRange::Full || candidate.element.range == AxisRange::Full))
      conflict.others.push_back(other);
  if (!conflict.others.empty()) ConflictFound(conflict);
  if (conflict.response == Conflict::Cancel) return Stop();
  if (conflict.response == Conflict::Replace)
    for (ElementMap& other : Alive(conflict.others)) context_.map->Delete(other.id);

  std::erase(*listening, Ref<InputMapper>(this));
  Mapped(context_.map->Add(*InputKit::FindAction(context_.actionId), context_.side,
                           candidate.element, context_.replaced));
}

}  // namespace engine
