#pragma once

// From now on the loading picture is shown before each scene is built. It stays until the scene's first frame.
void ShowPictureWhileLoading();
