// It is over.
{ "CustomPostEffect02": { "closing": 0.12, "amount": 1 } }
