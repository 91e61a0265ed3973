// Thrown about: dust on the eye.
{ "CustomPostEffect01": { "overlay": "player/states/dust", "strength": 0.45 } }
