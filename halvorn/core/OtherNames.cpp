// Other names by which prefabs may ask for components. Each is one job of a class that does
// several.

#include "engine/base/TypeNames.h"

namespace halvorn {

static const engine::OtherTypeNames kOtherNames{
    {"NavigationNode", "NavNode"},
    {"InterfaceVisibilityToggle", "HideWhenUiHidden"},
    {"DifficultyPage", "DifficultySelectPage"},
    {"GlLineOverlay", "WorldToScreenMapper"},
    {"TuningAsset", "LevelPrefabSettings"},
    {"GameConfigAsset", "FrontEndSettings"},

    // What ends by itself.
    {"SelfDestructTimer", "TimedSelfDestroy"},
    {"DetachedSelfDestruct", "TimedSelfDestroy"},
    {"ParticlePoolReturn", "PooledParticleDespawner"},
    {"ParticlesFinishedDestroyer", "ParticleAutoDisposer"},
    {"ParticleLifetimeEnder", "ParticleAutoDisposer"},
    {"LightFadeOut", "ParticleAutoDisposer"},

    // What turns, and what is shown of it.
    {"EffectSpinner", "ConstantRotator"},
    {"Rotator", "SimpleRotator"},
    {"SpaceRotator", "SimpleRotator"},
    {"FrameRateDisplay", "FrameRateCounter"},
    {"RealtimeFrameRateDisplay", "FrameRateCounter"},
    {"EffectPackImageEffect", "SingleShaderEffectBase"},
};

}  // namespace halvorn
