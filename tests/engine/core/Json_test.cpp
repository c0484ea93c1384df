#include "engine/core/Json.h"

#include "engine/math/Curve.h"
#include "engine/math/Numbers.h"
#include "engine/math/Random.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace {
enum class Gearing : uint8_t { Short, Long };
struct Wheel {
    float radius = 0.34f;
    Vec3 offset{1, 2, 3};
    bool powered = true;
    FIELDS(void, radius, offset, powered)
};
struct Base {
    int id = 7;
    FIELDS(void, id)
};
struct Car : Base {
    std::string title = "car";
    std::vector<Wheel> wheels;
    std::vector<bool> lamps;
    float spare[2] = {1, 2};
    Gearing gearing = Gearing::Long;
    double odometer = 0.1;
    uint64_t money = 0;
    Curve torque;
    std::shared_ptr<Wheel> steering;
    int runTime = 5; // not authored
    FIELDS(Base, title, wheels, lamps, spare, gearing, odometer, money, torque, steering)
};
} // namespace

TEST(Json, RoundTripAndShape)
{
    Car car;
    car.id = -3;
    car.title = "Übung \"1\"\\\n\x01 \xF0\x9F\x9A\x97";
    car.wheels = {{0.5f, {0.1f, 1e-45f, 100000}, false}, {}};
    car.lamps = {true, false, true};
    car.money = UINT64_MAX;
    car.torque = Curve::Line(0, 1, 2, 3);
    car.steering = std::make_shared<Wheel>(Wheel{9, {}, true});
    for (const JsonStyle style : {JsonStyle::Compact, JsonStyle::Indented}) {
        const std::string text = ToJson(car, style);
        const auto tree = nlohmann::ordered_json::parse(text); // another reader agrees
        EXPECT_EQ(tree["title"], car.title);
        EXPECT_EQ(tree["gearing"], 1);
        EXPECT_EQ(tree.begin().key(), "id");
        EXPECT_EQ(tree.dump(style == JsonStyle::Compact ? -1 : 4), text);
        Car read;
        const JsonResult result = FromJson(text, read);
        EXPECT_EQ(result.Report(), "");
        EXPECT_EQ(ToJson(read), ToJson(car));
        EXPECT_EQ(read.lamps, car.lamps);
        EXPECT_EQ(read.steering->radius, 9);
    }
    EXPECT_EQ(ToJson(Car{}).substr(0, 54), R"({"id":7,"title":"car","wheels":[],"lamps":[],"spare":[)");
    EXPECT_EQ(ToJson(Wheel{notANumber, {infinity, 0, 0}}),
              R"({"radius":0,"offset":{"x":0,"y":0,"z":0},"powered":true})");
    EXPECT_EQ(ToJson(Base{}, JsonStyle::Indented), "{\n    \"id\": 7\n}");
}

TEST(Json, RandomFloatsComeBackBitForBit)
{
    Random::Seed(2);
    std::vector<float> numbers{-0.f, 1e-45f, 3.4028235e38f}, read;
    while (numbers.size() < 200'000) {
        const auto bits = static_cast<uint32_t>(Random::Bits());
        float x;
        std::memcpy(&x, &bits, 4);
        if (std::isfinite(x)) numbers.push_back(x);
    }
    ASSERT_TRUE(FromJson(ToJson(numbers), read));
    ASSERT_EQ(read.size(), numbers.size());
    EXPECT_EQ(std::memcmp(read.data(), numbers.data(), numbers.size() * 4), 0);
}

TEST(Json, MissingSurplusAndWrongKeysKeepTheDefaults)
{
    Car car;
    const JsonResult result = FromJson(R"({
        "title": 5, "unknown": {"a": [1, {"b": "}"}]}, "odometer": 3,
        "wheels": [{"radius": "big", "powered": false}, {"offset": {"x": 1.5}, "radius": 2}],
        "spare": [8, 9, 10], "id": 2.5, "gearing": 300, "lamps": null, "money": -1
    })",
                                       car);
    EXPECT_TRUE(result);
    EXPECT_EQ(car.title, "car");
    EXPECT_EQ(car.odometer, 3);
    EXPECT_EQ(car.wheels[0].radius, 0.34f);
    EXPECT_FALSE(car.wheels[0].powered);
    EXPECT_EQ(car.wheels[1].offset.x, 1.5f);
    EXPECT_EQ(car.wheels[1].offset.z, 3);
    EXPECT_EQ(car.spare[1], 9);
    EXPECT_EQ(car.id, 7);
    EXPECT_EQ(car.gearing, Gearing::Long);
    ASSERT_EQ(result.wrong.size(), 5u);
    EXPECT_EQ(result.wrong[0], "line 2: title should be a string but is a number");
    EXPECT_EQ(result.wrong[1], "line 3: wheels[0].radius should be a number but is a string");
    const std::vector<std::string> missing{
        "wheels[0].offset", "wheels[1].offset.y", "wheels[1].offset.z", "wheels[1].powered", "torque", "steering"};
    EXPECT_EQ(result.missing, missing);
}

TEST(Json, EscapesGiveTheirCharacters)
{
    Car car;
    EXPECT_TRUE(FromJson(R"({"title": "\u0041\u00e9\u20ac\ud83d\ude00\ud83d.\n\/"})", car));
    EXPECT_EQ(car.title, "Aé€😀\xef\xbf\xbd.\n/");
}

TEST(Json, BrokenTextLeavesTheRecordAlone)
{
    Car car;
    car.wheels.resize(2);
    const std::string whole = ToJson(car, JsonStyle::Indented), before = ToJson(car);
    for (size_t length = 0; length < whole.size(); length++) { // cut off anywhere
        const JsonResult cut = FromJson(whole.substr(0, length), car);
        ASSERT_FALSE(cut) << length;
        ASSERT_TRUE(cut.error.starts_with("line ")) << cut.error;
    }
    for (const char* text : {R"({"id": 01})", R"({"id": 1,})", R"({"id" 1})", R"({"id": 1} x)", R"([1 2])",
                             R"({id: 1})", "{\"title\": \"a\nb\"}", R"({"title": "\q"})", R"({"title": "\u12g4"})",
                             R"({"id": -})", R"({"id": 1.e3})", "nul", ""})
        EXPECT_FALSE(FromJson(text, car)) << text;
    EXPECT_FALSE(FromJson(std::string(1'000'000, '['), car)) << "deep nesting must not break the stack";
    EXPECT_EQ(ToJson(car), before);
    EXPECT_EQ(FromJson("{\n\"id\": 1\n\"title\": \"x\"}", car).error, "line 3: a comma or } is missing");
}

TEST(Json, ReportsWithoutARecord)
{
    JsonWriter report(JsonStyle::Compact);
    report.Begin().Member("passed", 3).Key("checks").BeginList();
    report.Begin().Member("name", "grip").Member("ok", true).Member("value", 0.5f).End();
    report.Begin().End().EndList().Member("wheel", Base{}).Key("raw").Literal("1.50").End();
    EXPECT_EQ(report.text,
              R"({"passed":3,"checks":[{"name":"grip","ok":true,"value":0.5},{}],"wheel":{"id":7},"raw":1.50})");
}
