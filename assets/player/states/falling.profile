// A long fall.
{ "CustomPostEffect18": { "waves": 0.35, "strength": 1.2, "speed": 2.5, "depth": 0.7, "glints": 0.5 } }
