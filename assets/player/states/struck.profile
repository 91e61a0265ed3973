// Hit a moment ago.
{ "CustomPostEffect06": { "across": 0.008, "up": 0.003 } }
