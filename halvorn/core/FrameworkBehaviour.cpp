/*
 * Gives a component its lists of neighbours, its switchable profiles and a way of switching off
 * that lets sounds end. GatherParts fills the lists on waking; recursive profile switches, notices
 * to siblings and the hiding of renderers run over them, so they see what the last gathering
 * found. Work on profiles goes through Parameters, which makes the registry on demand.
 * NotifyActiveChanged leads either to FinishDeactivation, which may repeat itself by timer, or to
 * ComeBack, which undoes what that has left pending.
 */
#include "halvorn/core/FrameworkBehaviour.h"

#include <algorithm>

#include "engine/audio/AudioSource.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/core/router/MessageRouter.h"

namespace halvorn {

DESCRIBE(FrameworkBehaviour, FIELDS(profiles))

// ---- What is around it -------------------------------------------------------------------------

Ref<Transform> FrameworkBehaviour::CachedParent() {
  // A parent once found is kept even if the object is hung elsewhere later; where there was none,
  // the next call looks again. The other lookups below work alike.
  return parent_ ? parent_ : parent_ = transform->Parent();
}
Ref<Transform> FrameworkBehaviour::CachedRoot() {
  return root_ ? root_ : root_ = transform->Root();
}
Ref<AudioSource> FrameworkBehaviour::CachedAudioSource() {
  return audioSource_ ? audioSource_ : audioSource_ = GetComponent<AudioSource>();
}
Ref<Collider> FrameworkBehaviour::CachedCollider() {
  return collider_ ? collider_ : collider_ = GetComponent<Collider>();
}
Ref<Camera> FrameworkBehaviour::CachedCamera() {
  return camera_ ? camera_ : camera_ = GetComponent<Camera>();
}
Ref<MessageRouter> FrameworkBehaviour::Router() {
  return router_ ? router_ : router_ = CachedRoot()->GetComponentInChildren<MessageRouter>();
}

void FrameworkBehaviour::RegisterWithRouter() {
  if (const auto router = Router()) router->Register(this);
}
void FrameworkBehaviour::UnregisterFromRouter() {
  if (const auto router = Router()) router->Unregister(this);
}

void FrameworkBehaviour::GatherParts() {
  const Ref<FrameworkBehaviour> self = this;
  childParts = GetComponentsInChildren<FrameworkBehaviour>(true);
  // Drops the component itself and its siblings too, since their parent is not their own
  // transform.
  std::erase_if(childParts, [&](auto& part) { return part->transform->Parent() != transform; });
  siblingParts = GetComponents<FrameworkBehaviour>();
  std::erase(siblingParts, self);
  rootParts = transform->Root()->GetComponentsInChildren<FrameworkBehaviour>(true);
  std::erase(rootParts, self);
  renderers = GetComponentsInChildren<Renderer>(true);
  audioSources = GetComponentsInChildren<AudioSource>(true);
  Parameters().SetProfileActive(ParameterWords::kDefaultProfile, enabled());
}

void FrameworkBehaviour::RefreshRenderers() {
  if (renderers.empty()) return;
  // The first renderer stands for the rest: if it lies below this object, the list is kept. If it
  // is gone, hangs elsewhere or sits on this very object, they are gathered anew. An empty list
  // stays empty.
  const Ref<Renderer> first = renderers.front();
  if (first && first->gameObject != gameObject && first->transform->IsChildOf(*transform)) return;
  renderers = GetComponentsInChildren<Renderer>(true);
}

bool FrameworkBehaviour::RenderersEnabled() const {
  return !renderers.empty() && renderers.front() && renderers.front()->enabled();
}

void FrameworkBehaviour::SetRenderersEnabled(bool enabled) {
  for (Renderer& renderer : Alive(renderers)) renderer.SetEnabled(enabled);
}

void FrameworkBehaviour::InitializeOnce() {
  if (initialized_) return;
  // The mark is set afterwards, so Initialize must not call InitializeOnce itself.
  Initialize();
  initialized_ = true;
}

// ---- Profiles ----------------------------------------------------------------------------------

ParameterRegistry& FrameworkBehaviour::Parameters() {
  // Whoever puts another list in its place drops the component's own values with the old one.
  if (!parameters_ || !ParameterRegistry::HasDefaultProfile(*this))
    parameters_ = std::make_unique<ParameterRegistry>(*this);
  return *parameters_;
}

void FrameworkBehaviour::SetProfileActive(std::string_view name, bool active, bool recursive,
                                          bool includeInactive) {
  Parameters().SetProfileActive(name, active);
  if (!recursive) return;
  // A part two levels down is reached through a part on the object between them. One that is
  // skipped here doesn't pass the switch on either.
  for (FrameworkBehaviour& part : Alive(childParts))
    if (includeInactive || (part.gameObject->activeSelf() && part.enabled()))
      part.SetProfileActive(name, active, true, includeInactive);
}

/// Its fields hold what the original's profiles have made of them.
void FrameworkBehaviour::OnCopied(const Component& original) {
  const auto& source = static_cast<const FrameworkBehaviour&>(original);
  // Relies on the default profile being the last in the list.
  if (source.parameters_ && ParameterRegistry::HasDefaultProfile(source))
    source.profiles.back().data.Apply(this);
}

void FrameworkBehaviour::ReloadParameters() {
  Parameters().ResetToDefault();
  OnParametersChanged();
}

void FrameworkBehaviour::ApplyDataSet(const TextDataSet& values) {
  values.Apply(this);
  ParameterRegistry::EnsureDefaultProfile(*this);
  OnParametersChanged();
}

TextDataSet FrameworkBehaviour::LoadParametersFromAsset(const TextAsset& asset) {
  TextDataSet values;
  values.ReadFromAsset(asset);
  ApplyDataSet(values);
  return values;
}

TextDataSet FrameworkBehaviour::LoadParametersFromResource(std::string_view name) {
  TextDataSet values;
  values.ReadFromResource(name);
  ApplyDataSet(values);
  return values;
}

// ---- Coming and going --------------------------------------------------------------------------

void FrameworkBehaviour::ActivateObject() {
  // Otherwise a timer still pending could call OnDeactivated on an object that is in use again.
  ComeBack();
  gameObject->SetActive(true);
}

void FrameworkBehaviour::DeactivateObject() { gameObject->SetActive(false); }

void FrameworkBehaviour::NotifyActiveChanged(bool active) {
  if (!active) {
    FinishDeactivation();
    for (FrameworkBehaviour& part : Alive(siblingParts)) part.FinishDeactivation();
    return;
  }
  // Brings the siblings back too, before the first OnActivated runs.
  ComeBack();
  OnActivated();
  for (FrameworkBehaviour& part : Alive(siblingParts)) part.OnActivated();
  RefreshRenderers();
}

void FrameworkBehaviour::FinishDeactivation() {
  // Looping sounds don't count, as they would put off the end for ever. On an object that is
  // already inactive nothing is waited for.
  const bool sounds = gameObject->activeInHierarchy() &&
                      std::any_of(audioSources.begin(), audioSources.end(), [](const auto& it) {
                        return it && it->isPlaying() && !it->loop;
                      });
  if (!sounds) return OnDeactivated();
  for (Renderer& renderer : Alive(renderers)) {
    // A renderer that was off already is not noted, so ComeBack leaves it off. Siblings share
    // renderers: the first one hides and notes them, the next finds them off. That is why ComeBack
    // must go over the siblings as well.
    if (!renderer.enabled()) continue;
    renderer.SetEnabled(false);
    vanished_.push_back(&renderer);
  }
  TimerScheduler::Schedule(0.1f, Bind<&FrameworkBehaviour::FinishDeactivation>(this),
                           &deactivation_);
}

/// Whoever waits for the end of sounds waits no longer, nor do the others of its object.
void FrameworkBehaviour::ComeBack() {
  const auto comeBack = [](FrameworkBehaviour& part) {
    part.deactivation_.Cancel();
    for (Renderer& renderer : Alive(part.vanished_)) renderer.SetEnabled(true);
    part.vanished_.clear();
  };
  comeBack(*this);
  for (FrameworkBehaviour& part : Alive(siblingParts)) comeBack(part);
}

}  // namespace halvorn
