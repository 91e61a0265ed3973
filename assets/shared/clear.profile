// The view while playing. What is listed here can be faded.
{
  "DepthOfField": { "focalLength": 1 },
  "ColorGrading": { "gain": [1, 1, 1, 0] }
}
