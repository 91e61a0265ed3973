/*
 * Drives the game one frame at a time and owns its clocks. Other code hooks work into the stages
 * with Frame::On; Run then moves the clocks, does scenes and input, catches up on fixed steps, and
 * goes on through updates, animation, sound, layout and drawing to the clean-up. Time is what the
 * rest of the game sees of the clocks, and it shows the fixed clock while a fixed step runs. Reset
 * takes everything back to the start for another game.
 */
#include "engine/scene/Frame.h"

#include <algorithm>
#include <array>
#include <vector>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/scene/Life.h"
#include "engine/scene/Messenger.h"
#include "engine/scene/Scene.h"

namespace engine {
namespace {

// Caps what one slow frame can add: at a time scale of 1 and steps of 0.02, at most 17 fixed steps
// have to be caught up.
constexpr float kLongestFrame = 1 / 3.f;

// Doubles, so that the clocks don't lose steps in a long run; Time shows them as floats.
double gameTime, realTime, fixedTime;

std::vector<void (*)()>& Work(Frame::Stage stage) {
  // Made on first use and never deleted, so On works during static initialisation, whichever file
  // comes first.
  static auto* work = new std::array<std::vector<void (*)()>, Frame::kStages>;
  return (*work)[stage];
}

void Do(Frame::Stage stage) {
  for (void (*work)() : Work(stage)) {
    Log::Guard("Frame", nullptr, work);
  }
}

void ShowTime(double now) {
  Time::exactTime = now;
  Time::time = static_cast<float>(now);
}

void RunFixedSteps() {
  const float delta = Time::deltaTime;
  Time::inFixedStep = true;
  // Whatever stops the time stops it at once, also between two steps of a frame.
  while (Time::timeScale > 0 && Time::fixedDeltaTime > 0 &&
         fixedTime + Time::fixedDeltaTime <= gameTime + 1e-9) {
    fixedTime += Time::fixedDeltaTime;
    ShowTime(fixedTime);
    Time::deltaTime = Time::fixedDeltaTime;
    Do(Frame::kStep);
    Life::Run<Life::kFixedUpdate>();
    Do(Frame::kForces);
    Do(Frame::kPhysics);
    Routines::RunAfterFixedStep();
  }
  Time::inFixedStep = false;
  ShowTime(gameTime);
  Time::deltaTime = delta;
  // What is left over stays for the next frame. From equal clocks, a frame of 0.05 with steps of
  // 0.02 runs two steps and leaves 0.01, so stepProgress is about 0.5.
  const double since = gameTime - fixedTime;
  Time::stepProgress = Time::fixedDeltaTime > since ? float(since / Time::fixedDeltaTime) : 1;
}

}  // namespace

void Frame::On(Stage stage, void (*work)()) { Work(stage).push_back(work); }

void Frame::Run(float delta) {
  delta = std::clamp(delta, 0.f, kLongestFrame);
  ++Time::frameCount;
  realTime += delta;
  gameTime += double(delta) * Time::timeScale;
  Time::unscaledDeltaTime = delta;
  Time::unscaledTime = static_cast<float>(realTime);
  Time::deltaTime = delta * Time::timeScale;
  ShowTime(gameTime);
  // Moves a fifth of the way to the new value: from 0.02, a frame of 0.03 gives 0.022.
  Time::smoothDeltaTime += (Time::deltaTime - Time::smoothDeltaTime) * 0.2f;

  Do(kScenes);
  Do(kInput);
  RunFixedSteps();
  Life::Run<Life::kUpdate>();
  Routines::RunAfterUpdate();
  Do(kAnimation);
  Do(kParticles);
  Life::Run<Life::kLateUpdate>();
  Do(kAudio);
  Do(kLayout);
  Do(kDrawing);
  Routines::RunAtFrameEnd();
  Life::KillCondemned();
  Life::FreeDead();
}

void Frame::SendOnGUI() { Life::Run<Life::kGui>(); }

template <auto Message, class... Arguments>
static void SendToAll(MessageIndex index, Arguments... arguments) {
  // Tested again for each one, since a message to an earlier behaviour may have destroyed a later
  // one.
  for (const Ref<Behaviour>& behaviour : Object::FindObjectsOfType<Behaviour>())
    if (behaviour) Messenger::SendTo<Message>(*behaviour, index, arguments...);
}

void Frame::SetFocused(bool focused) {
  Application::isFocused = focused;
  SendToAll<&Messenger::OnApplicationFocus>(MessageIndex::OnApplicationFocus, focused);
}

void Frame::Quit() { SendToAll<&Messenger::OnApplicationQuit>(MessageIndex::OnApplicationQuit); }

void Frame::Reset() {
  Do(kOver);
  Life::KillAll();
  Scene::CloseAll();
  Do(kReset);
  ResetStatics();
  // Once more, for objects that came into being while scenes closed or the reset work ran.
  Life::KillAll();
  // Both clocks must start equal, or the first frame would have a false gap to fill with fixed
  // steps.
  gameTime = fixedTime = begin;
  realTime = realBegin;
  ShowTime(begin);
  Time::unscaledTime = static_cast<float>(realBegin);
  Time::deltaTime = Time::unscaledDeltaTime = 0;
  Time::smoothDeltaTime = Time::stepProgress = 0;
  Time::fixedDeltaTime = 0.02f;
  Time::timeScale = 1;
  Time::frameCount = 0;
}

}  // namespace engine
