#include "tests/playtest/Onlooker.h"

#include <algorithm>
#include <cstdio>

#include "engine/base/Scratch.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/effects/movers/Followers.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/pools/PooledObject.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/playtest/Surroundings.h"
#include "tests/playtest/Wanderer.h"

namespace halvorn {
namespace {

constexpr int kSettled = 4;      // frames in which something has to be seen before it can leap
constexpr float kAside = 0.15f;  // metres that one notices when the eye leaps them

/// With what it hangs on, so that one finds it.
std::string PlaceOf(const Transform& transform) {
  std::string text = NameOf(transform);
  if (const auto parent = transform.Parent()) text = NameOf(*parent) + "/" + text;
  if (const auto mark = text.find("Mark of "); mark != text.npos) return "A mark";  // of any target
  const std::string root = NameOf(*transform.Root());
  return text.starts_with(root) ? text : root + "/../" + text;
}

/// A machine goes by its own name, whichever of its parts it is.
std::string OwnerOf(const Transform& transform) {
  const auto root = transform.Root();
  return root->GetComponent<StunnableBody>() ? NameOf(*root) : PlaceOf(transform);
}

}  // namespace

float Onlooker::Path::Add(Vector3 place, float allowed) {
  constexpr float kSteady = 2.5f;  // times as far as those beside it
  const Vector3 next = place - place_;
  const float length = step_.Magnitude();
  float leap = 0;
  if (length > 0 && steps_ >= kSettled) {
    const float others = std::max({0.f, Vector3::Dot(before_, step_), Vector3::Dot(next, step_)});
    leap = length - std::max(kSteady * others / length, allowed);
  }
  before_ = step_;
  step_ = steps_++ > 0 ? next : Vector3();
  place_ = place;
  return leap;
}

std::string Onlooker::Path::Describe() const {
  const auto write = [](Vector3 step) { return Text("(", step.x, " ", step.y, " ", step.z, ")"); };
  return write(before_) + " " + write(step_);
}

void Onlooker::Watch() {
  if (!Camera::main() || Time::unscaledDeltaTime <= 0) return;
  isCovered_ = PostProcessFeedbackDriver::IsTransitioning();
  using enum InputActionId;
  for (const InputActionId key : {NavigateUp, NavigateDown, NavigateLeft, NavigateRight, Confirm})
    if (!MenuPage::IsAtRoot() && InputManager::GetButtonDown(key)) chosen_ = Time::unscaledTime;
  Scratch<std::vector<Canvas*>> canvases;
  Canvas::ListOnScreen(*canvases);
  const Rect screen{0, 0, static_cast<float>(Screen::width()),
                    static_cast<float>(Screen::height())};
  for (const Canvas* canvas : *canvases) WatchMarks(*canvas->transform, 1, screen);
  const auto player = PlayerCharacter::Instance();
  const float safe = player ? player->protectedUntil : 0;
  const bool isElsewhere = std::exchange(safe_, safe) < safe;  // put there, in a blur
  uncovered_ = isCovered_ || isElsewhere ? 0 : uncovered_ + 1;
  WatchEye();
  WatchThings();
  WatchAir();
  WatchSounds();
  constexpr int kSometimes = 5000;  // frames
  if (Time::frameCount % kSometimes == 0) ForgetTheGone();
}

void Onlooker::ForgetTheGone() {
  const auto isGone = [](const auto& entry) { return !Slots::Find(entry.second.who); };
  std::erase_if(things_, isGone);
  std::erase_if(marks_, isGone);
  std::erase_if(sounds_, [](const auto& entry) { return entry.first.second.IsLost(); });
  std::erase_if(lastPosts_, [](const auto& entry) { return entry.first.IsLost(); });
}

// ---- The world ---------------------------------------------------------------------------------

void Onlooker::WatchEye() {
  constexpr float kTurn = 25, kLens = 2;  // degrees
  constexpr float kHands = 13;            // by which those that play turn in a sixtieth of a second
  constexpr float kSpare = 1.3f;          // a wall may end a dash right after its first step
  const auto camera = Camera::main();
  const auto player = PlayerCharacter::Instance();
  const Vector3 forward = camera->transform->Forward();
  turnBefore_ = std::exchange(turn_, Vector3::Angle(std::exchange(look_, forward), forward));
  eye_ = camera->transform->Position();
  // A wall may end a dash in the frame in which it begins.
  const float dash = player && player->IsDashGliding() ? player->dashForce * 60 : 0;
  const float speed = player ? std::max(player->hub->Velocity.Get().Magnitude(), dash) : 0;
  const float before = std::exchange(speed_, speed);
  fastest_ = std::max({speed, before, std::exchange(speedBefore_, before)});
  aside_ = eyePath_.Add(eye_, fastest_ * kSpare * Time::deltaTime);
  const float turn =
      std::max(forward_.Add(forward), up_.Add(camera->transform->Up())) * Mathf::kRad2Deg;
  const float lens = lens_.Add({camera->fieldOfView, 0, 0});
  if (uncovered_ < kSettled || aside_ < kAside) aside_ = 0;
  if (uncovered_ < kSettled) return;
  const float sixtieths = std::max(1.f, Time::unscaledDeltaTime * 60);
  if (turn > std::max(kTurn, kHands * sixtieths)) Blame("The eye", "is turned by degrees", turn);
  if (lens > kLens * sixtieths) Blame("The eye", "zooms by degrees", lens);
}

/// How far it leapt in the world and in his view: what carries him does so in the world alone.
float Onlooker::LeapOf(const Renderer& renderer, const Transform* his) {
  const Matrix4x4& matrix = renderer.DrawnMatrix();
  const Transform& view = *Camera::main()->transform;
  const Transform* parent = renderer.transform->Parent().Get();
  Thing& thing = things_[&renderer];
  if (thing.who != renderer.Id() || thing.frame != Time::frameCount - 1 || thing.parent != parent ||
      (thing.pooled && thing.pooled->useCount != thing.uses)) {
    const auto shot = renderer.GetComponentInParent<Projectile>();
    const Bounds box = shot ? Bounds() : renderer.localBounds();  // it turns at once at a wall
    const auto pooled = renderer.GetComponentInParent<PooledObject>();
    thing = {.who = renderer.Id(),
             .parent = parent,
             .pooled = pooled,
             .uses = pooled ? pooled->useCount : 0,
             .shot = shot,
             .body = renderer.GetComponentInParent<Rigidbody>(),
             .low = box.Min(),
             .high = box.Max()};
  }
  thing.frame = Time::frameCount;
  const Vector3 low = matrix.MultiplyPoint3x4(thing.low);
  const Vector3 high = matrix.MultiplyPoint3x4(thing.high);
  const Vector3 seen = view.InverseTransformPoint(low);
  if (his && renderer.transform->IsChildOf(*his)) {
    // His legs don't turn with his eye, and swing on when he is stopped.
    constexpr float kSwing = 0.3f;  // of the way that he would have gone
    const float turn = renderer.transform->IsChildOf(view)
                           ? 0
                           : turnBefore_ * Mathf::kDeg2Rad * seen.Magnitude() +
                                 kSwing * fastest_ * Time::deltaTime;
    return std::max(thing.lowPath.Add(seen, turn),
                    thing.highPath.Add(view.InverseTransformPoint(high), turn));
  }
  // In a corner a shot goes three ways in as many frames, each as far as it flies. So does a
  // machine that rams him.
  constexpr float kSpare = 1.3f;
  const bool isFree = thing.body && !thing.body->IsKinematic();
  const float speed = thing.shot ? thing.shot->Velocity().Magnitude()
                      : isFree   ? thing.body->Velocity().Magnitude()
                                 : 0;
  const float flight =
      std::max(speed, std::exchange(thing.speed, speed)) * kSpare * Time::deltaTime;
  const float inView = thing.seenPath.Add(seen, flight);
  ++around_;
  aroundAside_ += inView > kAside;
  return std::min(inView,
                  std::max(thing.lowPath.Add(low, flight), thing.highPath.Add(high, flight)));
}

/// All things of a level may change places at once, and he is told so.
static bool HasChangedPlaces(const Renderer& renderer, float leap) {
  constexpr float kFar = 3;  // metres
  const auto item = leap > kFar ? renderer.GetComponentInParent<WorldItem>() : nullptr;
  return item && item->spawnPoint &&
         item->transform->Position() == item->spawnPoint->transform->Position();
}

void Onlooker::WatchThings() {
  constexpr float kFar = 50;      // metres
  constexpr float kWide = 0.1f;   // of the distance: some 6 degrees of the view
  constexpr float kNear = 0.5f;   // metres; what is nearer counts as if it were there
  constexpr float kAhead = 0.5f;  // cosine; the rest can't be seen
  constexpr float kTiny = 0.1f;   // of its size
  const auto camera = Camera::main();
  const auto player = PlayerCharacter::Instance();
  const Transform* his = player ? player->transform : nullptr;
  around_ = aroundAside_ = 0;
  for (const Renderer* renderer : Renderer::All()) {
    if (&renderer->Type() != &MeshRenderer::Info() ||
        renderer->shadowCastingMode == ShadowCastingMode::ShadowsOnly)
      continue;
    const Vector3 way = renderer->DrawnMatrix().Position() - eye_;
    if (way.SqrMagnitude() > kFar * kFar) continue;
    if (renderer->transform->LossyScale().x < kTiny) continue;  // shrinks to come up elsewhere
    const float leap = LeapOf(*renderer, his);
    const float distance = std::max(way.Magnitude(), kNear);
    if (leap < kWide * distance || uncovered_ < kSettled) continue;
    if (Vector3::Dot(way, look_) < distance * kAhead) continue;
    if (!camera->cullingMask.Contains(renderer->gameObject->layer)) continue;
    if (renderer->GetComponent<CurveStepMover>()) continue;  // runs down a line, again and again
    if (HasChangedPlaces(*renderer, leap)) continue;
    const bool isHis = his && renderer->transform->IsChildOf(*his);
    if (!isHis && Physics::Raycast(eye_, way, distance - 1, kSolidLayers)) continue;
    if (tells)
      std::printf("%8.3f s  %s, %.1f m away: %g, steps %s\n", Time::unscaledTime,
                  PlaceOf(*renderer->transform).c_str(), distance, leap,
                  things_[renderer].lowPath.Describe().c_str());
    Blame(isHis ? PlaceOf(*renderer->transform) : OwnerOf(*renderer->transform),
          isHis ? "leaps in his view by metres" : "leaps by metres", leap);
  }
  // Unless all that is round him went along.
  if (aside_ <= 0 || aroundAside_ * 2 <= around_) return;
  if (tells) {
    const auto page = MenuPage::CurrentPage();
    std::printf("%8.3f s  The eye, steps %s, before %s\n", Time::unscaledTime,
                eyePath_.Describe().c_str(), page ? NameOf(*page->transform).c_str() : "no page");
  }
  Blame("The eye", "leaps aside by metres", aside_);
}

/// Air and film. Lamps may flash.
void Onlooker::WatchAir() {
  constexpr float kLeap = 0.2f;
  const Environment& air = Environment::Active();
  const float haze = air.hazeDistance > 0 ? 50 / air.hazeDistance : 0;  // at 50 m
  const float leap = air_.Add({air.ambientIntensity, air.exposure, haze});
  if (uncovered_ >= kSettled && leap > kLeap) Blame("The air", "changes at once by", leap);
}

// ---- Over the picture --------------------------------------------------------------------------

/// What lies in a rectangle of the screen and in another.
static Rect Common(const Rect& a, const std::array<Vector3, 4>& corners) {
  const Vector2 low = Vector2::Max(a.Min(), Vector2(corners[0]));
  return Rect::MinMax(low, Vector2::Max(low, Vector2::Min(a.Max(), Vector2(corners[2]))));
}

void Onlooker::WatchMarks(const Transform& transform, float strength, const Rect& mask) {
  if (!transform.gameObject->activeSelf()) return;
  if (const auto group = transform.GetComponent<CanvasGroup>(); group && group->enabled())
    strength *= group->Alpha();
  if (strength <= 0) return;
  if (const auto graphic = transform.GetComponent<Graphic>(); graphic && graphic->enabled())
    WatchMark(*graphic, strength * graphic->color.a * graphic->Tint().a, mask);
  const auto window = transform.GetComponent<RectMask>();
  const auto place = RectTransform::Of(transform);
  const Rect seen =
      window && window->enabled() && place ? Common(mask, place->WorldCorners()) : mask;
  for (const Transform* child : transform.Children()) WatchMarks(*child, strength, seen);
}

/// One that is new, comes out of a pool again or was away has no past from which it could leap.
Onlooker::Mark& Onlooker::MarkOf(const Graphic& graphic) {
  Mark& mark = marks_[&graphic];
  if (mark.who != graphic.Id())
    mark = {.who = graphic.Id(), .pooled = graphic.GetComponentInParent<PooledObject>()};
  const int uses = mark.pooled ? mark.pooled->useCount : 0;
  if (mark.frame != Time::frameCount - 1 || mark.uses != uses)
    mark = {.who = mark.who,
            .pooled = mark.pooled,
            .uses = uses,
            .seenFrame = mark.seenFrame,
            .seenTime = mark.seenTime,
            .seenPlace = mark.seenPlace,
            .isThin = mark.isThin};
  return mark;
}

/// Seconds for which it was away, if it is back in its place so soon that it blinks; else 0.
float Onlooker::BlinkOf(Mark& mark, Vector3 low, Vector3 high, bool isFading) const {
  constexpr float kThere = 25, kThin = 6;           // pixels; signs in a list lie 30 apart
  constexpr float kBlink = 0.15f, kChoice = 0.05f;  // seconds
  // What comes up elsewhere has moved there.
  const bool wasThin = std::exchange(mark.isThin, std::min(high.x - low.x, high.y - low.y) < kThin);
  const bool isThere =
      !wasThin && Vector3::Distance(std::exchange(mark.seenPlace, low), low) < kThere;
  // What goes out softly doesn't blink: it is away from when it began to.
  const float away = Time::unscaledTime - mark.seenTime;
  if (!isFading) mark.seenTime = Time::unscaledTime;
  const int lastSeen = std::exchange(mark.seenFrame, Time::frameCount);
  const bool isBack = lastSeen > 0 && lastSeen < Time::frameCount - 1;
  // A page tells at once of whatever he goes to there.
  const bool isChosen = chosen_ > 0 && Time::unscaledTime < chosen_ + kChoice;
  return isThere && isBack && !isChosen && away < kBlink ? away : 0;
}

void Onlooker::WatchMark(const Graphic& graphic, float strength, const Rect& mask) {
  constexpr float kWay = 100, kPixels = 20;  // pixels; for a degree that the view turns
  constexpr float kSeen = 0.4f, kAll = 0.97f, kDrop = 0.25f, kRise = 0.01f;  // of its strength
  constexpr float kFaint = 0.15f;
  constexpr float kFading = 1;  // of its strength in a second; far ones are fainter
  const auto rectangle = RectTransform::Of(graphic);
  if (!rectangle) return;
  const auto corners = rectangle->WorldCorners();
  const Vector3 &low = corners[0], &high = corners[2];
  if (low.x >= high.x || low.y >= high.y) return;  // nothing of it is seen
  if (strength > kAll && low.x < 1 && low.y < 1 && high.x > Screen::width() - 1 &&
      high.y > Screen::height() - 1)
    isCovered_ = true;

  Mark& mark = MarkOf(graphic);
  const Vector2 seen = Common(mask, corners).Size();
  if (seen.x <= 0 || seen.y <= 0) {  // it has left the page
    mark.frame = mark.seenFrame = 0;
    return;
  }
  mark.frame = Time::frameCount;
  // Bars and texts grow to one side; what leaps does so with all corners.
  const float way = std::min(mark.low.Add(low), mark.high.Add(high));
  const auto [first, second, third] = mark.strengths;
  const bool dips = second > first + kRise && third < second - kDrop && strength > third + kRise;
  mark.strengths = {second, third, strength};
  if (strength < kSeen) {  // grown faint, it is still there
    if (strength > kFaint && mark.seenFrame == Time::frameCount - 1) ++mark.seenFrame;
    return;
  }
  const bool isFading = third - strength > kFading * Time::unscaledDeltaTime;
  const float away = BlinkOf(mark, low, high, isFading);
  const auto blame = [&](const char* what, float amount) {
    if (std::exchange(markFrames_[what], Time::frameCount) == Time::frameCount) return;
    Blame(PlaceOf(*graphic.transform), what, amount);  // what hangs on it does the same
  };
  const float turn = std::max(turn_, turnBefore_);
  if (way > kWay + turn * kPixels && uncovered_ > 0) blame("leaps by pixels", way);
  if (dips) blame("fades twice and drops by", second - third);
  if (away > 0) blame("blinks and is away for seconds", away);
}

// ---- Sounds ------------------------------------------------------------------------------------

/// A quick weapon rattles: it sounds again as soon as it did before.
void Onlooker::WatchSounds() {
  constexpr float kApart = 0.03f;  // seconds
  constexpr float kSteady = 4;     // times as long as the pause before
  const float now = Time::unscaledTime;
  for (const SoundCapture::Post& post : posts_.Posts()) {
    const auto [entry, isNew] = sounds_.try_emplace({post.event, post.on}, Sound{now});
    Sound& sound = entry->second;
    const float since = now - std::exchange(sound.begin, now);
    const float pause = std::exchange(sound.pause, since);
    // Something else there may have ended it, such as the trigger that was let go of.
    const bool isNext = std::exchange(lastPosts_[post.on], post.event) == post.event;
    const bool rattles = !isNext || (since > 0 && pause < since * kSteady);
    if (!isNew && since < kApart && !rattles && SoundEngine::IsPlaying(post.event, post.on))
      Blame(Text(post.event, " on ", post.on ? PlaceOf(*post.on->transform) : "nothing"),
            "begins twice within seconds", since);
  }
  posts_.Clear();
}

// ---- What he tells -----------------------------------------------------------------------------

void Onlooker::Blame(const std::string& who, const char* what, float amount) {
  Leap& leap = leaps_[who + ' ' + what];
  if (std::exchange(leap.frame, Time::frameCount) == Time::frameCount) return;
  if (tells) std::printf("%8.3f s  %s %s: %g\n", Time::unscaledTime, who.c_str(), what, amount);
  if (leap.times++ > 0 && amount <= leap.worst) return;
  leap.worst = amount;
  const auto room = LevelManager::Instance() ? RoomAt(eye_) : nullptr;
  leap.where = Text(Time::unscaledTime, " s, ", room ? NameOf(*room) : "outside");
}

std::vector<Onlooker::Leap> Onlooker::Leaps() const {
  std::vector<Leap> leaps;
  for (const auto& [what, leap] : leaps_) {
    leaps.push_back(leap);
    leaps.back().what = what;
  }
  std::ranges::stable_sort(leaps, std::ranges::greater(), &Leap::times);
  return leaps;
}

}  // namespace halvorn
