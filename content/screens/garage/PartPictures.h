#pragma once
#include "engine/core/Object.h"

class Material;
class Sprite;

// Pictures of what the shop sells; index -1 is the car as it was built. Each is made at its first use, then kept.
Ref<Sprite> WheelPicture(int index);
Ref<Sprite> SpoilerPicture(int index);
Ref<Sprite> DecalPicture(Ref<Material> decal);
Ref<Sprite> NothingPicture(); // a crossed ring, white
