// In the lift.
{ "CustomPostEffect17": { "length": 2, "speed": 0.9, "strength": 0.8 } }
