// Behind a menu that lies over the game: the world is blurred and steps back.
{
  "DepthOfField": { "focusDistance": 0.4, "aperture": 2, "focalLength": 50 },
  "ColorGrading": { "gain": [0.75, 0.72, 0.85, 0], "saturation": -25 }
}
