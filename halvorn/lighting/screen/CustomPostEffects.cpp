/*
 * Describes the fields of the picture effects and gives some of them renderers that compute extra
 * shader values. The AT_START lines at the end tie settings to renderers; a renderer's Prepare
 * then reads its settings through Own and fills the material. Clocks, random strengths and kept
 * pictures live in the renderers and carry over from frame to frame, while the random countdown
 * lives in the settings.
 */
#include "halvorn/lighting/screen/CustomPostEffects.h"

#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(CustomPostEffect01, FIELDS(overlay, strength))
DESCRIBE(CustomPostEffect02, FIELDS(closing, amount, mask))
DESCRIBE(CustomPostEffect03, FIELDS(pull, speed, rings, mask))
DESCRIBE(CustomPostEffect04, FIELDS(edgesOnly, amount, clearMiddle, light, colour, tones, mask))
DESCRIBE(CustomPostEffect05,
         FIELDS(edgesOnly, amount, closing, ember, parting, clearMiddle, beat, mask))
DESCRIBE(CustomPostEffect06, FIELDS(across, up, mask))
DESCRIBE(CustomPostEffect07, FIELDS(across, up, mask))
DESCRIBE(CustomPostEffect08, FIELDS(edgesOnly, amount, distance, doubles, clearMiddle, mask))
DESCRIBE(CustomPostEffect09,
         FIELDS(edgesOnly, red, green, blue, saturation, brightness, clearMiddle, mask))
DESCRIBE(CustomPostEffect10, FIELDS(edgesOnly, amount, coils, speed, clearMiddle, mask))
DESCRIBE(CustomPostEffect11, FIELDS(pattern, edgesOnly, amount, drift, breath, tiles, clearMiddle))
DESCRIBE(CustomPostEffect12, FIELDS(edgesOnly, amount, stripes, speed, clearMiddle, mask))
DESCRIBE(CustomPostEffect13, FIELDS(softness, dots, smear, roughness, contrast))
DESCRIBE(CustomPostEffect14,
         FIELDS(amount, joint, relief, unevenness, shimmer, customResolution, resolution, mask))
DESCRIBE(CustomPostEffect15,
         FIELDS(upright, parting, speed, mode, interval, slip, bands, share, glow, realTime, mask))
DESCRIBE(CustomPostEffect16, FIELDS(mode, interval, failing, speed, paleness, edge, realTime, mask))
DESCRIBE(CustomPostEffect17, FIELDS(length, speed, strength, realTime, mask))
DESCRIBE(CustomPostEffect18, FIELDS(waves, strength, speed, depth, glints, realTime, mask))
DESCRIBE(CustomPostEffect19, FIELDS(amount, threshold, softness, reversed, mask))
DESCRIBE(CustomPostEffect20, FIELDS(hashX, hashScale, hashY, size, slip, strength, amount, speed,
                                    paleness, offset, mask))
DESCRIBE(CustomPostEffect21, FIELDS(refreshRate, strength, scale, holdThreshold, mask))
DESCRIBE(CustomPostEffect22, FIELDS(width, strength, bend, warmth, mask))

namespace {

void SetKeyword(Material& sheet, std::string_view word, bool on) {
  on ? sheet.EnableKeyword(word) : sheet.DisableKeyword(word);
}

/// Seconds of game or real time that come again and again.
class Clock {
 public:
  explicit Clock(float start) : seconds_(start) {}
  float Advance(bool realTime) {
    seconds_ += realTime ? Time::unscaledDeltaTime : Time::deltaTime;
    // It goes back to 0 even if it started at another value, so a start of 1 holds for the first
    // round only.
    if (seconds_ > 100) seconds_ = 0;
    return seconds_;
  }

 private:
  float seconds_;
};

template <class Settings>
struct Sheet : PostProcessSheetRenderer {
  // The cast isn't checked: a renderer must be registered for the same settings type that it is
  // built on.
  Settings& Own() { return static_cast<Settings&>(*settings); }
};

/// A strength that chance sets anew; a larger one also lasts longer.
template <class Settings>
struct RandomSheet : Sheet<Settings> {
  float amount = 0;

  void SetStrength(Material& sheet, float steady) {
    Settings& own = this->Own();
    if (own.mode == EffectMode::Random) {
      // This runs on game time, whatever realTime says; that flag is only handed to the shader.
      own.countdown -= Time::deltaTime;
      if (own.countdown <= 0)
        own.countdown = amount = Looks::Chance().Range(own.interval.value.x, own.interval.value.y);
    } else {
      // In the other modes the given strength is taken over each time, so changes to the setting
      // show at once.
      amount = steady;
    }
    sheet.SetFloat("current", amount);
    sheet.SetFloat("realTime", own.realTime ? 1 : 0);
    SetKeyword(sheet, "WAVES", own.mode == EffectMode::Waves);
  }
};

struct CustomPostEffect11Renderer : Sheet<CustomPostEffect11> {
  bool isTold = false;  ///< that there is nothing to show

  void Render(PostProcessContext& context) override {
    if (Own().pattern.value) return Sheet::Render(context);
    // The exchange returns the old flag, so the message comes once for each renderer, however many
    // frames lack a texture.
    if (!std::exchange(isTold, true)) Log::Info("The pattern over the picture has no texture");
  }
};

struct CustomPostEffect14Renderer : Sheet<CustomPostEffect14> {
  int Prepare(PostProcessContext& /*context*/, Material& sheet) override {
    const Vector2 screen(static_cast<float>(Screen::width()), static_cast<float>(Screen::height()));
    Vector2 size = screen;
    if (Own().customResolution) {
      size = Own().resolution;
      // At 16:9 the factor is 1; at 2560 by 1080 it is 4/3, so 300 across become 400. The division
      // starts with a float and runs from left to right; in brackets, 9 / 16 would be a whole
      // number, 0.
      size.x *= screen.x / screen.y * 9 / 16;  // stones stay as wide
    }
    sheet.SetVector("pixels", {size.x, size.y, 0, 0});
    return 0;
  }
};

struct CustomPostEffect15Renderer : RandomSheet<CustomPostEffect15> {
  int Prepare(PostProcessContext& /*context*/, Material& sheet) override {
    SetStrength(sheet, Own().slip);
    SetKeyword(sheet, "PARTING", Own().parting == 1);
    // Only an upright of exactly 1 gives 0; any other value gives 1.
    return Own().upright == 1 ? 0 : 1;
  }
};

struct CustomPostEffect16Renderer : RandomSheet<CustomPostEffect16> {
  int Prepare(PostProcessContext& /*context*/, Material& sheet) override {
    SetStrength(sheet, Own().failing);
    return 0;
  }
};

/// Their speed changes how far they have come, not where they begin.
template <class Settings>
struct ScrollingSheet : Sheet<Settings> {
  Clock clock{1};
  int Prepare(PostProcessContext& /*context*/, Material& sheet) override {
    // The product is taken anew from the whole clock time: with a speed of 2 and the clock at 3 it
    // is 6, and it drops back to 0 with the clock.
    sheet.SetFloat("scrolled", this->Own().speed * clock.Advance(this->Own().realTime));
    return 0;
  }
};

struct CustomPostEffect20Renderer : Sheet<CustomPostEffect20> {
  Clock clock{0};
  int Prepare(PostProcessContext& /*context*/, Material& sheet) override {
    // This clock follows game time, so it stands still when that does.
    sheet.SetFloat("seconds", clock.Advance(false));
    return 0;
  }
};

// Mixes the picture with random streaks and with one of two copies of earlier pictures. Prepare
// advances a real-time clock, drops stale copies, renews streaks and copies when their ticks come,
// and then hands the chosen ones to the shader. The renderer owns its textures and destroys them
// at its end.
class CustomPostEffect21Renderer : public Sheet<CustomPostEffect21> {
 public:
  ~CustomPostEffect21Renderer() override {
    for (Frozen& copy : copies_) Object::Destroy(Ref<Object>(copy.picture));
    Object::Destroy(Ref<Object>(noise_));
  }

 protected:
  int Prepare(PostProcessContext& context, Material& sheet) override {
    // What it saw the last time may have been another hall.
    if (Time::frameCount > std::exchange(lastFrame_, Time::frameCount) + 1)
      for (Frozen& copy : copies_) copy.isTaken = false;
    // It lives in sixtieths of a second, so that it flickers as often at any frame rate.
    const int before = tick_;
    tick_ = static_cast<int>(clock_.Advance(true) * 60);
    // The first call must make the streaks, as the shader needs a texture. Later each new tick
    // draws by chance: a refreshRate of 0 asks for more than 0.9, one of 1 for more than 0.5.
    if (!noise_ ||
        (tick_ != before && Looks::Chance().value() > Mathf::Lerp(0.9f, 0.5f, Own().refreshRate)))
      RefreshNoise();
    // Comparing whole quotients also catches a multiple that a slow frame has jumped over: from
    // tick 12 to 14 the quotient goes from 0 to 1. The first copy is renewed about every 0.22 s,
    // the second about every 1.2 s.
    Freeze(copies_[0], tick_ / 13 != before / 13, context);
    Freeze(copies_[1], tick_ / 73 != before / 73, context);
    if (tick_ != before) showsNewer_ = Looks::Chance().value() > 0.5f;
    // The second copy is chosen only if it has been taken. The first is the fallback even when it
    // is empty, which is why hasEarlier tells the shader whether to count on it.
    const Frozen& chosen = copies_[showsNewer_ || !copies_[1].isTaken ? 0 : 1];
    sheet.SetTexture("pattern", noise_);
    sheet.SetTexture("earlier", chosen.picture);
    sheet.SetFloat("hasEarlier", chosen.isTaken ? 1 : 0);
    return 0;
  }

 private:
  struct Frozen {
    Ref<RenderTexture> picture;
    bool isTaken = false;
  };

  static void Freeze(Frozen& copy, bool isTime, PostProcessContext& context) {
    // The texture is made before any copy is due, so that there is one to hand over.
    if (!copy.picture) copy.picture = new RenderTexture(context.width, context.height);
    if (copy.picture->width() != context.width || copy.picture->height() != context.height) {
      copy.picture->SetSize(context.width, context.height);
      // A copy of the old size is no longer valid, and the shader does without it until the next
      // one is due.
      copy.isTaken = false;
    }
    if (!isTime) return;
    context.BlitFullscreenTriangle(context.source, copy.picture);
    copy.isTaken = true;
  }

  /// Streaks of one colour each, which go on from row to row.
  void RefreshNoise() {
    const int width = std::max(static_cast<int>(64 * Own().scale), 1);
    const int height = std::max(static_cast<int>(62 * Own().scale), 1);
    if (!noise_ || noise_->width() != width) {
      Object::Destroy(Ref<Object>(noise_));
      noise_ = new Texture2D(width, height);
      noise_->filterMode = FilterMode::Point;
      noise_->wrapMode = TextureWrapMode::Clamp;
    }
    std::vector<Color32> pixels(static_cast<std::size_t>(width * height));
    Color32 colour = RandomColour();
    for (Color32& pixel : pixels) {
      // At a threshold of 0.9 about one pixel in ten starts a new colour, so higher values give
      // longer streaks.
      if (Looks::Chance().value() > Own().holdThreshold) colour = RandomColour();
      pixel = colour;
    }
    noise_->SetPixels32(std::move(pixels));
    noise_->Apply();
  }
  static Color RandomColour() {
    const float r = Looks::Chance().value(), g = Looks::Chance().value(),
                b = Looks::Chance().value();
    return {r, g, b, Looks::Chance().value()};
  }

  Frozen copies_[2];
  Ref<Texture2D> noise_;
  Clock clock_{0};
  int tick_ = 0, lastFrame_ = 0;
  bool showsNewer_ = true;  ///< the copy that is made more often
};

AT_START(PostProcessEffectRenderer::For<CustomPostEffect11, CustomPostEffect11Renderer>());
AT_START(PostProcessEffectRenderer::For<CustomPostEffect14, CustomPostEffect14Renderer>());
AT_START(PostProcessEffectRenderer::For<CustomPostEffect15, CustomPostEffect15Renderer>());
AT_START(PostProcessEffectRenderer::For<CustomPostEffect16, CustomPostEffect16Renderer>());
AT_START(PostProcessEffectRenderer::For<CustomPostEffect17, ScrollingSheet<CustomPostEffect17>>());
AT_START(PostProcessEffectRenderer::For<CustomPostEffect18, ScrollingSheet<CustomPostEffect18>>());
AT_START(PostProcessEffectRenderer::For<CustomPostEffect20, CustomPostEffect20Renderer>());
AT_START(PostProcessEffectRenderer::For<CustomPostEffect21, CustomPostEffect21Renderer>());

}  // namespace
}  // namespace halvorn
