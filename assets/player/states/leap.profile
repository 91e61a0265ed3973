// Somewhere else at once, by a Flea or a Cat: the new place comes together stone by stone.
{ "CustomPostEffect14": { "amount": 0.9, "joint": 1, "relief": 0.8, "unevenness": 1, "shimmer": 1, "customResolution": true, "resolution": [1024, 576] } }
