// In the cloud that is left of a burr.
{ "CustomPostEffect08": { "amount": 0.9, "distance": 2.2, "doubles": 3 } }
