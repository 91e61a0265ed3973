// Near the veil one sees only what somebody remembers of the place.
{ "CustomScreenEffectSettings": { "tintColour": "ink", "washed": 0.35, "hatching": 0.6, "fades": false, "least": 0.18 } }
