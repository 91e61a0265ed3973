// Hidden behind a Moth's wings.
{ "CustomPostEffect11": { "pattern": "player/states/wings", "edgesOnly": true, "clearMiddle": 0.45, "amount": 0.7, "drift": 0.12, "breath": 0.18, "tiles": 9 } }
