/*
 * Keeps the pixels of flat and solid textures, paints those that are only described, and hands out
 * render targets. A Texture2D loaded without pixels is merely marked as due; the first call of
 * Pixels32 then runs Paint, which lays one Brush for each layer over every row, from the bottom
 * up. Functions that read or change pixels call Pixels32 first, so that painting can't come after
 * them. A Texture3D without pixels is filled with noise while loading, and the result is shared
 * through a table. Render textures have just their measures here, and temporary ones go round
 * through a pool.
 */
#include "engine/graphics/surfaces/Texture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/surfaces/MeshPicture.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(FilterMode, Point, Bilinear, Trilinear)
ENUM(TextureWrapMode, Repeat, Clamp, Mirror)
ENUM(TextureFormat, RGBA32, RGBAHalf, Alpha8)
ENUM(RenderTextureFormat, Default, Depth, ARGBHalf, DefaultHDR, RGHalf, RFloat, R8)
ENUM(TextureLayer::Pattern, Fill, Linear, Radial, Noise, Checker, Stripes, Ring, Picture, Outline)
RECORD(TextureLayer, pattern, colors, scale, angle, center, radius, octaves, seed, strength, mesh,
       turn)
DESCRIBE(Texture, FIELDS(filterMode, wrapMode, anisoLevel))
DESCRIBE(Texture2D, FIELDS(size_, layers_, format_, pixels_, halfPixels_))
DESCRIBE(Texture3D, FIELDS(size_, cells_, octaves_, pixels_))
DESCRIBE(RenderTexture, FIELDS(size_, depthBits_, format_))

namespace {

AT_START(Resources::Keep<Texture2D>("shared", "texture"));
AT_START(Resources::Keep<Texture3D>("shared", "texture3d"));
AT_START(Resources::Keep<RenderTexture>("shared", "target"));

// The last index of a picture this large is 67108863, so x + y * width still fits an int.
constexpr int kLargest = 8192;

/// A fixed scatter of 0 to 1 over whole numbers.
float Scatter(int x, int y, int z, int seed) {
  // Unsigned, so that negative places and overflowing products wrap in a defined way.
  std::uint32_t bits =
      static_cast<std::uint32_t>(x) * 0x9E3779B1u ^ static_cast<std::uint32_t>(y) * 0x85EBCA77u ^
      static_cast<std::uint32_t>(z) * 0xC2B2AE3Du ^ static_cast<std::uint32_t>(seed) * 0x27D4EB2Fu;
  bits = (bits ^ bits >> 15) * 0x2C1B3C6Du;
  bits = (bits ^ bits >> 12) * 0x297A2D39u;
  // The upper 24 bits fit a float exactly, so the result reaches 0 but stays below 1.
  return static_cast<float>(bits >> 8) / 16777216.0f;
}

/// Smooth noise of 0 to 1 that repeats after `cells`.
float SmoothNoise(Vector3 at, int cells, int seed) {
  const Vector3 low{std::floor(at.x), std::floor(at.y), std::floor(at.z)};
  const auto ease = [](float t) { return Mathf::SmoothStep(0, 1, t); };
  const float t[3] = {ease(at.x - low.x), ease(at.y - low.y), ease(at.z - low.z)};
  float sum = 0;
  // The eight corners of the cell around the point are mixed by nearness. Their weights add up to
  // 1, which keeps the sum within the range of Scatter.
  for (int corner = 0; corner < 8; ++corner) {
    const int step[3] = {corner & 1, corner >> 1 & 1, corner >> 2};
    float weight = 1;
    for (int axis = 0; axis < 3; ++axis) weight *= step[axis] ? t[axis] : 1 - t[axis];
    // On a whole coordinate half of the corners weigh nothing and needn't be scattered.
    if (weight == 0) continue;
    // Makes the far edge meet the near one: with 4 cells, place 3 and next 1 give 0, and place -1
    // gives 3. The second % is needed because the first leaves negatives negative.
    const auto wrap = [cells](float place, int next) {
      return ((static_cast<int>(place) + next) % cells + cells) % cells;
    };
    sum += weight * Scatter(wrap(low.x, step[0]), wrap(low.y, step[1]), wrap(low.z, step[2]), seed);
  }
  return sum;
}

/// Several layers of it, each finer and weaker. `at` runs from 0 to 1.
float Noise(Vector3 at, int cells, int octaves, int seed) {
  float sum = 0, weight = 0;
  // Cells double while shares halve: 4 cells and 3 octaves use 4, 8 and 16 cells with shares 1,
  // 0.5 and 0.25, and dividing by 1.75 brings the sum back to 0 to 1. Whole cells in each octave
  // let the mix repeat after 1. The limits keep the shift small, at most 4096 * 128.
  for (int octave = 0; octave < std::clamp(octaves, 1, 8); ++octave) {
    const int fine = std::clamp(cells, 1, 4096) << octave;
    const float share = 1 / static_cast<float>(1 << octave);
    sum += share * SmoothNoise(at * static_cast<float>(fine), fine, seed + octave);
    weight += share;
  }
  return sum / weight;
}

// Spreads the colours evenly over 0 to 1. With three of them, t = 0.75 gives place 1.5, half way
// from the second to the third; at t = 1 both indices are the last. An empty list has to leave
// first, as its size less one would wrap around.
Color Ramp(const std::vector<Color>& colors, float t) {
  if (colors.empty()) return Color::White;
  const float place = Mathf::Clamp01(t) * static_cast<float>(colors.size() - 1);
  const auto index = std::min(static_cast<std::size_t>(place), colors.size() - 1);
  return Color::Lerp(colors[index], colors[std::min(index + 1, colors.size() - 1)],
                     place - static_cast<float>(index));
}

/// Puts one coat onto a picture.
class Brush {
 public:
  // The layer is kept by reference and must outlive the brush. Noise needs whole cells to repeat,
  // so a scale of 2.7 counts as 2 there, while other patterns use it as it is.
  Brush(const TextureLayer& layer, int width, int height)
      : layer_(layer),
        cos_(std::cos(layer.angle * Mathf::kDeg2Rad)),
        sin_(std::sin(layer.angle * Mathf::kDeg2Rad)),
        cells_(static_cast<int>(Mathf::Clamp(layer.scale, 1.0f, 4096.0f))),
        width_(static_cast<float>(width)),
        height_(static_cast<float>(height)) {
    if (const Ref<Mesh> mesh = Resources::Load<Mesh>(layer.mesh))
      picture_.emplace(*mesh, layer.turn, width, height);
    // Pixels from first up to but without end may change. An area from 0.25 to 0.75 on 64 pixels
    // gives 16 to 49: rather one too many than a cut edge. An area beside the picture gives an
    // empty range.
    const auto first = [](float low) { return Mathf::Max(static_cast<int>(low), 0); };
    const auto end = [](float high, int size) {
      return high < static_cast<float>(size) ? static_cast<int>(high) + 1 : size;
    };
    const Rect area = Area();
    left_ = first(area.x * width_);
    right_ = end(area.Max().x * width_, width);
    bottom_ = first(area.y * height_);
    top_ = end(area.Max().y * height_, height);
  }

  /// One row, from the bottom; only where it leaves a trace.
  void Paint(std::vector<Color>& row, int y) {
    if (y < bottom_ || y >= top_) return;
    // Coat asks the picture for x alone, so the row must be set before.
    if (picture_) picture_->BeginRow(y);
    for (int x = left_; x < right_; ++x) {
      // Measured at the middle of the pixel: the first of four lies at 0.125.
      const Color coat = Coat(
          x, {(static_cast<float>(x) + 0.5f) / width_, (static_cast<float>(y) + 0.5f) / height_});
      Color& color = row[static_cast<std::size_t>(x)];
      // Lays the coat over what is there, with colours not multiplied by alpha. A cover of 0.5
      // over an alpha of 0.5 gives 0.75 and goes two thirds of the way to the coat. On clear
      // ground the coat's colour is taken whole, so the ground doesn't tint it. Where both are
      // clear, the check avoids dividing by zero.
      const float cover = coat.a * layer_.strength;
      const float alpha = cover + color.a * (1 - cover);
      color = Color::Lerp(color, coat, alpha > 0 ? cover / alpha : 0).WithAlpha(alpha);
    }
  }

 private:
  // A radial layer whose last colour is clear leaves no trace beyond its radius, so only the
  // square around it is visited: centre 0.5 and radius 0.25 give 0.25 to 0.75. If the last colour
  // isn't clear, it fills everything outside and needs the whole picture.
  Rect Area() const {
    const bool fades = !layer_.colors.empty() && layer_.colors.back().a == 0;
    if (layer_.pattern != TextureLayer::Radial || !fades) return {0, 0, 1, 1};
    const Vector2 reach{layer_.radius, layer_.radius};
    return {layer_.center - reach, reach * 2};
  }

  Color Coat(int x, Vector2 uv) const {
    const Vector2 way = uv - layer_.center;
    // Along and across are axes turned by the angle around the centre, which itself lies at 0.5 on
    // both.
    const auto along = [&] { return way.x * cos_ + way.y * sin_ + 0.5f; };
    const auto across = [&] { return way.y * cos_ - way.x * sin_ + 0.5f; };
    const auto distance = [&] { return way.Magnitude() / std::max(layer_.radius, 1e-4f); };
    const auto cell = [&](float place) { return std::floor(place * layer_.scale); };
    switch (layer_.pattern) {
      case TextureLayer::Fill:
        return Ramp(layer_.colors, 0);
      case TextureLayer::Linear:
        return Ramp(layer_.colors, Mathf::Repeat(along() * layer_.scale, 1));
      case TextureLayer::Radial:
        return Ramp(layer_.colors, distance());
      case TextureLayer::Noise:
        return Ramp(layer_.colors, Noise(Vector3(uv), cells_, layer_.octaves, layer_.seed));
      case TextureLayer::Checker:
        // Cells 2 and 3 add up to 5, which Repeat brings to 1; neighbours differ by one and so
        // alternate. Only the first and last colours are ever met.
        return Ramp(layer_.colors, Mathf::Repeat(cell(along()) + cell(across()), 2));
      case TextureLayer::Stripes:
        return Ramp(layer_.colors, Mathf::Repeat(cell(along()), 2));
      case TextureLayer::Ring:
        // The first colour lies on the circle and the last is reached 1 / (2 * scale) of the
        // radius to either side: a scale of 5 runs from 0.9 to 1.1.
        return Ramp(layer_.colors, Mathf::Abs(distance() - 1) * 2 * layer_.scale);
      case TextureLayer::Picture:
        return picture_ ? picture_->At(x) : Color::White;
      case TextureLayer::Outline:
        // Takes the shape from the mesh's alpha and the colour from the layer.
        return picture_ ? Ramp(layer_.colors, 0).WithAlpha(picture_->At(x).a) : Color::White;
    }
    return Color::White;
  }

  const TextureLayer& layer_;
  float cos_, sin_;
  int cells_;
  float width_, height_;             ///< of the picture, in pixels
  int left_, right_, bottom_, top_;  ///< of what it may change
  std::optional<MeshPicture> picture_;
};

bool SoundSize(int width, int height, const Object& texture, int largest = kLargest) {
  if (width >= 1 && height >= 1 && width <= largest && height <= largest) return true;
  Log::Error(Text("A texture can't have ", width, " x ", height, " pixels"), &texture);
  return false;
}

Ref<Texture2D> Plain(Color color) {
  auto* texture = new Texture2D(1, 1);
  texture->SetPixel(0, 0, color);
  texture->Apply();
  return texture;
}

// A texture in here is free. GetTemporary takes it out, so that no two callers share it.
struct Pooled {
  Ref<RenderTexture> texture;
  int released;  ///< the frame; what nobody wants for a while goes
};
Static<std::vector<Pooled>> pool;

}  // namespace

Texture2D::Texture2D(int width, int height, TextureFormat format)
    : size_(width, height), format_(format) {
  // A refused size leaves the texture without pixels; GetPixel and SetPixel cope with that.
  // Otherwise exactly one of the two vectors is filled, depending on the format.
  if (!SoundSize(width, height, *this)) return;
  width_ = width;
  height_ = height;
  const auto count = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
  if (format == TextureFormat::RGBAHalf)
    halfPixels_.resize(count);
  else
    pixels_.resize(count);
}

Color Texture2D::GetPixel(int x, int y) const {
  // Without pixels the clamps below would have an upper limit of -1, which std::clamp doesn't
  // allow.
  if (width_ == 0) return Color::Clear;
  const auto index = static_cast<std::size_t>(std::clamp(x, 0, width_ - 1) +
                                              std::clamp(y, 0, height_ - 1) * width_);
  return IsHalf() ? Color(halfPixels_[index]) : Color(Pixels32()[index]);
}

void Texture2D::SetPixel(int x, int y, Color color) {
  // Writing outside does nothing, while GetPixel gives the nearest edge pixel there.
  if (x < 0 || y < 0 || x >= width_ || y >= height_) return;
  const auto index = static_cast<std::size_t>(x + y * width_);
  // Painting has to happen before the write: until then the pixels are missing, and Paint appends
  // to them.
  Pixels32();
  // One span covers all changed rows, its end lying one past the last: 2 to 4 and then row 7 make
  // 2 to 8, with the rows between.
  changed_ = {std::min(changed_.begin, y), std::max(changed_.end, y + 1)};
  if (IsHalf())
    halfPixels_[index] = Vector4(color);
  else
    pixels_[index] = color;
}

void Texture2D::SetRow(int x, int y, std::span<const Color32> pixels) {
  // All or nothing: a row that would stick out is refused before anything is written.
  if (x < 0 || y < 0 || x + std::ssize(pixels) > width_ || y >= height_) {
    Log::Error(Text(pixels.size(), " pixels from ", x, ", ", y, " stick out"), this);
    return;
  }
  Pixels32();
  changed_ = {std::min(changed_.begin, y), std::max(changed_.end, y + 1)};
  std::ranges::copy(pixels, pixels_.begin() + x + std::ptrdiff_t{y} * width_);
}

void Texture2D::SetPixels32(std::vector<Color32> pixels) {
  // Asking Pixels32 also settles a painting that is due, so there is a size to compare with and
  // nothing is painted later over the new pixels.
  if (pixels.size() != Pixels32().size()) {
    Log::Error(Text(pixels.size(), " pixels for a texture of ", width_, " x ", height_), this);
    return;
  }
  pixels_ = std::move(pixels);
  changed_ = {};
}

const std::vector<Color32>& Texture2D::Pixels32() const {
  // The mark is cleared before painting, so one load paints at most once.
  if (std::exchange(isDue_, false)) Paint();
  return pixels_;
}

void Texture2D::OnLoaded() {
  changed_ = {};
  if (!SoundSize(size_.x, size_.y, *this)) return;
  width_ = size_.x;
  height_ = size_.y;
  isDue_ = pixels_.empty() && halfPixels_.empty();
  // Paint fills only the 32-bit pixels; were the format left at half, GetPixel would look into an
  // empty vector.
  if (isDue_ && IsHalf()) format_ = TextureFormat::RGBA32;
  // Painting may come much later or not at all, so missing meshes are told now.
  for (const TextureLayer& layer : layers_)
    if (!layer.mesh.empty() && !Resources::Load<Mesh>(layer.mesh))
      Resources::TellFault(*this, layer.mesh, Resources::WhyNone(layer.mesh, typeid(Mesh)));
  Apply();
}

// Appends row by row and therefore needs pixels_ to be empty, which is when OnLoaded sets the
// mark. Later layers lie over earlier ones. Rows are mixed as Color and turned into Color32 once
// at the end, so layers don't add up rounding errors. Without layers the picture is white.
void Texture2D::Paint() const {
  std::vector<Brush> brushes;
  for (const TextureLayer& layer : layers_) brushes.emplace_back(layer, width_, height_);
  pixels_.reserve(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_));
  std::vector<Color> row;
  for (int y = 0; y < height_; ++y) {
    row.assign(static_cast<std::size_t>(width_), layers_.empty() ? Color::White : Color::Clear);
    for (Brush& brush : brushes) brush.Paint(row, y);
    pixels_.insert(pixels_.end(), row.begin(), row.end());
  }
}

namespace {

/// Where textures lie in a square sheet.
struct Packing {
  struct Place {
    int x, y, width, height;
  };
  // The places are numbered like the textures handed in, not like the order they are laid out in.
  int size = 64;
  std::vector<Place> places;

  /// Row by row, each of them `shrink` times as large. False when they need more room.
  bool Fits(const std::vector<Ref<Texture2D>>& textures, const std::vector<std::size_t>& order,
            int padding, float shrink) {
    const auto length = [&](int pixels) {
      return std::max(1, static_cast<int>(static_cast<float>(pixels) * shrink));
    };
    bool fits = true;
    int x = 0, y = 0, row = 0;
    for (const std::size_t i : order) {
      Place& place = places[i];
      place = {x, y, length(textures[i]->width()), length(textures[i]->height())};
      // The next row starts below the tallest of this one. With size 64 and padding 2, three
      // squares of 30 go to x 0 and 32, and the third, which would end at 94, to 0, 32.
      if (x + place.width > size) {
        x = place.x = 0;
        y = place.y = y + row + padding;
        row = 0;
      }
      // Goes on after a failure, so that every place has numbers even when PackTextures gives up.
      fits = fits && place.width <= size && place.y + place.height <= size;
      x = place.x + place.width + padding;
      row = std::max(row, place.height);
    }
    return fits;
  }
};

}  // namespace

std::vector<Rect> Texture2D::PackTextures(const std::vector<Ref<Texture2D>>& textures, int padding,
                                          int largest) {
  largest = std::clamp(largest, 1, kLargest);
  std::vector<std::size_t> order;  // the tallest first, so that rows waste little
  // Missing textures and those without pixels are left out; their rectangles stay as Rect starts
  // them.
  for (std::size_t i = 0; i < textures.size(); ++i)
    if (textures[i] && textures[i]->width() > 0) order.push_back(i);
  std::stable_sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) {
    return textures[a]->height() > textures[b]->height();
  });

  Packing packing;
  packing.places.resize(textures.size());
  int& size = packing.size;
  float shrink = 1;
  // The sheet doubles from 64 until it reaches the largest size; only then do the textures shrink,
  // to 0.8, 0.64 and so on. Below a thousandth the search ends without a fit, and SetPixel drops
  // what lies outside.
  while (!packing.Fits(textures, order, padding, shrink)) {
    if (size < largest)
      size = std::min(size * 2, largest);
    else if ((shrink *= 0.8f) < 1e-3f)
      break;
  }

  width_ = height_ = size;
  size_ = {size, size};
  format_ = TextureFormat::RGBA32;
  // Otherwise the first SetPixel below would paint the old layers onto the end of the sheet.
  isDue_ = false;
  halfPixels_.clear();
  changed_ = {};
  pixels_.assign(static_cast<std::size_t>(size) * static_cast<std::size_t>(size), {});
  std::vector<Rect> rects(textures.size());
  for (const std::size_t i : order) {
    const Packing::Place& place = packing.places[i];
    const Texture2D& source = *textures[i];
    // Takes the nearest source pixel, rounded down: at 100 pixels shrunk to 80, x = 79 reads 98.
    // Unshrunk, each pixel reads itself.
    for (int y = 0; y < place.height; ++y)
      for (int x = 0; x < place.width; ++x)
        SetPixel(
            place.x + x, place.y + y,
            source.GetPixel(x * source.width() / place.width, y * source.height() / place.height));
    rects[i] = Rect(static_cast<float>(place.x), static_cast<float>(place.y),
                    static_cast<float>(place.width), static_cast<float>(place.height));
    // From pixels to shares of the sheet: 32 of 128 becomes 0.25.
    const float scale = 1 / static_cast<float>(size);
    rects[i] = Rect(rects[i].Min() * scale, rects[i].Size() * scale);
  }
  Apply();
  return rects;
}

// Made on first use and then handed to every caller, so nobody may change its pixels.
Ref<Texture2D> Texture2D::White() {
  static Ref<Texture2D> white;
  if (!white) white = Plain(Color::White);
  return white;
}

Ref<Texture2D> Texture2D::Black() {
  static Ref<Texture2D> black;
  if (!black) black = Plain(Color::Black);
  return black;
}

Ref<Texture2D> Texture2D::Magenta() {
  static Ref<Texture2D> magenta;
  if (!magenta) magenta = Plain(Color::Magenta);
  return magenta;
}
AT_START(Resources::StandInFor<Texture>([] { return Ref<Object>(Texture2D::Magenta()); }));

Texture3D::Texture3D(int width, int height, int depth) : size_(width, height, depth) { Measure(); }

void Texture3D::Measure() {
  constexpr int kLargestBlock = 256;
  const auto [width, height, depth] = size_;
  // Depth is checked as a square, since SoundSize takes two measures. At 256 a side the product is
  // 16777216, well within an int.
  if (!SoundSize(width, height, *this, kLargestBlock) ||
      !SoundSize(depth, depth, *this, kLargestBlock))
    return;
  width_ = width;
  height_ = height;
  depth_ = depth;
  pixels_.resize(static_cast<std::size_t>(width * height * depth));
}

void Texture3D::SetPixels32(std::vector<Color32> pixels) {
  if (pixels.size() == pixels_.size())
    pixels_ = std::move(pixels);
  else
    Log::Error(Text(pixels.size(), " pixels where ", pixels_.size(), " are wanted"), this);
}

void Texture3D::OnLoaded() {
  // The same for each game in this process.
  static std::map<std::array<int, 5>, std::vector<Color32>> made;
  // Must be asked before Measure, which resizes the pixels and so makes them look loaded.
  const bool copied = !pixels_.empty();
  Measure();
  if (!copied) {
    // The seed is fixed at 0, so these five numbers decide every pixel, and equal blocks are
    // worked out once. Each takes a copy, so changing one leaves the table alone.
    std::vector<Color32>& known = made[{width_, height_, depth_, cells_, octaves_}];
    if (known.empty())
      for (int z = 0; z < depth_; ++z)
        for (int y = 0; y < height_; ++y)
          for (int x = 0; x < width_; ++x) {
            // Runs from 0 to just below 1: a width of 4 gives 0, 0.25, 0.5 and 0.75. The place at
            // 1 would repeat the first, so blocks join without a doubled slice. x runs fastest,
            // then y, then z.
            const Vector3 at{static_cast<float>(x) / static_cast<float>(width_),
                             static_cast<float>(y) / static_cast<float>(height_),
                             static_cast<float>(z) / static_cast<float>(depth_)};
            const float noise = Noise(at, cells_, octaves_, 0);
            known.push_back(Color(noise, noise, noise, noise));
          }
    pixels_ = known;
  }
  Apply();
}

RenderTexture::RenderTexture(int width, int height, int depthBits, RenderTextureFormat format)
    : size_(width, height), depthBits_(depthBits), format_(format) {
  OnLoaded();
}

void RenderTexture::OnLoaded() {
  wrapMode = TextureWrapMode::Clamp;
  // A refused size becomes a single pixel, so a render texture has a size in any case.
  if (!SoundSize(size_.x, size_.y, *this)) size_ = {1, 1};
  width_ = size_.x;
  height_ = size_.y;
}

void RenderTexture::SetSize(int width, int height) {
  // An unchanged size keeps the target as it is; a new one releases it before the measures change.
  if (width == width_ && height == height_) return;
  Release();
  size_ = {width, height};
  OnLoaded();
}

void RenderTexture::SetLayers(int layers) {
  if (layers == layers_) return;
  Release();
  // Held to 1 to 64, so 0 gives one layer.
  layers_ = std::clamp(layers, 1, 64);
}

Ref<RenderTexture> RenderTexture::GetTemporary(int width, int height, int depthBits,
                                               RenderTextureFormat format) {
  // Clamped before the search, so that an oversized wish finds the texture an earlier one like it
  // left behind.
  width = std::clamp(width, 1, kLargest);
  height = std::clamp(height, 1, kLargest);
  for (Pooled& free : *pool) {
    const RenderTexture* texture = free.texture.Get();
    if (!texture || texture->width() != width || texture->height() != height ||
        texture->depthBits() != depthBits || texture->format() != format)
      continue;
    // Copied first, because the swap puts another entry into this slot. The order of the pool
    // doesn't matter, so the last one fills the gap.
    const Ref<RenderTexture> found = free.texture;
    std::swap(free, pool->back());
    pool->pop_back();
    // The last user may have changed these. The pixels aren't cleared here, so the new user must
    // not count on them.
    found->filterMode = FilterMode::Bilinear;
    found->wrapMode = TextureWrapMode::Clamp;
    return found;
  }
  return new RenderTexture(width, height, depthBits, format);
}

void RenderTexture::ReleaseTemporary(Ref<RenderTexture> texture) {
  constexpr int kFramesKept = 30;
  // Old ones are swept out only on such a call. One released in frame 100 stays through frame 130
  // and goes from 131 on. Entries whose texture was destroyed elsewhere leave, too.
  std::erase_if(*pool, [](const Pooled& free) {
    const bool old = free.released + kFramesKept < Time::frameCount;
    if (old) Destroy(free.texture);
    return old || !free.texture;
  });
  // From here on the next GetTemporary may hand it out, so the caller must stop using it and give
  // it back just once.
  if (texture) pool->push_back({texture, Time::frameCount});
}

}  // namespace engine
