#pragma once

void AddDemoMenu(); // a button for each demo scene; it outlives the scene
