/*
 * Copies the last picture into a temporary texture, lays it over the whole screen and fades it to
 * clear. Destroying the board ends it, and OnDestroy then gives the texture back.
 */
#include "halvorn/lighting/screen/FadingPicture.h"

#include "engine/graphics/Graphics.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"

namespace halvorn {

DESCRIBE(FadingPicture)

void FadingPicture::Begin(float seconds) {
  const Ref<RenderTexture> last = Screen::Picture();
  // Without a finished picture nothing is created, and the change simply shows at once.
  if (!last || !last->IsCreated()) return;
  const auto board = GameObject::Create("Fading picture");
  board->AddComponent<RectTransform>();
  board->AddComponent<Canvas>()->sortingOrder = -1;  // what he reads on the screen stays sharp
  const auto picture = RenderTexture::GetTemporary(last->width(), last->height());
  Graphics::Blit(last, picture);
  board->AddComponent<FadingPicture>()->picture_ = picture;

  const auto place = GameObject::Create("Picture", board->transform)->AddComponent<RectTransform>();
  // Anchors at both corners and no extra size make it fill the canvas at any resolution.
  place->SetAnchorMin(Vector2::Zero);
  place->SetAnchorMax(Vector2::One);
  place->SetSizeDelta(Vector2::Zero);
  const auto shown = place->gameObject->AddComponent<RawImage>();
  shown->texture = picture;
  // Clicks must reach what lies underneath.
  shown->raycastTarget = false;
  shown->CrossFadeColor(Color::White.WithAlpha(0), seconds);
  Destroy(board, seconds);
}

void FadingPicture::OnDestroy() { RenderTexture::ReleaseTemporary(picture_); }

}  // namespace halvorn
