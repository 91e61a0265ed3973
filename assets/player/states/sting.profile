// A Wasp's ten seconds: every shot hurts twice as much.
{ "CustomPostEffect12": { "edgesOnly": true, "clearMiddle": 0.58, "amount": 0.6, "stripes": 1.2, "speed": 1 } }
