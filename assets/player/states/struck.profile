// Hit a moment ago.
{ "CustomPostEffect06": { "across": 0.0025, "up": 0.001 } }
