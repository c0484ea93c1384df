#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <string>
#include <vector>

class Decal;
class Material;
class Texture;

// The plates are part of a model's panels. In a room each player but the first gets a number of his own, thrown over
// them, so that two cars of one model can be told apart.
class OwnersPlate : public Component {
public:
    std::string plate;               // the model's; it ends in four digits
    std::vector<Ref<Decal>> patches; // off until then

    static void AddTo(Node& car, const std::string& model);
    std::string PlateOf(int playerNumber) const;

    void Started() override;
    void Destroyed() override;

    FIELDS(Component, plate, patches)

private:
    Ref<Material> look;
    Ref<Texture> picture;
};
