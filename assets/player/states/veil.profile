// A Veil hangs over the map.
{ "CustomPostEffect20": { "size": 3, "slip": 0.008, "strength": 0.4, "amount": 1, "speed": 1, "paleness": 0.6 } }
