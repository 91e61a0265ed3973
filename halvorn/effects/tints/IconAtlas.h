#pragma once

#include <map>
#include <vector>

#include "engine/base/Listeners.h"
#include "engine/base/Shapes.h"
#include "engine/graphics/surfaces/Texture.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// One picture that holds all icons, so that what shows them differs only by a rectangle.
class IconAtlas {
 public:
  static IconAtlas& Instance();

  using IconAtlasPackedEvent = Listeners<Ref<Texture2D>>;
  IconAtlasPackedEvent Packed;  ///< with the atlas; all rectangles have changed

  /// Whether the icon's rectangle is known already; otherwise it will be after the next Pack.
  bool Register(Ref<Texture2D> texture, Rect& rect);
  /// In parts of the atlas.
  bool TryGetRect(Ref<Texture2D> texture, Rect& rect) const;
  /// Does nothing unless there are new icons.
  void Pack();
  Ref<Texture2D> Atlas() const { return atlas_; }

 private:
  std::vector<Ref<Texture2D>> textures_;  ///< all there ever were
  std::map<Ref<Texture2D>, Rect> rects_;  ///< of those that are packed
  Ref<Texture2D> atlas_;                  ///< none until there are some
};

}  // namespace halvorn
