// Within reach of a whirl.
{ "CustomPostEffect03": { "pull": 0.009, "speed": 0.7, "rings": 1 } }
