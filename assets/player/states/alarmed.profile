// The level is after him: strips of light run over the picture. Nothing in it moves, as one must aim.
{ "CustomPostEffect15": { "mode": 1, "bands": 2.2, "share": 1, "speed": 1.2, "slip": 0.06, "glow": 0.8 } }
