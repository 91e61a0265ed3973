#include "halvorn/hud/panels/CanvasGroupFader.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(CanvasGroupFader)

void CanvasGroupFader::FadeIn(float) {}
void CanvasGroupFader::BeginFade() {}
void CanvasGroupFader::Hide() {}
void CanvasGroupFader::Update() {}
void CanvasGroupFader::Begin(float, float) {}

}  // namespace halvorn
