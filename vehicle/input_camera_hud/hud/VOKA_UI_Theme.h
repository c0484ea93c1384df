#pragma once
#include "engine/core/Fields.h"
#include <string>
#include <vector>

class Sprite;

// Pictures that take the place of others.
class VOKA_UI_Theme : public Asset {
public:
    struct SpritePair {
        Ref<Sprite> original, themed;
        FIELDS(void, original, themed)
    };

    std::string themeName = "New Theme";
    std::vector<SpritePair> spritePairs;

    FIELDS(Asset, themeName, spritePairs)
};
