#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>

#include "engine/base/AtStart.h"
#include "engine/base/Color.h"
#include "engine/scene/Object.h"

namespace engine {

/// A colour that keys leave alone, even where it is one of the palette's.
struct OwnColor : Color {
  constexpr OwnColor() = default;
  constexpr OwnColor(Color color) : Color(color) {}
};

/// The few colours that everything is painted in, by name. A key exchanges some of them, so that
/// the same shapes make a new place. Lives in assets/settings/Palette.asset.
class Palette : public Asset {
 public:
  std::map<std::string, std::string> colors;                       ///< name to "#RRGGBB"
  std::map<std::string, std::map<std::string, std::string>> keys;  ///< key, name, "#RRGGBB"

  /// The colour of that name in the key in use, or "#RRGGBB" as it stands. The log tells who wanted
  /// one that there isn't.
  static Color Find(std::string_view name, const Asset* user = nullptr);
  static bool Has(std::string_view name);  ///< so that Find needs to tell nobody

  /// Exchanges colours from now on, wherever one of the palette stands: in meshes, lamps,
  /// particles, texts, materials and prefabs. "" has those of `colors`; they come back by
  /// themselves when `user` is gone.
  static void UseKey(std::string_view key, Ref<Object> user = {});
  static const std::string& Key();

  /// Gives the new colour of one that has just been exchanged, and others as they are.
  using Exchange = std::map<std::array<float, 3>, Color>;
  static void Apply(const Exchange& exchange, Color& color);
  /// What the key in use has in place of another one's colours.
  static Exchange Since(const std::string& key);
  /// Says where a class that is written in a way of its own has colours; by AT_START.
  template <class T, void (*visit)(const Exchange&, T&)>
  static void PaintsIn() {
    PaintsIn(typeid(T), [](const Exchange& exchange, void* value) {
      visit(exchange, *static_cast<T*>(value));
    });
  }

 protected:
  void OnLoaded() override;

 private:
  static void PaintsIn(const std::type_info& type, void (*visit)(const Exchange&, void*));

  TYPE(Palette, Asset)
};

/// A colour that something puts by, to show it again later: by then it is that of the key in use.
class KeptColor {
 public:
  KeptColor(Color color = Color::White) : color_(color), key_(Palette::Key()) {}
  Color Now() const;

 private:
  Color color_;
  std::string key_;
};

}  // namespace engine
