#pragma once
#include "engine/core/Jobs.h"
#include "engine/math/Vec.h"
#include "vehicle/core/VOKA_GenericComponent.h"
#include <memory>
#include <stop_token>
#include <vector>

class Mesh;
class Model;

// The marks on one ground: a ring of sections, drawn as ribbons beside a model that shows them.
class VOKA_Skidmarks : public VOKA_GenericComponent {
public:
    struct MarkSection {
        Vec3 pos, normal;    // world; lifted off the ground
        Vec4 tangent;        // sideways, 1
        Vec3 posl, posr;     // its edges, once a second section has joined it
        float intensity = 0; // 0..1
        int lastIndex = 0;   // handle of the section before it in the strip, -1 = it begins one
    };

    int maxMarks = 1024;        // sections kept
    float groundOffset = 0.02f; // m
    float minDistance = 0.04f;  // m², between two sections of a strip

    // State
    Ref<Model> meshFilter;
    Ref<Mesh> mesh;
    int numMarks = 0; // sections since the last clean, and the next handle
    std::vector<MarkSection> skidmarks;
    bool updated = false;      // sections wait to be drawn
    bool asyncDrawing = false; // a task builds the ribbons

    int AddSkidMark(Vec3 pos, Vec3 normal, float intensity, float width, int lastIndex); // the handle, or -1
    void Clean();
    void DrawRaw(); // builds the ribbons here
    void Draw();    // lets a task build them

    void Created() override;
    void Enabled() override;
    void Disabled() override;
    void AfterFrame() override;
    void Destroyed() override;

    FIELDS(VOKA_GenericComponent, maxMarks, groundOffset, minDistance)

private:
    struct Ribbons;
    bool IsKept(int handle) const { return handle > numMarks - maxMarks && handle < numMarks; }
    void Join(MarkSection& section, MarkSection& before, float width) const;
    std::shared_ptr<Ribbons> Copied();
    void TakeDrawn();
    void Show(const Ribbons& ribbons);

    std::stop_source cancellationTokenSource;
    std::shared_ptr<Ribbons> ribbons; // memory of the last build, for the next one
    Task<std::shared_ptr<Ribbons>> drawing;
};
