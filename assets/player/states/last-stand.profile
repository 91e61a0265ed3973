// Time goes slowly, and everything is cut from paper.
{ "CustomPostEffect04": { "amount": 1, "tones": 5, "light": 1.1, "colour": 1.15 } }
