// The level is after him.
{ "CustomPostEffect15": { "mode": 2, "interval": [0.5, 2.4], "bands": 2.2, "share": 2, "speed": 1.2, "glow": 0.8, "parting": 1 } }
