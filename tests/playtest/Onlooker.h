#pragma once

#include <array>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Mathf.h"
#include "engine/base/Shapes.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace engine {
class Graphic;
class Renderer;
class Rigidbody;
class Transform;
}  // namespace engine

namespace halvorn {

class PooledObject;
class Projectile;

/// Looks through the player's eye, frame by frame, and tells what leaps: the eye itself, things and
/// weapons in view, what lies over the picture, the air, and sounds that begin twice.
///
/// Whatever moves goes about as far in a frame as in the one before or after it, be it ever so
/// fast. A leap is a step that neither of them explains, so nobody has to know how fast things are.
class Onlooker {
 public:
  struct Leap {
    std::string what;
    int times = 0;
    float worst = 0;
    std::string where;  ///< the worst was
    int frame = 0;      ///< of the last one
  };

  void Watch();  ///< after each frame
  /// Most frequent first.
  std::vector<Leap> Leaps() const;

  bool tells = false;  ///< says each at once

 private:
  /// Where something was in the last frames.
  class Path {
   public:
    /// Adds where it is now. Tells how far the step before leapt, beyond what others explain or
    /// what is allowed.
    float Add(Vector3 place, float allowed = 0);
    std::string Describe() const;  ///< its last steps, in metres

   private:
    Vector3 place_, step_, before_;
    int steps_ = 0;
  };
  /// A thing, by two corners that move, turn and grow with it.
  struct Thing {
    Handle who{};  ///< another may come up at its address
    int frame = 0;
    const Transform* parent = nullptr;
    Ref<PooledObject> pooled;  ///< out of a pool it begins anew
    int uses = 0;
    Ref<Projectile> shot;  ///< that it belongs to
    Ref<Rigidbody> body;   ///< that carries it
    float speed = 0;       ///< of either, in the last frame
    Vector3 low, high;
    Path lowPath{}, highPath{};  ///< in the world; in his view, what is his
    Path seenPath{};             ///< in his view
  };
  /// Something flat that a canvas shows.
  struct Mark {
    Handle who{};
    Ref<PooledObject> pooled{};  ///< out of a pool it tells of something else
    int uses = 0;
    int frame = 0;
    int seenFrame = 0;    ///< the last one in which it could be seen
    float seenTime = 0;   ///< the same in real seconds, before it began to fade
    Vector3 seenPlace{};  ///< of its lower corner then
    bool isThin = false;  ///< a bar that has run out
    Path low{}, high{};   ///< its corners, in pixels
    std::array<float, 3> strengths{};
  };

  /// Something that sounds somewhere.
  struct Sound {
    float begin = 0;                 ///< real time of the last one
    float pause = Mathf::kInfinity;  ///< seconds before that
  };

  void WatchEye();
  void WatchThings();
  float LeapOf(const Renderer& renderer, const Transform* his);
  void WatchMarks(const Transform& transform, float strength, const Rect& mask);
  void WatchMark(const Graphic& graphic, float strength, const Rect& mask);
  Mark& MarkOf(const Graphic& graphic);
  float BlinkOf(Mark& mark, Vector3 low, Vector3 high, bool isFading) const;
  void WatchAir();
  void WatchSounds();
  void ForgetTheGone();
  void Blame(const std::string& who, const char* what, float amount);

  Vector3 eye_, look_;  ///< where it is, and its direction
  Path eyePath_, forward_, up_, lens_, air_;
  float speed_ = 0, speedBefore_ = 0;  ///< his own, in the last two frames
  float fastest_ = 0;                  ///< of those and this one
  float aside_ = 0;                    ///< metres that the eye leapt
  float turn_ = 0;                     ///< degrees that the view turned in this frame
  float turnBefore_ = 0;               ///< and in the last one
  int around_ = 0, aroundAside_ = 0;   ///< things near him, and those that leapt in his view
  bool isCovered_ = false;
  int uncovered_ = 0;  ///< for how many frames the world has been seen
  std::unordered_map<const Renderer*, Thing> things_;
  std::unordered_map<const Graphic*, Mark> marks_;
  std::map<std::string_view, int> markFrames_;  ///< in which one did so last
  float chosen_ = 0;  ///< real time at which he pressed something on a page
  float safe_ = 0;    ///< game time until which nothing hurts him, since he was put elsewhere
  std::map<std::pair<std::string, Ref<GameObject>>, Sound> sounds_;
  std::map<Ref<GameObject>, std::string> lastPosts_;
  SoundCapture posts_;
  std::map<std::string, Leap> leaps_;
};

}  // namespace halvorn
