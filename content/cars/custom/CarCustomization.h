#pragma once
class Node;
struct CarData;

// The car's customizer with its managers, and the parts that they show.
void AddCustomization(Node& root, const CarData& car);
void OfferCustomization(); // wheels, and the templates with which authors equip other cars
