// The view while playing. What is listed here can be faded. Its focus lies right before the eye, so
// that behind a page all is as soft: what stood ten metres away stayed sharp in the glow of the rest.
{
  "DepthOfField": { "focusDistance": 0.5, "aperture": 26, "focalLength": 1 },
  "ColorGrading": { "gain": [1, 1, 1, 0], "colorFilter": "#FFFFFF", "saturation": 0, "contrast": 0, "postExposure": 0 },
  "ChromaticAberration": { "intensity": 0 },
  "SpeedBlur": { "intensity": 0 },
  "CustomPostEffect05": { "amount": 1 }
}
