// It is over.
{ "CustomPostEffect02": { "closing": 0.42, "amount": 1 } }
