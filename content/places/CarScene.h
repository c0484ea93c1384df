#pragma once

// All cars side by side on a plain floor in the afternoon sun; the camera goes round them.
void BuildCarScene();
