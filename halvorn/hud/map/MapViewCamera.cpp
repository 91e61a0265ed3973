/*
 * Draws the level from above with two orthographic cameras, one for the level and one for the
 * signs high over it. LateUpdate picks what is seen: the player's map while the pause overlay is
 * open, the entry card's view while that is shown, or nothing. On opening, OpenView sets level_,
 * place_ and wholeZoom_, on which Move and its helpers rely. Then, frame by frame, Move changes
 * place_ and zoom, ShowInfo looks up the sign under the pointer with these two, and Draw puts the
 * cameras there.
 */
#include "halvorn/hud/map/MapViewCamera.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Language.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/ControllerMap.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/effects/tints/IconAtlas.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/map/AnimatedEntryScreen.h"
#include "halvorn/hud/map/SpriteEffect.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/results/TextStyleSettings.h"
#include "halvorn/menus/station/ActiveStateToggle.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(MapViewCamera,
         FIELDS(openHeight, cutHeight, levelCamera, signCamera, zoom, minZoom, maxZoom, panSpeed,
                zoomSpeed, keysText, roomPrefab, mapTexture, stillTexture, mapDisplay, cursor,
                pickRadius, infoGroup, titleText, descriptionText, iconImage),
         MUST_HAVE(infoGroup))

constexpr float kDepth = 60;      // metres below the player that are drawn
constexpr float kSigns = 200;     // metres above him from which on all is a sign
constexpr float kNearView = 110;  // metres to the edge; where one sees more, signs grow

void MapViewCamera::LateUpdate() {
  const auto hud = HudManager::Instance();
  const bool isOpen = hud && hud->pauseOverlayOpen && PlayerCharacter::Instance();
  if (std::exchange(wasOpen_, isOpen) != isOpen) {
    SharedEnableSwitch::SetAllEnabled(!isOpen);
    if (isOpen) OpenView();
  }
  if (isOpen) {
    Move();
    TellKeys();
    ShowInfo();
    return Draw(place_, zoom, mapTexture);
  }
  StopMoveSound();
  const auto card = AnimatedEntryScreen::Instance();
  if (card && card->IsShown()) return Draw(card->viewPosition, card->viewSize, stillTexture);
  StopDrawing();
}

void MapViewCamera::Draw(Vector3 above, float size, const Ref<RenderTexture>& target) {
  IconAtlas::Instance().Pack();
  MapIconView::Magnify(Mathf::Max(size / kNearView, 1.f));
  LayRooms(above.y);
  for (Camera* camera : {levelCamera.Get(), signCamera.Get()}) {
    if (!camera) continue;
    camera->SetEnabled(true);
    camera->targetTexture = target;
    camera->transform->SetPositionAndRotation(above + Vector3::Up * openHeight,
                                              Quaternion::Euler({90, 0, 0}));
    camera->orthographicSize = size;
  }
  if (levelCamera) {
    // Both planes are measured down from the camera, which hangs openHeight above the viewed
    // point, so whatever is more than cutHeight over that point is cut off. With 500 and 4 the
    // picture runs from 496 to 560: from 4 metres above to 60 below.
    levelCamera->nearClipPlane = openHeight - cutHeight;
    levelCamera->farClipPlane = openHeight + kDepth;
  }
  if (signCamera) signCamera->farClipPlane = openHeight - kSigns;
}

/// Halls on other storeys aren't drawn, or lie too deep. One sees where they are.
void MapViewCamera::LayRooms(float height) {
  const auto level = LevelManager::Instance();
  if (!roomPrefab || !level) return;
  // Built once and kept until StopDrawing. The parent lies at zero while the plates are placed, so
  // they get the places of their halls; later just its height changes.
  if (!rooms_) {
    rooms_ = GameObject::Create("Rooms on the map", transform);
    rooms_->transform->SetPosition(Vector3::Zero);
    for (const Room& room : Alive(level->levelRooms)) {
      const Bounds& bounds = room.cachedBounds;
      const auto plate = Instantiate(roomPrefab, rooms_->transform);
      plate->transform->SetPosition({bounds.center.x, 0, bounds.center.z});
      plate->transform->SetLocalScale({bounds.Size().x, 1, bounds.Size().z});
    }
  }
  constexpr float kAbove = 2;  // metres, of all that isn't drawn any more
  // At 60 - 2 = 58 metres below the viewed point the plates are just inside the far plane, so
  // nearly all that is drawn of the level covers them.
  rooms_->transform->SetPosition(Vector3::Up * (height - kDepth + kAbove));
}

void MapViewCamera::StopDrawing() {
  Destroy(std::exchange(rooms_, {}));
  for (Camera* camera : {levelCamera.Get(), signCamera.Get()})
    if (camera) camera->SetEnabled(false);
}

// ---- Moving it ---------------------------------------------------------------------------------

/// Over the whole level, and him.
void MapViewCamera::OpenView() {
  dragging_ = hasMoved_ = false;
  place_ = PlayerCharacter::Instance()->transform->Position();
  // Starts as a point at the player, so he is inside even if he stands in no hall. Without halls
  // it stays that point, and MoveBy can't leave it.
  level_ = {place_, Vector3::Zero};
  const auto level = LevelManager::Instance();
  if (!level || level->levelRooms.empty()) return;
  for (const Room& room : Alive(level->levelRooms)) level_.Encapsulate(room.cachedBounds);
  place_ = {level_.center.x, place_.y, level_.center.z};
  constexpr float kRim = 1.1f;  // times as far, or it would cut the signs of who stands there
  const float reach = Vector2(level_.extents.x, level_.extents.z).Magnitude();
  // Half the diagonal of the level and a tenth more: extents of 30 by 40 reach 50, which gives 55
  // if the limits allow it. KeepHimInView measures against wholeZoom_.
  zoom = wholeZoom_ = Mathf::Clamp(reach * kRim, minZoom, maxZoom);
}

void MapViewCamera::Move() {
  const float time = Time::unscaledDeltaTime;
  constexpr float kNotch = 0.25f;
  const bool isWheel = Input::mouseScrollDelta() != 0;
  // The wheel goes by steps, however long the frame took; a held key or stick goes by time. A step
  // of 0.25 takes a zoom of 100 to about 78, and the same step back to 100.
  const float closer = Input::GetAxis("MapZoom") * (isWheel ? kNotch : zoomSpeed * time);
  // Back and forth leads to where one was, however far the wheel turns in a frame.
  zoom = Mathf::Clamp(zoom * std::exp(-closer), minZoom, maxZoom);
  const Vector2 way(Input::GetAxis("MapX"), Input::GetAxis("MapY"));
  if (closer != 0) KeepHimInView();
  const Vector3 before = place_;
  MoveBy(way * (panSpeed * zoom * time));
  // The threshold is metres in a frame at 60 frames a second, scaled to the real length of this
  // one. KeepHimInView ran before the start was taken and Drag comes later, so neither zooming nor
  // dragging is heard.
  SetMoving(Vector3::Distance(before, place_) >
            TextStyleSettings::Instance()->mapSoundThreshold * 60 * time);
  if (InputManager::IsUsingKeyboardMouse()) Drag();
}

/// Nearer, he would be beyond the rim. Until the map is moved, he stays where he is seen.
void MapViewCamera::KeepHimInView() {
  if (hasMoved_) return;
  const Vector3 him = PlayerCharacter::Instance()->transform->Position();
  // Keeps his distance from the middle in proportion to the zoom. Say he stands 40 metres from the
  // centre and wholeZoom_ is 80, halfway to the rim; at a zoom of 40 place_ is 20 metres from him,
  // halfway again.
  place_ = Vector3::Lerp(him, level_.center, zoom / wholeZoom_);
  place_.y = him.y;
}

void MapViewCamera::MoveBy(Vector2 way) {
  // Stays set until the next OpenView and ends KeepHimInView for that long; an idle stick doesn't
  // count.
  hasMoved_ |= way != Vector2::Zero;
  const Vector3 least = level_.Min(), most = level_.Max();
  place_.x = Mathf::Clamp(place_.x + way.x, least.x, most.x);
  place_.z = Mathf::Clamp(place_.z + way.y, least.z, most.z);
}

/// What one has taken hold of stays under the pointer.
void MapViewCamera::Drag() {
  const Vector2 mouse = Input::mousePosition();
  const bool wasDragging = std::exchange(dragging_, Input::GetMouseButton(0));
  if (dragging_ && wasDragging && mapDisplay) {
    const auto corners = mapDisplay->WorldCorners();
    // At a zoom of 100 on a display 800 pixels high this is 0.25, so 40 pixels to the right take
    // place_ 10 metres to the left. The lower bound avoids a division by zero.
    const float metres = 2 * zoom / Mathf::Max(corners[1].y - corners[0].y, 1.f);  // in a pixel
    MoveBy((lastMouse_ - mouse) * metres);
  }
  lastMouse_ = mouse;
}

void MapViewCamera::SetMoving(bool moves) {
  if (std::exchange(moving_, moves) != moves)
    SoundEventManager::PostEvent(moves ? "Map_Moves" : "Map_Stops", gameObject);
}

/// Of keys, sticks and triggers, each once: "U H J K".
static std::string KeysFor(std::initializer_list<std::pair<std::string_view, AxisRange>> ways) {
  std::string keys;
  const auto maps = InputManager::GetControllerMaps(InputManager::LastActiveControllerType());
  for (const auto& [action, side] : ways)
    for (const Ref<ElementMap>& key : maps) {
      if (key->action.name != action || key->controllerMap->kind == ControllerKind::Mouse) continue;
      // An axis of the full range serves both directions and so turns up for both; the search in
      // keys then keeps its name from being written twice.
      if (key->side != side && key->side != AxisRange::Full) continue;
      const std::string name = BindingGlyph::NameOf(*key);
      if (keys.find(name) == std::string::npos) keys += (keys.empty() ? "" : " ") + name;
    }
  return keys;
}

void MapViewCamera::TellKeys() const {
  if (!keysText) return;
  using enum AxisRange;
  const std::string_view term = InputManager::IsUsingJoystick()
                                    ? "Move: {0}    Zoom: {1}"
                                    : "Move: mouse or {0}    Zoom: wheel or {1}";
  keysText->text = Format(
      Localizer::Translate(term, kHudTexts),
      KeysFor({{"MapY", Positive}, {"MapX", Negative}, {"MapY", Negative}, {"MapX", Positive}}),
      KeysFor({{"MapZoom", Positive}, {"MapZoom", Negative}}));
}

// ---- What lies there ---------------------------------------------------------------------------

/// False when the pointer is somewhere else.
bool MapViewCamera::FindPointer(Vector3& place) {
  Vector2 at;  // of the picture, -1 to 1 from its middle
  if (InputManager::IsUsingKeyboardMouse() && mapDisplay) {
    const Vector2 half = mapDisplay->Size() / 2;
    const Vector2 local = ScreenPointToLocalPoint(*mapDisplay, Input::mousePosition());
    at = {local.x / half.x, local.y / half.y};
    // The map counts as round, so the corners of the display are outside. place is left unset
    // there, and callers must heed the answer.
    if (at.Magnitude() > 1) return false;
    if (cursor) RectTransform::Of(*cursor)->SetAnchoredPosition(local);
  } else if (cursor) {
    RectTransform::Of(*cursor)->SetAnchoredPosition({});
  }
  place = place_ + Vector3(at.x, 0, at.y) * zoom;
  return true;
}

/// Most ways are open, and there is nothing to tell of them.
static bool IsOpenWay(const MapIconView& view) {
  const auto device = view.GetComponent<InteractableDevice>();
  return device && !device->IsSpent() && !device->IsLocked();
}

/// The nearest one that isn't covered; things come before all else.
Ref<MapIconView> MapViewCamera::Pick(Vector3 place) const {
  const auto cover = SpriteEffect::Instance();
  Ref<MapIconView> best;
  // Grows by the factor that Draw gives to the signs: at a zoom of 220 both are doubled.
  const float reach = pickRadius * Mathf::Max(zoom / kNearView, 1.f);
  float least = reach;
  bool isThing = false;
  for (MapIconView& view : Alive(MapIconView::All())) {
    const auto followed = view.GetFollowedTransform();
    if (!followed || view.GetComponent<PlayerCharacter>() || IsOpenWay(view)) continue;
    const auto icon = view.GetIconObject();
    if (icon && !icon->activeInHierarchy()) continue;  // machines that sleep have none
    if (cover && !cover->IsRevealed(followed->Position())) continue;
    Vector3 way = followed->Position() - place;
    way.y = 0;
    const float distance = way.Magnitude();
    const bool isItem = bool(view.GetComponent<WorldItem>());
    // A thing within reach wins over a nearer sign of another sort: with a machine at 1 metre and
    // a thing at 3 the thing is taken, in whichever order they come. Within one sort the nearer
    // wins.
    if (distance >= reach || (isThing && !isItem)) continue;
    if (distance >= least && isItem == isThing) continue;
    best = &view;
    least = distance;
    isThing = isItem;
  }
  return best;
}

struct MapInfo {
  std::string title, text;
  Ref<Sprite> icon;
};

static std::string Translate(std::string_view term) {
  return Localizer::Translate(term, kHudTexts);
}

static MapInfo Describe(const WorldItem& item) {
  MapInfo info{item.GetLocalizedName(), item.GetLocalizedDescription(), item.icon};
  const auto& level = *LevelManager::Instance();
  // Counts those of its kind with the same nameKey, so three alike read as the name and × 3. Empty
  // refs in the registry are given an empty key instead of being followed.
  const auto count = std::ranges::count(level.itemRegistry[int(item.kind)], item.nameKey,
                                        [](const auto& it) { return it ? it->nameKey : ""; });
  if (count > 1) info.title += Text(" × ", count);
  if (item.HasLinkedObject()) info.text += " " + Translate("Something protects it.");
  if (item.tetherSet) info.text += " " + Translate("It hangs on a thread.");
  if (!level.itemRegistry[int(WorldItemKind::Marker)].empty() && !item.IsMainThing() &&
      item.kind != WorldItemKind::Marker)
    info.text += " " + Translate("A Candle will show where it stood.");
  return info;
}

// Goes from the particular to the general: a WorldItem, then a stand by what it offers, then the
// thing's own name. Without a DormancySwitch the answer is empty, and ShowInfo hides the panel.
static MapInfo Describe(const MapIconView& view) {
  if (const auto item = view.GetComponent<WorldItem>()) return Describe(*item);
  const auto thing = view.GetComponentInChildren<DormancySwitch>();
  if (!thing) return {};
  if (const auto stand = view.GetComponent<ItemDisplayStand>()) {
    const auto offer = stand->GetShownItem();
    if (!offer) return {Translate("Empty"), "", {}};
    return {offer->DisplayName(), offer->Description(), dynamic_cast<Sprite*>(offer->Icon().Get())};
  }
  MapInfo info{thing->GetLocalizedName(), thing->GetLocalizedDescription(), thing->icon};
  const auto device = view.GetComponent<InteractableDevice>();
  // Pick leaves out open ways, so a device that isn't locked is a spent one here. If it is both,
  // the alarm is what gets told.
  if (device)
    info.text = (device->IsLocked() ? Translate("Barred by the alarm")
                                    : InteractableDevice::HowToUnseal()) +
                ".";
  const auto key = view.GetComponent<TimedTargetToggler>();
  if (key && !key->IsOfUse()) info.text = Translate("All sealed ways are open.");
  return info;
}

/// Round its sign, which it would hide otherwise.
void MapViewCamera::RingRound(const Ref<MapIconView>& found) const {
  constexpr float kAlone = 44, kRound = 1.6f;  // canvas units; times as wide as a sign
  if (!cursor || !mapDisplay) return;
  const auto sign = found ? found->GetIconObject() : nullptr;
  // The scale is taken as the sign's width in metres. One of 10 metres at a zoom of 100 on a
  // display 800 units high gives 10 * 4 * 1.6 = 64; without a sign, kAlone is left.
  const float width = sign ? sign->transform->LocalScale().x : 0;
  const float unit = mapDisplay->Size().y / (2 * zoom);  // of the canvas, in a metre
  RectTransform::Of(*cursor)->SetSizeDelta(Vector2::One *
                                           Mathf::Max(kAlone, width * unit * kRound));
}

void MapViewCamera::ShowInfo() {
  Vector3 place;
  const bool isThere = FindPointer(place);
  if (cursor) cursor->SetEnabled(isThere);
  const Ref<MapIconView> found = isThere ? Pick(place) : nullptr;
  RingRound(found);
  // The same find keeps its text, so it isn't written anew while the pointer rests there. Finding
  // nothing passes through and clears the panel. The ring is drawn before this, as zooming changes
  // its size.
  if (!infoGroup || (found == picked_ && found)) return;
  picked_ = found;
  const MapInfo info = found ? Describe(*found) : MapInfo();
  infoGroup->SetAlpha(info.title.empty() ? 0 : 1);
  titleText->text = ToUpper(info.title);
  descriptionText->text = info.text;
  iconImage->sprite = info.icon;
  iconImage->SetEnabled(bool(info.icon));
}

}  // namespace halvorn
