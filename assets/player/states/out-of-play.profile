// Taken out of the level: the world is a picture now.
{ "CustomPostEffect14": { "amount": 0.9, "joint": 1, "relief": 0.8, "unevenness": 1, "shimmer": 1, "customResolution": true, "resolution": [1024, 576] } }
