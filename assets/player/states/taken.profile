// Something is his.
{ "CustomPostEffect22": { "width": 1.2, "strength": 1, "bend": 1, "warmth": 1 } }
