// Near a Dawn, which pulls at everything, and at the time.
{ "CustomPostEffect21": { "refreshRate": 0.3, "strength": 0.9, "scale": 0.35, "holdThreshold": 0.9 } }
