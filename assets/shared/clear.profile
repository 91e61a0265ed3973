// The view while playing. What is listed here can be faded.
{
  "DepthOfField": { "aperture": 1.25, "focalLength": 1 },
  "ColorGrading": { "gain": [1, 1, 1, 0], "colorFilter": "#FFFFFF", "saturation": 0, "contrast": 0, "postExposure": 0 },
  "ChromaticAberration": { "intensity": 0 },
  "SpeedBlur": { "intensity": 0 },
  "CustomPostEffect05": { "amount": 1 }
}
