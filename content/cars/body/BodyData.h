#pragma once
#include "engine/core/Fields.h"
#include <array>
#include <vector>

using Points = std::vector<std::array<float, 2>>; // of a smooth curve or an outline

// The curves and numbers that make a car's body. Lengths in m; heights above the road, z from the middle between the
// axles, widths from the middle of the car.
struct BodyData {
    struct Face { // nose or tail
        float z = 2.2f;      // of its foremost point
        Points profile;      // height, how far it lies back there
        float bow = 0.15f;   // how far it lies back 0.8 m aside
        float corner = 0.3f; // radius seen from above
        FIELDS(void, z, profile, bow, corner)
    };
    struct Screen { // windscreen or rear window
        float baseZ = 0, baseY = 0.95f, topZ = 0, topY = 1.4f;
        float bow = 0.1f;    // how far it lies back 0.8 m aside
        float bulge = 0.02f; // in the middle of its height
        FIELDS(void, baseZ, baseY, topZ, topY, bow, bulge)
    };
    struct Outline { // of a lamp or an opening, in the front or rear view; it wraps round the corner
        Points corners;
        float round = 0.02f; // radius of the corners
        FIELDS(void, corners, round)
    };

    Points plan;                // z, half width
    Points section;             // height, how far the side lies within the half width
    float wedge = 0.02f;        // rise of the side's lines towards the tail, for each m
    Points deck;                // z, height of bonnet, belt and boot
    float deckCrown = 0.06f;    // how much lower 0.8 m aside
    Points roof;                // z, height
    float roofCrown = 0.07f;
    float skirt = 0;            // height of a black band along the lower edge
    float chrome = 0;           // width of a line round side windows and grille
    float cabinRound = 0.25f;   // radius between screens and roof
    float deckEdge = 0.07f, roofEdge = 0.1f; // radius
    Points sill;                // z, height of the lower edge
    float belt = 0.94f;         // height of the side windows' lower edge
    float crease = 0.72f;       // height of the line along the side
    float creaseDepth = 0.006f;
    float archGap = 0.04f;      // between tyre and body
    float flare = 0.012f;       // how far the arches stand out
    float archTrim = 0;         // width of a black band round the arches
    Face nose, tail;
    Screen windscreen, rearWindow;

    float pillarA = 0.08f, pillarC = 0.2f; // m, width
    std::vector<float> doors{0.9f, -0.1f, -0.95f}; // z of their gaps, from the front
    float bonnetWidth = 0.16f, bootWidth = 0.16f;  // from the body's side to the gap
    bool hatch = false;                            // the boot lid holds the rear window
    float bootLine = 0.75f;                        // height of the boot lid's lower edge
    std::array<float, 2> frontBumper{1.75f, 0.68f}, rearBumper{-1.85f, 0.62f}; // z and height where they end
    Colour grilleColour{0.3f, 0.3f, 0.32f, 1};
    float grilleSpacing = 0.04f, grilleBar = 0.014f;
    bool grilleUpright = false;
    float handleHeight = 0.80f, frontPlate = 0.40f, rearPlate = 0.50f; // above the road
    std::vector<float> exhausts{-0.5f, 0.5f};                          // m from the middle
    bool spareWheel = false, roofRails = false;
    Outline headlamp, tailLamp, grille, intake, vent, rearPanel;

    FIELDS(void, plan, section, wedge, deck, deckCrown, roof, roofCrown, deckEdge, roofEdge, sill, belt, crease,
           creaseDepth, archGap, flare, archTrim, skirt, chrome, cabinRound, hatch, nose, tail, windscreen, rearWindow, pillarA, pillarC, doors, bonnetWidth,
           bootWidth, bootLine, frontBumper, rearBumper,
           grilleColour, grilleSpacing, grilleBar, grilleUpright, handleHeight, frontPlate, rearPlate, exhausts, headlamp, tailLamp, grille, intake, vent, rearPanel, spareWheel,
           roofRails)
};
