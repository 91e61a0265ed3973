// Within reach of a whirl.
{ "CustomPostEffect03": { "pull": 0.016, "speed": 0.7, "rings": 1 } }
