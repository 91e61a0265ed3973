// No energy is left to fly or dash.
{ "CustomPostEffect16": { "mode": 1, "failing": 0.55, "speed": 0.8, "paleness": 0.8, "edge": 1 } }
