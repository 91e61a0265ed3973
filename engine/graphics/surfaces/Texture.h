#pragma once

#include <limits>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Shapes.h"
#include "engine/scene/Object.h"

namespace engine {

struct DeviceTexture;

enum class FilterMode { Point, Bilinear, Trilinear };
enum class TextureWrapMode { Repeat, Clamp, Mirror };
enum class TextureFormat {
  RGBA32,    ///< bytes
  RGBAHalf,  ///< half floats
  Alpha8     ///< opacity of white; what glyphs need
};

/// Anything that shaders can read pixels from.
class Texture : public Asset {
 public:
  FilterMode filterMode = FilterMode::Bilinear;
  TextureWrapMode wrapMode = TextureWrapMode::Repeat;
  int anisoLevel = 1;  ///< up to 16: sharper where it is seen at a slant

  int width() const { return width_; }
  int height() const { return height_; }

  /// What the graphics device keeps of it.
  mutable std::shared_ptr<DeviceTexture> device;

 protected:
  int width_ = 0, height_ = 0;

  TYPE(Texture, Asset)
};

/// A coat of paint in a texture's recipe; later ones cover earlier ones.
struct TextureLayer {
  enum Pattern {
    Fill,
    Linear,
    Radial,
    Noise,
    Checker,
    Stripes,
    Ring,
    Picture,  ///< of a mesh
    Outline   ///< of a mesh, filled with the first colour
  };

  Pattern pattern = Fill;
  std::vector<Color> colors = {Color::White};  ///< spread evenly from 0 to 1
  float scale = 1;                             ///< repetitions; for noise cells across the texture
  float angle = 0;                             ///< degrees counter-clockwise
  Vector2 center{0.5f, 0.5f};
  float radius = 0.5f;  ///< where Radial and Ring end, 1 is the whole width
  int octaves = 1;      ///< of noise
  int seed = 0;         ///< of noise
  float strength = 1;   ///< 0 leaves what is below
  std::string mesh;     ///< of Picture and Outline; seen from the front
  Vector3 turn;         ///< degrees, of the mesh
};

/// A picture. Its pixels are written here and drawn after Apply; the first ones are at the bottom.
class Texture2D : public Texture {
 public:
  Texture2D() = default;
  Texture2D(int width, int height, TextureFormat format = TextureFormat::RGBA32);

  TextureFormat format() const { return format_; }

  Color GetPixel(int x, int y) const;        ///< the nearest one when outside
  void SetPixel(int x, int y, Color color);  ///< ignored when outside
  /// From there to the right, sooner than one by one. Not for half floats.
  void SetRow(int x, int y, std::span<const Color32> pixels);
  const std::vector<Color32>& Pixels32() const;
  /// All of them; others than width x height are refused. Not for half floats.
  void SetPixels32(std::vector<Color32> pixels);
  /// Uploads what was written before the next drawing.
  void Apply() { ++version_; }
  std::uint32_t Version() const { return version_; }

  /// Puts many textures into this one, which grows up to `largest`, and tells where each went, 0 to
  /// 1. They shrink when they don't fit.
  std::vector<Rect> PackTextures(const std::vector<Ref<Texture2D>>& textures, int padding,
                                 int largest = 2048);

  static Ref<Texture2D> White();
  static Ref<Texture2D> Black();
  static Ref<Texture2D> Magenta();  ///< stands in for missing ones

  void OnLoaded() override;

 private:
  friend struct TextureData;
  bool IsHalf() const { return format_ == TextureFormat::RGBAHalf; }
  void Paint() const;

  Vector2Int size_{64, 64};  ///< of a recipe, in pixels
  std::vector<TextureLayer> layers_;
  TextureFormat format_ = TextureFormat::RGBA32;
  mutable bool isDue_ = false;  ///< its recipe is painted when somebody looks
  mutable std::vector<Color32> pixels_;
  std::vector<Vector4> halfPixels_;  ///< instead, for half floats
  std::uint32_t version_ = 0;

  /// Rows that the device hasn't seen yet; `end` may lie beyond the last one.
  struct Rows {
    int begin = 0, end = std::numeric_limits<int>::max();
  };
  mutable Rows changed_;

  TYPE(Texture2D, Texture)
};

/// A block of pixels, for noise in space.
class Texture3D : public Texture {
 public:
  Texture3D() = default;
  Texture3D(int width, int height, int depth);  ///< up to 256 each

  int depth() const { return depth_; }
  const std::vector<Color32>& Pixels32() const { return pixels_; }
  void SetPixels32(std::vector<Color32> pixels);  ///< width x height x depth of them
  void Apply() { ++version_; }
  std::uint32_t Version() const { return version_; }

  void OnLoaded() override;

 private:
  void Measure();

  Vector3Int size_{32, 32, 32};
  int cells_ = 8, octaves_ = 3;  ///< of a recipe: noise that repeats, with so many cells on a side
  int depth_ = 0;
  std::vector<Color32> pixels_;
  std::uint32_t version_ = 0;

  TYPE(Texture3D, Texture)
};

enum class RenderTextureFormat {
  Default,  ///< four bytes
  Depth,
  ARGBHalf,
  DefaultHDR,  ///< what cameras draw into
  RGHalf,
  RFloat,
  R8
};

/// A picture that is drawn into. It takes its memory when first used.
class RenderTexture : public Texture {
 public:
  RenderTexture() = default;
  RenderTexture(int width, int height, int depthBits = 0,
                RenderTextureFormat format = RenderTextureFormat::Default);

  int depthBits() const { return depthBits_; }  ///< 0 for none
  int layers() const { return layers_; }        ///< pictures of that size, one behind the other
  void SetLayers(int layers);                   ///< releases it when it differs
  RenderTextureFormat format() const { return format_; }

  /// Gives its memory back; its size may then be changed. Used again it is empty.
  void Release() { device.reset(); }
  void SetSize(int width, int height);  ///< releases it when it differs
  bool IsCreated() const;

  /// From a pool, for the time of a few draws. Give it back with ReleaseTemporary. Sizes below 1
  /// are taken for 1.
  static Ref<RenderTexture> GetTemporary(int width, int height, int depthBits = 0,
                                         RenderTextureFormat format = RenderTextureFormat::Default);
  static void ReleaseTemporary(Ref<RenderTexture> texture);  ///< harmless for none

  mutable std::uint64_t writes = 0;  ///< how often something began to draw into it

  // Hints of other devices; what they mark stays as it is here.
  void DiscardContents() {}
  void MarkRestoreExpected() {}

  void OnLoaded() override;

 private:
  Vector2Int size_{256, 256};
  int depthBits_ = 0, layers_ = 1;
  RenderTextureFormat format_ = RenderTextureFormat::Default;

  TYPE(RenderTexture, Texture)
};

}  // namespace engine
