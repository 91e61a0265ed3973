#pragma once

#include <string>

#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/hud/panels/SmallWidgets.h"

namespace engine {
class Graphic;
class Image;
class Label;
class Sprite;
}  // namespace engine

namespace halvorn {

class ItemDisplayStand;
class StunnableBody;
class WorldItem;
struct RunModifier;

/// Something on the overview that can be chosen, with the pointer or from its neighbours. The
/// DescriptionBox tells about the chosen one.
class NavigableEntry : public Behaviour {
 public:
  Ref<NavigableEntry> previous, next;  ///< in its group
  Ref<NavigableEntry> up, down;

  Ref<Graphic> ground;         ///< below its contents
  Color chosenColour;          ///< of the ground
  Color chosenContentsColour;  ///< of all above

  Ref<NavigableEntry> Left() const { return previous ? previous : up; }
  Ref<NavigableEntry> Right() const { return next ? next : down; }
  virtual void SetChosen(bool chosen);

 protected:
  void OnPointerEnter(const PointerEventData&) override;
  void OnPointerExit(const PointerEventData&) override;

 private:
  struct Painted {
    Ref<Graphic> graphic;
    KeptColor colour;
  };
  std::vector<Painted> painted_;  ///< how all of it looks when it isn't chosen

  TYPE(NavigableEntry, Behaviour)
};

/// A line: what, and how much.
class InfoRow : public NavigableEntry {
 public:
  Ref<Label> label, valueText;  ///< either may be none

  void SetLabel(const std::string& text);
  void SetValueText(const std::string& text);

  TYPE(InfoRow, NavigableEntry)
};

/// What the level asks for beside the fight, and how far that is.
class ModifierRow : public InfoRow {
 public:
  Ref<Graphic> disc;  ///< filled when it is met
  Ref<Image> sign;    ///< of what it is about, at the row's end
  std::string title, description;
  int reward = 0;  ///< coins; none outside a run
  bool isMet = false, isLost = false;

  void SetModifier(const RunModifier& modifier);

  TYPE(ModifierRow, InfoRow)
};

/// What an entry tells about itself.
class TextDescription : public IDescribable {
 public:
  TextDescription(std::string name, std::string description, Ref<Sprite> icon)
      : name_(std::move(name)), description_(std::move(description)), icon_(icon) {}
  std::string Name() const override { return name_; }
  std::string Description() const override { return description_; }
  Ref<Sprite> Icon() const override { return icon_; }

 private:
  std::string name_, description_;
  Ref<Sprite> icon_;
};

/// The picture of a thing, a machine or a stand.
class GridIcon : public NavigableEntry {
 public:
  Ref<Image> icon;
  Ref<Image> altIcon;  ///< in its place when it was taken

  // What it stands for: one of these. An item may be a prefab.
  Ref<const WorldItem> item;
  Ref<const StunnableBody> actorBody;
  Ref<const ItemDisplayStand> stand;

  void SetItem(const WorldItem& thing);
  void SetActor(const StunnableBody& actor);
  void SetStand(const ItemDisplayStand& offer);
  void MarkTaken();
  bool IsTaken() const { return isTaken_; }
  void SetAlpha(float alpha);
  TextDescription Describe() const;

 private:
  void ShowPicture(const Ref<Sprite>& picture);

  bool isTaken_ = false;

  TYPE(GridIcon, NavigableEntry)
};

}  // namespace halvorn
