// While he chooses who to be: whoever stands there is sharp, and the base steps back behind him.
{
  "DepthOfField": { "focusDistance": 4.2, "aperture": 2, "focalLength": 50 },
  "ColorGrading": { "saturation": -8 }
}
