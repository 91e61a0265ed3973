#pragma once

#include <algorithm>

#include "engine/base/Color.h"
#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Texture;
}

namespace halvorn {

class PlayerEventHub;

/// Marks where a shot would go: a point in a ring. Ink behind both keeps them readable before light
/// and dark.
class CrosshairOverlay : public Behaviour {
 public:
  Ref<Texture> crosshairTexture;  ///< in place of point and ring; none for these
  Color ink = Color::Black;
  float size = 30;              ///< of the ring, in pixels of a picture 1080 high
  bool hideWhileAiming = true;  ///< in first person
  bool hideWhileDead = true;
  bool crosshairHidden = false;  ///< by the player

  /// As it should be in each new frame, until something that it points at dyes it.
  static inline Static<Color> crosshairColor{Color(1, 0.953f, 0.816f)};
  static void ResetColor() { crosshairColor = Color(1, 0.953f, 0.816f); }

  /// Something else that he sees by, in the middle of the picture; `size` is a part of its own.
  static void DrawCentered(Ref<Texture> texture, float size);

  /// He has hurt somebody: the ring beats once, and harder if that has killed him.
  static void Answer(bool isKill);
  /// In this frame his shots may go so many degrees astray: the ring is as wide as that.
  static void Widen(float degrees) { stray_ = std::max(*stray_, degrees); }
  /// He is about to hurt himself, if he pulls or as he lands: a red ring lies round the first.
  static void Warn() { warns_ = true; }

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnGUI() override;

 private:
  /// How much wider the ring is now, of its size.
  static float Beat();
  void DrawTexture(float seen) const;

  static inline Static<float> answerTime_{-1e9f};  ///< game time
  static inline Static<bool> answersKill_;
  static inline Static<float> stray_;  ///< degrees
  static inline Static<bool> warns_;
  Ref<PlayerEventHub> hub_;
  float hiddenAt_ = -1;  ///< when it last was, in real seconds

  TYPE(CrosshairOverlay, Behaviour)
};

}  // namespace halvorn
