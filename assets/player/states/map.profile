// The overview is a printed map.
{ "CustomPostEffect13": { "dots": 240, "softness": 0.08, "smear": 0.01, "roughness": 0.03, "contrast": 1.25 } }
