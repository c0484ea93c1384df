#pragma once
// The round map on the driving screen, and what it shows beside the streets.
#include "engine/core/Node.h"

class MeshBuilder;
class Model;

LayerMask MapLayers();     // only the map's camera sees them
void OfferMinimapPieces(); // the templates of its camera and of the vehicles' signs
void AddMinimap(Ref<Node> screen);

Ref<Model> AddMapShape(std::string name, Ref<Node> parent, MeshBuilder&, const char* layer);

enum class MapSign { Mission, Gate, Online, Repair, Garage };
Ref<Model> AddMapSign(Ref<Node> place, MapSign); // white shapes take "_BaseColor"
