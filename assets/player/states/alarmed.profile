// The level is after him: strips of the picture slip now and then, little enough to aim by.
{ "CustomPostEffect15": { "mode": 2, "interval": [0.5, 2.4], "bands": 2.2, "share": 1.2, "speed": 1.2, "slip": 0.3, "glow": 0.5 } }
