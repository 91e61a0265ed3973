// A Moon shines, and machines sleep.
{ "CustomPostEffect09": { "edgesOnly": true, "clearMiddle": 0.15, "red": 0.72, "green": 0.86, "blue": 1.16, "saturation": 0.7, "brightness": 0.96 } }
