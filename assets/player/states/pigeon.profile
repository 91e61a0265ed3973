// A Pigeon leads the way: only what shines has colour.
{ "CustomPostEffect19": { "amount": 0.75, "threshold": 0.82, "softness": 0.08 } }
