#pragma once
#include "engine/core/Object.h"

class Texture;

Ref<Texture> SoftDot();
Ref<Texture> LampStar(); // what an eye sees around a bright lamp
