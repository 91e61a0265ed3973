/*
 * Lends copies of the image effects beside a ViewEffects to a camera while they are to be seen.
 * Each LateUpdate works out how much is wanted, fades towards it, lets a stronger rival of the
 * same kind go first, and then lends, updates or takes back the copies. Rivals find each other
 * through a list of all enabled views and compare the values of the last frame. Before play, each
 * kind of effect is drawn once at a small size, so that its first real use needs no preparation.
 */
#include "halvorn/lighting/film/ViewEffects.h"

#include <algorithm>
#include <set>

#include "engine/base/Time.h"
#include "engine/graphics/FirstSights.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Messenger.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "halvorn/lighting/film/ImageEffectBase.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(ViewEffects,
         FIELDS(radius, innerRadius, fadeTime, playTime, playsAtOnce, onlyInSight, overWeapons),
         CALLS(Play))
DESCRIBE(CameraDepthEnabler, NEEDS(Camera))

static std::string WhyUnseen(const Component& component) {
  if (dynamic_cast<const ViewEffects*>(&component) && !component.GetComponent<ImageEffectBase>())
    return "ViewEffects does nothing without an effect beside it, such as FastBlurEffect";
  if (dynamic_cast<const ImageEffectBase*>(&component) && !component.GetComponent<Camera>() &&
      !component.GetComponent<ViewEffects>())
    return Text(component.Type().name, " does nothing without a Camera or ViewEffects beside it");
  return {};
}
AT_START(AlsoCheck(&WhyUnseen));

/// Puts a copy of an effect beside a camera.
static Ref<ImageEffectBase> CopyTo(const Camera& camera, const ImageEffectBase& effect) {
  const Ref<Component> copy = camera.gameObject->AddComponent(effect.Type());
  Object *to = copy.Get(), *from = const_cast<ImageEffectBase*>(&effect);
  // The concrete class isn't known here, so the copying follows its description; a field that
  // isn't described keeps what the constructor gave it.
  for (const Field& field : effect.Type().fields)
    field.kind->copy(field.address(to), field.address(from));
  return static_cast<ImageEffectBase*>(copy.Get());
}

/// Draws an effect once over a small picture.
static void Rehearse(const ImageEffectBase& effect) {
  const Ref<Camera> eye = Camera::main();
  // At quality 0 LateUpdate shows nothing either, so there is nothing to rehearse.
  if (!eye || QualitySettings::GetQualityLevel() == 0) return;
  // The camera's mode is put back at the end, whatever the copy changes in it.
  const auto depthMode = eye->depthTextureMode;
  const Ref<ImageEffectBase> copy = CopyTo(*eye, effect);
  copy->amount = 0.5f;  // so that it is mixed, too
  const bool isFinished = dynamic_cast<const OnFinishedPicture*>(&effect);
  const auto take = [&] {  // no side is a power of two: drivers have other programs for those
    return RenderTexture::GetTemporary(
        74, 46, 0, isFinished ? RenderTextureFormat::Default : RenderTextureFormat::DefaultHDR);
  };
  const Ref<RenderTexture> before = take(), after = take();
  // The copy is sent its message directly, because no camera is drawing now.
  Messenger::SendTo<&Messenger::OnRenderImage>(*copy, MessageIndex::OnRenderImage, *before,
                                               after.Get());
  RenderTexture::ReleaseTemporary(before);
  RenderTexture::ReleaseTemporary(after);
  // Gone at once, so that the camera doesn't draw with it later in this frame.
  Object::DestroyImmediate(copy);
  eye->depthTextureMode = depthMode;
}

/// One of each kind that is lent to players, be it in a file or on a page that is still closed.
static void ListRehearsals(std::vector<std::function<void()>>& work) {
  std::vector<Ref<ViewEffects>> views = Object::FindObjectsOfType<ViewEffects>(true);
  for (const Ref<Object>& object : Resources::Loaded())
    if (auto* view = dynamic_cast<ViewEffects*>(object.Get())) views.emplace_back(view);
  std::set<const TypeInfo*> known;
  for (const ViewEffects& view : Alive(views))
    for (const Ref<ImageEffectBase>& effect : view.GetComponents<ImageEffectBase>())
      if (known.insert(&effect->Type()).second)
        work.emplace_back([effect] {
          // The work runs later, when the effect may be gone.
          if (effect) Rehearse(*effect);
        });
}
AT_START(AlsoPrepare(&ListRehearsals));

// In the order of enabling, which decides between equals in IsOutdone.
static std::vector<ViewEffects*> enabledViews;

void ViewEffects::OnEnable() { enabledViews.push_back(this); }

void ViewEffects::Start() {
  own_ = GetComponents<ImageEffectBase>();
  page_ = GetComponentInParent<CanvasGroup>();
  OnSpawned();
}

void ViewEffects::OnSpawned() {
  if (playsAtOnce) Play();
}

// Playing again starts the time over and doesn't add to it.
void ViewEffects::Play() { playsUntil_ = Time::time + playTime; }

void ViewEffects::LateUpdate() {
  const Ref<Camera> eye = Camera::main();
  const float wanted = eye && QualitySettings::GetQualityLevel() > 0 ? Wanted(*eye) : 0;
  // A page fades by itself, so its opacity is followed directly. Otherwise a fadeTime of 0.3 moves
  // 0.1 in a frame of 0.03 s, also while the game's time stands still.
  shown_ = page_ || fadeTime <= 0
               ? wanted
               : Mathf::MoveTowards(shown_, wanted, Time::unscaledDeltaTime / fadeTime);
  // Written even when outdone, since the others need it in the next frame.
  shownBefore_[Time::frameCount % 2] = shown_;
  const Ref<Camera> borrower = shown_ > 0 && !IsOutdone() ? Borrower(eye) : nullptr;
  // A change of camera takes back and lends again within the same frame, as TakeBack empties
  // lent_.
  if (borrower != camera_) TakeBack();
  if (borrower && lent_.empty()) Lend(borrower);
  // Only the amount is kept up to date; other fields stay as they were when lent.
  for (std::size_t i = 0; i < lent_.size(); ++i)
    if (lent_[i] && own_[i]) lent_[i]->amount = own_[i]->amount * shown_;
}

float ViewEffects::Wanted(const Camera& eye) const {
  // playsUntil_ starts at -1, so with a playTime nothing shows before the first Play.
  if (playTime > 0 && Time::time > playsUntil_) return 0;
  const float most = page_ ? page_->Alpha() : 1;
  const auto player = PlayerCharacter::Instance();
  if (!page_ && player && player->hub && player->IsDead()) return 0;  // he reads how it ended
  if (radius <= 0) return most;
  const Vector3 from = transform->Position(), to = eye.transform->Position();
  const float away = Vector3::Distance(from, to);
  // The distance comes first and spares the line test for whatever is too far away.
  if (away >= radius || (onlyInSight && SceneObjectUtility::IsLineBlocked(from, to))) return 0;
  // With radius 11 and innerRadius 3, a distance of 7 gives 4 / 8 = 0.5. The 0.01 avoids a
  // division by zero where both radii are equal.
  return most * Mathf::Clamp01((radius - away) / Mathf::Max(radius - innerRadius, 0.01f));
}

bool ViewEffects::IsOutdone() const {
  if (radius <= 0) return false;
  // Frame 10 writes slot 0 and reads slot 1, so the outcome doesn't depend on whose LateUpdate
  // runs first.
  const int last = (Time::frameCount + 1) % 2;
  const auto isOfKind = [](const Ref<ImageEffectBase>& a, const Ref<ImageEffectBase>& b) {
    return a && b && &a->Type() == &b->Type();
  };
  bool isEarlier = true;  // than this one, which counts where both are as near
  for (const ViewEffects* other : enabledViews) {
    if (other == this) {
      isEarlier = false;
      continue;
    }
    // Of two that are equally strong the one enabled earlier wins, so they neither both show nor
    // both hide. A rival counts only with the same effects in the same order.
    const float more = other->shownBefore_[last] - shownBefore_[last];
    if (other->shownBefore_[last] > 0 && (more > 0 || (more == 0 && isEarlier)) &&
        other->radius > 0 && std::ranges::equal(own_, other->own_, isOfKind))
      return true;
  }
  return false;
}

/// Whatever is held is drawn later, by another camera.
Ref<Camera> ViewEffects::Borrower(Ref<Camera> eye) const {
  if (overWeapons)
    for (const Ref<Camera>& camera : Camera::AllCameras())
      if (!camera->targetTexture) eye = camera;
  return eye;
}

void ViewEffects::Lend(Ref<Camera> camera) {
  camera_ = camera;
  for (const ImageEffectBase& own : Alive(own_)) {
    lent_.push_back(CopyTo(*camera, own));
    // Added to the mode, so that what other effects need from this camera is kept.
    camera->depthTextureMode |= own.Needs();
  }
}

void ViewEffects::TakeBack() {
  for (ImageEffectBase& effect : Alive(lent_)) effect.Remove();
  lent_.clear();
  camera_ = nullptr;
}

void ViewEffects::OnDisable() {
  std::erase(enabledViews, this);
  // LateUpdate no longer runs, so the copies fade by themselves and are let go here. Half shown,
  // with 0.3 s, they take 0.15 s, the same speed as before.
  for (ImageEffectBase& effect : Alive(lent_))
    effect.FadeAway(page_ ? 0 : fadeTime * shown_);  // pages are gone at once, too
  lent_.clear();
  camera_ = nullptr;
  // A thing that is enabled again fades in from nothing.
  shown_ = shownBefore_[0] = shownBefore_[1] = 0;
}

void CameraDepthEnabler::OnPreCull() {
  const auto camera = GetComponent<Camera>();
  // Asked before each culling, so the mode comes back if something clears it.
  if (!camera->depthTextureMode) camera->depthTextureMode = DepthTextureMode::Depth;
}

}  // namespace halvorn
