// Where lightning is about to strike.
{ "CustomPostEffect07": { "across": 0.0035, "up": 0.0045 } }
