// A Snail's shell: nothing hurts.
{ "CustomPostEffect10": { "edgesOnly": true, "clearMiddle": 0.42, "amount": 0.85, "coils": 1, "speed": 1.5 } }
