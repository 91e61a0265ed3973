// Hidden behind a Moth's wings.
{ "CustomPostEffect11": { "pattern": "player/states/wings", "edgesOnly": true, "clearMiddle": 0.3, "amount": 0.9, "drift": 0.12, "breath": 0.18, "tiles": 9 } }
