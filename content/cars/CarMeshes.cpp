#include "content/cars/CarMeshes.h"
#include "content/ContentFile.h"
#include "content/cars/CarData.h"
#include "content/cars/body/Fittings.h"
#include "content/cars/body/Ties.h"
#include "content/cars/body/WheelMesh.h"
#include "engine/core/Log.h"

#include <future>
#include <map>

namespace {
std::map<std::string, std::future<BodyMeshes>> underWay;

BodyMeshes Tailor(const CarData& car)
{
    const BodyShape shape(car);
    return BodyMeshes(shape, BodyLines(shape), car);
}

Box Append(MeshBuilder& builder, const MeshParts& parts) // gives their bounds
{
    const Ref<Mesh> mesh = parts.Build("");
    builder.Add(*mesh);
    const Box bounds = mesh->bounds;
    DestroyNow(mesh);
    return bounds;
}

void FinishPanels(CarMeshes& made, const BodyMeshes& sheets, const BodyShape& shape, const CarData& car)
{
    std::array<MeshBuilder, BodyMeshes::placeCount> panels;
    for (int i = 0; i < BodyMeshes::placeCount; ++i) made.panels[i].solid = Append(panels[i], sheets.panels[i]);
    MeshBuilder lamps, windows;
    Append(lamps, sheets.lamps);
    AddFittings(panels, lamps, shape, car);

    for (int i = 0; i < BodyMeshes::placeCount; ++i) {
        if (panels[i].VertexCount() == 0) continue;
        CarMeshes::Panel& panel = made.panels[i];
        panel.mesh = panels[i].Build(CarMeshes::panelNames[i]);
        TieFittings(*panel.mesh);
        // A mirror must not make the whole door as thick as it stands out.
        if (i < BodyMeshes::FrontLeftDoor) panel.solid = panel.mesh->bounds;
        if (sheets.windows[i].places.empty()) continue;
        if (CarMeshes::IsLoose(car, i)) panel.window = sheets.windows[i].Build("Window");
        else Append(windows, sheets.windows[i]);
    }
    made.windows = windows.Build("Windows");
    made.lampGlass = sheets.lampGlass.Build("Lamp glass");
    made.lamps = lamps.Build("Lamps");
}

CarMeshes Finish(const BodyMeshes& sheets, const CarData& car)
{
    const BodyShape shape(car);
    CarMeshes made;
    FinishPanels(made, sheets, shape, car);
    if (car.detachable) {
        MeshBuilder structure;
        AddStructure(structure, shape, car);
        made.structure = structure.Build("Structure");
    }
    MeshBuilder cabin;
    AddCabin(cabin, car);
    made.cabin = cabin.Build("Cabin");
    made.underside = sheets.underside.Build("Underside");
    made.lining = sheets.lining.Build("Lining");
    made.leftWheel = BuildWheelMesh(car, -1);
    made.rightWheel = BuildWheelMesh(car, 1);
    return made;
}

std::map<std::string, CarMeshes> finished;
} // namespace

bool CarMeshes::IsLoose(const CarData& car, int place) { return car.detachable && place > BodyMeshes::Wings; }

void CarMeshes::Prepare(const std::string& name)
{
    if (!finished.contains(name) && !underWay.contains(name))
        underWay[name] = std::async(std::launch::async, Tailor, CarData::Of(name));
}

const CarMeshes& CarMeshes::Of(const std::string& name, const CarData& car)
{
    CarMeshes& meshes = finished[name];
    if (meshes.cabin) return meshes;
    auto prepared = underWay.extract(name);
    const BodyMeshes sheets = prepared ? prepared.mapped().get() : Tailor(car);
    if (!sheets.crumpled) return meshes = Finish(sheets, car);

    LogError(ContentPath("cars/" + name + ".json") + ": the curves of body contradict each other; the usual one serves.");
    CarData usual = car;
    usual.body = {};
    return meshes = Finish(Tailor(usual), usual);
}
