/*
 * Gives textures their counterparts in OpenGL when something first asks for them, and keeps the
 * framebuffers that draw into them. DeviceTexture::Of is the way in: it drops what a lost context
 * left, makes storage for a render texture, and uploads a 2D or 3D texture whose version has moved
 * on. FramebufferFor looks through one list, in which texture ids are the key. OpenGL may hand out
 * a deleted id again, so a dying DeviceTexture takes every framebuffer that uses its ids out of
 * that list as well.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/graphics/gl/Resources.h"

namespace engine {
namespace {

struct Format {
  // Storage is made with the sized internal format; the other two only describe the values that
  // glClearTexImage is given.
  GLenum internal, format, type;
};

Format FormatOf(const RenderTexture& texture) {
  switch (texture.format()) {
    case RenderTextureFormat::Default:
      return {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE};
    case RenderTextureFormat::Depth:
      // Only exactly 16 bits give the small format: 0, 24 or 32 all end as 32-bit floats.
      return {texture.depthBits() == 16 ? GLenum{GL_DEPTH_COMPONENT16} : GL_DEPTH_COMPONENT32F,
              GL_DEPTH_COMPONENT, GL_FLOAT};
    case RenderTextureFormat::ARGBHalf:
    case RenderTextureFormat::DefaultHDR:
      return {GL_RGBA16F, GL_RGBA, GL_FLOAT};
    case RenderTextureFormat::RGHalf:
      return {GL_RG16F, GL_RG, GL_FLOAT};
    case RenderTextureFormat::RFloat:
      return {GL_R32F, GL_RED, GL_FLOAT};
    case RenderTextureFormat::R8:
      return {GL_R8, GL_RED, GL_UNSIGNED_BYTE};
  }
  return {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE};
}

// Gives a name whose target is fixed but which has no storage yet; the caller has to add that
// before anything is written.
std::shared_ptr<DeviceTexture> MakeTexture(GLenum target) {
  auto made = std::make_shared<DeviceTexture>();
  made->target = target;
  glCreateTextures(target, 1, &made->id);
  return made;
}

struct Framebuffer {
  std::vector<GLuint> colors;
  GLuint depth;
  int layer;
  GLuint id;
};
std::vector<Framebuffer> framebuffers;

// Deletes a texture together with the framebuffers that hold it as a colour or as depth. An id of
// 0 must stop here: it stands for "no depth" in the list, so it would match each framebuffer
// without one.
void Forget(GLuint texture) {
  if (texture == 0) return;
  std::erase_if(framebuffers, [texture](const Framebuffer& buffer) {
    const bool uses =
        buffer.depth == texture ||
        std::find(buffer.colors.begin(), buffer.colors.end(), texture) != buffer.colors.end();
    if (uses) glDeleteFramebuffers(1, &buffer.id);
    return uses;
  });
  glDeleteTextures(1, &texture);
}

void MakeRenderTexture(const RenderTexture& texture) {
  const GLenum target = texture.layers() > 1 ? GL_TEXTURE_2D_ARRAY : GL_TEXTURE_2D;
  texture.device = MakeTexture(target);
  DeviceTexture& made = *texture.device;
  const Format format = FormatOf(texture);
  if (texture.layers() > 1)
    glTextureStorage3D(made.id, 1, format.internal, texture.width(), texture.height(),
                       texture.layers());
  else
    glTextureStorage2D(made.id, 1, format.internal, texture.width(), texture.height());
  // A texture in the Depth format is its own depth; a second one is made only beside colours.
  const bool isDepth = texture.format() == RenderTextureFormat::Depth;
  if (texture.depthBits() > 0 && !isDepth) {
    glCreateTextures(target, 1, &made.depth);
    glTextureStorage2D(made.depth, 1, GL_DEPTH_COMPONENT32F, texture.width(), texture.height());
  }
  // Empty memory may hold numbers that never leave a history again.
  const float zeros[4] = {}, far = 1;
  // Depth starts at 1, the far end, and everything else at 0. The zeros also serve the formats
  // that are read as bytes, because a float of 0 has no bit set.
  glClearTexImage(made.id, 0, format.format, format.type, isDepth ? &far : zeros);
  if (made.depth) glClearTexImage(made.depth, 0, GL_DEPTH_COMPONENT, GL_FLOAT, &far);
}

// Levels down to a single pixel: 256 by 64 gives log2(256) + 1 = 9, and 300 by 200 also gives 9,
// since the fraction is cut off. The larger side must be at least 1.
int MipCount(int width, int height) {
  return 1 + static_cast<int>(std::log2(std::max(width, height)));
}

}  // namespace

/// Reads the pixels that a texture keeps for upload.
struct TextureData {
  static void Upload(const Texture2D& texture) {
    if (!texture.device) {
      // New storage holds nothing yet, so the changed rows go back to their default before they
      // are read below.
      texture.changed_ = {};
      texture.device = MakeTexture(GL_TEXTURE_2D);
      DeviceTexture& made = *texture.device;
      made.hasMips = texture.format_ == TextureFormat::RGBA32 && texture.width() > 1;
      const GLenum format = texture.format_ == TextureFormat::RGBAHalf ? GL_RGBA16F
                            : texture.format_ == TextureFormat::Alpha8 ? GL_R8
                                                                       : GL_RGBA8;
      // This storage can never change its size, which is why Of throws the texture away when the
      // size differs.
      glTextureStorage2D(made.id, made.hasMips ? MipCount(texture.width(), texture.height()) : 1,
                         format, texture.width(), texture.height());
      if (format == GL_R8) {
        // The single channel is stored as red; shaders read it as white with that opacity.
        const GLint opacity[] = {GL_ONE, GL_ONE, GL_ONE, GL_RED};
        glTextureParameteriv(made.id, GL_TEXTURE_SWIZZLE_RGBA, opacity);
      }
    }
    DeviceTexture& made = *texture.device;
    made.version = texture.Version();
    // A new glyph is a few rows of a large page, and mustn't make its frame late.
    const auto changed = std::exchange(texture.changed_, {texture.height(), 0});
    // The exchange left begin at the height and end at 0, which is an empty range. If no row is
    // marked before the next call, that call returns here, though it has already noted the new
    // version.
    const int begin = changed.begin, end = std::min(changed.end, texture.height());
    if (begin >= end) return;
    const std::vector<Color32>& pixels = texture.Pixels32();
    // Widened before the multiplication, so that large pages can't overflow an int.
    const std::ptrdiff_t first = std::ptrdiff_t{begin} * texture.width();
    const auto write = [&](GLenum format, GLenum type, const void* values) {
      glTextureSubImage2D(made.id, 0, 0, begin, texture.width(), end - begin, format, type, values);
    };
    if (texture.format_ == TextureFormat::Alpha8) {
      std::vector<std::uint8_t> opacity(static_cast<std::size_t>(end - begin) * texture.width());
      std::transform(pixels.begin() + first, pixels.begin() + first + std::ssize(opacity),
                     opacity.begin(), [](Color32 pixel) { return pixel.a; });
      // Rows of single bytes lie close together. With the usual alignment of 4, a row 5 pixels
      // wide would be read as 8 bytes and the picture would slant. The setting stays, which suits
      // the other uploads too, as their pixels take 4 bytes or more.
      glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
      write(GL_RED, GL_UNSIGNED_BYTE, opacity.data());
    } else if (texture.format_ == TextureFormat::RGBAHalf) {
      write(GL_RGBA, GL_FLOAT, texture.halfPixels_.data() + first);
    } else {
      write(GL_RGBA, GL_UNSIGNED_BYTE, pixels.data() + first);
    }
    // Only the largest level was written; the smaller ones would still show the old pixels.
    if (made.hasMips) glGenerateTextureMipmap(made.id);
  }

  // Always copies the whole block; there is no range of changed rows as in 2D.
  static void Upload(const Texture3D& texture) {
    if (!texture.device) {
      texture.device = MakeTexture(GL_TEXTURE_3D);
      glTextureStorage3D(texture.device->id, 1, GL_RGBA8, texture.width(), texture.height(),
                         texture.depth());
    }
    texture.device->version = texture.Version();
    glTextureSubImage3D(texture.device->id, 0, 0, 0, 0, texture.width(), texture.height(),
                        texture.depth(), GL_RGBA, GL_UNSIGNED_BYTE, texture.Pixels32().data());
  }
};

DeviceTexture::~DeviceTexture() {
  // The ids belong to a context that is gone, and in the present one the same numbers may name
  // other things.
  if (IsLost()) return;
  for (const auto& [layer, view] : views) Forget(view);
  Forget(id);
  Forget(depth);
}

bool RenderTexture::IsCreated() const { return device && !device->IsLost(); }

void ForgetFramebuffers() { framebuffers.clear(); }
int CountFramebuffers() { return static_cast<int>(framebuffers.size()); }

// Textures without width and those of an unknown kind are shown as white. The reference holds only
// as long as the texture keeps its device object.
DeviceTexture& DeviceTexture::Of(const Texture& texture) {
  if (texture.width() == 0) return Of(*Texture2D::White());
  // The destructor sees that the context is lost and makes no OpenGL call.
  if (texture.device && texture.device->IsLost()) texture.device.reset();
  if (auto* target = dynamic_cast<const RenderTexture*>(&texture)) {
    // No version is compared here, as there are no pixels to upload: the contents are drawn on the
    // device.
    if (!target->device) MakeRenderTexture(*target);
  } else if (auto* flat = dynamic_cast<const Texture2D*>(&texture)) {
    // One that was packed anew may have another size.
    if (flat->device && flat->device->version != flat->Version()) {
      // The device is asked for the size, but only once the version differs, so unchanged textures
      // don't pay for it.
      GLint width = 0, height = 0;
      glGetTextureLevelParameteriv(flat->device->id, 0, GL_TEXTURE_WIDTH, &width);
      glGetTextureLevelParameteriv(flat->device->id, 0, GL_TEXTURE_HEIGHT, &height);
      if (width != flat->width() || height != flat->height()) flat->device.reset();
    }
    if (!flat->device || flat->device->version != flat->Version()) TextureData::Upload(*flat);
  } else if (auto* block = dynamic_cast<const Texture3D*>(&texture)) {
    if (!block->device || block->device->version != block->Version()) TextureData::Upload(*block);
  } else {
    return Of(*Texture2D::White());
  }
  return *texture.device;
}

GLuint DeviceTexture::View(int layer) {
  // Without layers the texture serves as its own view, whatever the layer.
  if (target != GL_TEXTURE_2D_ARRAY) return id;
  GLuint& view = views[layer];
  if (view == 0) {
    GLint format = 0;
    glGetTextureLevelParameteriv(id, 0, GL_TEXTURE_INTERNAL_FORMAT, &format);
    // Not glCreateTextures: glTextureView needs a name that has no target yet.
    glGenTextures(1, &view);
    glTextureView(view, GL_TEXTURE_2D, id, static_cast<GLenum>(format), 0, 1,
                  static_cast<GLuint>(layer), 1);
  }
  return view;
}

// Finds a framebuffer with the same textures in the same order, or makes one and remembers it
// until one of its textures dies or the context goes.
GLuint FramebufferFor(const std::vector<GLuint>& colors, GLuint depth, int layer) {
  for (const Framebuffer& known : framebuffers)
    if (known.depth == depth && known.layer == layer && known.colors == colors) return known.id;
  Framebuffer made{colors, depth, layer, 0};
  glCreateFramebuffers(1, &made.id);
  std::vector<GLenum> places;
  const auto attach = [&](GLenum place, GLuint texture) {
    if (layer >= 0)
      glNamedFramebufferTextureLayer(made.id, place, texture, 0, layer);
    else
      glNamedFramebufferTexture(made.id, place, texture, 0);
  };
  for (const GLuint color : colors) {
    // The number of places so far is the next index, so two colours go to attachments 0 and 1, in
    // the order given.
    places.push_back(GL_COLOR_ATTACHMENT0 + static_cast<GLenum>(places.size()));
    attach(places.back(), color);
  }
  if (depth) attach(GL_DEPTH_ATTACHMENT, depth);
  // Without colours the count is 0 and only depth is written.
  glNamedFramebufferDrawBuffers(made.id, static_cast<GLsizei>(places.size()), places.data());
  framebuffers.push_back(made);
  return made.id;
}

}  // namespace engine
