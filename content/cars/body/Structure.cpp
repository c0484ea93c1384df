// What lies behind panels that can come off: engine bay, boot, and the beams behind the bumpers. Small pieces, so that
// dents bend it with the panels before it.
#include "content/cars/CarData.h"
#include "content/cars/body/BodyShape.h"
#include "content/cars/body/Fittings.h"
#include "engine/math/Rotation.h"

namespace {

constexpr Colour sheet{0.11f, 0.11f, 0.12f, 1}, iron{0.24f, 0.25f, 0.26f, 1}, cover{0.15f, 0.15f, 0.16f, 1},
    beam{0.42f, 0.43f, 0.45f, 1};

class Structure {
public:
    Structure(MeshBuilder& mesh, const BodyShape& shape, const CarData& car) : mesh(mesh), shape(shape), car(car) {}

    // From the wall before the cabin to the bumper
    void AddFront()
    {
        const BodyData& body = car.body;
        const float wall = body.windscreen.baseZ + 0.02f, end = body.nose.z - 0.34f;
        const float floor = shape.SillHeight(end) + 0.1f;
        AddTub(wall, end, floor);
        AddBeam(body.nose.z - 0.23f, (body.frontBumper[1] + floor) / 2 - 0.02f, 1);

        mesh.colour = cover;
        const float top = shape.DeckHeight(end) - 0.1f;
        AddRow({0, (floor + top) / 2, end + 0.02f}, {1.1f, top - floor, 0.05f}); // radiator
        mesh.colour = iron;
        const float middle = (wall + end) / 2, height = shape.DeckHeight(middle) - 0.16f - floor;
        Box({0, floor + height / 2, middle}, {0.56f, height, (end - wall) * 0.62f});
        mesh.colour = cover;
        Box({0, floor + height + 0.01f, middle}, {0.40f, 0.05f, (end - wall) * 0.5f});
        Box({-0.46f, floor + height * 0.6f, middle + 0.2f}, {0.18f, 0.18f, 0.26f});
    }

    void AddRear()
    {
        const BodyData& body = car.body;
        const float end = body.tail.z + 0.24f;
        const float floor = body.rearBumper[1] - 0.06f;
        AddTub(end, body.rearWindow.baseZ + 0.1f, floor);
        AddBeam(body.tail.z + 0.12f, floor - 0.04f, -1);
    }

private:
    void Box(Vec3 middle, Vec3 size) { mesh.At(middle - Vec3{0, car.rootHeight, 0}).Box(size); }

    void AddRow(Vec3 middle, Vec3 size) // across the car, in pieces
    {
        constexpr int pieces = 8;
        for (int i = 0; i < pieces; ++i)
            Box(middle + Vec3{size.x * ((float(i) + 0.5f) / pieces - 0.5f), 0, 0}, {size.x / pieces, size.y, size.z});
    }

    // Floor and walls, a little within the panels
    void AddTub(float back, float front, float floor)
    {
        mesh.colour = sheet;
        constexpr int pieces = 6;
        const float length = (front - back) / pieces;
        for (int i = 0; i < pieces; ++i) {
            const float z = back + length * (float(i) + 0.5f), top = shape.DeckHeight(z) - 0.11f;
            AddRow({0, floor, z}, {1.2f, 0.02f, length});
            for (const float side : {-1.f, 1.f}) Box({side * 0.6f, (floor + top) / 2, z}, {0.02f, top - floor, length});
        }
    }

    // Behind the bumper, bent like it
    void AddBeam(float z, float height, float way)
    {
        mesh.colour = beam;
        constexpr int pieces = 10;
        constexpr float width = 1.2f;
        const float bow = way > 0 ? car.body.nose.bow : car.body.tail.bow;
        for (int i = 0; i < pieces; ++i) {
            const float x = width * ((float(i) + 0.5f) / pieces - 0.5f), back = bow * (x / 0.8f) * (x / 0.8f);
            Box({x, height, z - way * back}, {width / pieces, 0.12f, 0.06f});
        }
    }

    MeshBuilder& mesh;
    const BodyShape& shape;
    const CarData& car;
};

} // namespace

void AddStructure(MeshBuilder& mesh, const BodyShape& shape, const CarData& car)
{
    Structure structure(mesh, shape, car);
    structure.AddFront();
    structure.AddRear();
}
