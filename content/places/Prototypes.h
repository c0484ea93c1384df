#pragma once

// Two benches for trying cars, each on the test field with a few things to run into.
void BuildPrototypeRunner();  // a new car at the start for each try; slow motion
void BuildPrototypeManager(); // swaps cars while they drive; telemetry
