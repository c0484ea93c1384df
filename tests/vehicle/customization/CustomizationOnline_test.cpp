// What one player chooses, the others see: two cars in a room, one of them steered by a second player's session.
#include "engine/net/Client.h"
#include "tests/engine/net/TestNet.h"
#include "tests/vehicle/customization/CustomCar.h"

namespace {

struct CustomizationOnline : CustomCar {
    static inline const CustomCar* builder = nullptr;

    CustomizationOnline()
    {
        builder = this;
        OfferTemplate("Car", [](Node& root) {
            builder->BuildCustomCar(&root);
            const Ref<NetView> view = root.Add<NetView>();
            view->synchronisation = NetView::Sync::Unreliable;
        });
        Net().UseTransport(std::make_unique<MemoryTransport>(net));
        bob.Connect(TestSettings());
        Frames(5);
        bob.JoinOrCreateRoom("Town", {});
        Net().Connect(TestSettings());
        Frames(5);
        Net().JoinOrCreateRoom("Town");
        Frames(5);
        mine = Net().Instantiate("Car", {0, 0.47f, 0}, {})->InTree<VOKA_Customizer>();
        bob.Spawn(1001);
        Frames(5);
        theirs = NetView::Find(1001)->node->InTree<VOKA_Customizer>();
    }
    ~CustomizationOnline() override { EndGame(); }

    void Frames(int count)
    {
        for (int i = 0; i < count; ++i) {
            bob.Flush();
            net.Step(1 / 60.);
            bob.Dispatch();
            OneFrame();
        }
    }
    // Bob's car sends what ours sent last.
    void Echo()
    {
        bob.events.clear();
        Frames(10);
        const auto stream = std::find_if(bob.events.rbegin(), bob.events.rend(),
                                         [](const NetEvent& e) { return e.kind == NetEvent::Stream; });
        ASSERT_NE(stream, bob.events.rend());
        Bytes records = stream->bytes;
        const int view = 1001;
        std::memcpy(records.data(), &view, sizeof view);
        bob.SendStream(records, false);
        Frames(5);
    }

    MemoryNet net;
    Peer bob{net, "Bob"};
    Ref<VOKA_Customizer> mine, theirs;
};

// A record of our own making, as the network hands it over.
struct Record {
    std::vector<float> floats;
    ByteWriter others;

    explicit Record(const VOKA_CustomizationLoadout& l)
    {
        const VOKA_CustomizationData& d = *l.customizationData;
        floats = {l.paint.r,
                  l.paint.g,
                  l.paint.b,
                  l.paint.a,
                  d.suspensionDistanceFront,
                  d.suspensionDistanceRear,
                  d.suspensionSpringForceFront,
                  d.suspensionSpringForceRear,
                  d.suspensionDamperFront,
                  d.suspensionDamperRear,
                  d.suspensionTargetFront,
                  d.suspensionTargetRear};
        floats.resize(24);
        for (int value : {l.spoiler, l.siren, l.wheel, l.neonIndex, -1, -1, -1, -1, l.engineLevel, 0, 0, 0})
            others.Write(int32_t{value});
        for (int i = 0; i < 10; ++i) others.Write(uint8_t{1});
    }
    void SendTo(VOKA_Customizer& car) const
    {
        const auto* bytes = reinterpret_cast<const uint8_t*>(floats.data());
        StreamReader reader({bytes, floats.size() * sizeof(float)}, others.bytes);
        car.ReadStream(reader, {});
    }
};

} // namespace

TEST_F(CustomizationOnline, OthersSeeTheSameCar)
{
    ASSERT_TRUE(mine && theirs);
    EXPECT_TRUE(mine->IsMine() && mine->autoSave);
    EXPECT_FALSE(theirs->IsMine() || theirs->autoSave || theirs->autoInitialize);

    mine->PaintManager()->Paint(orange);
    mine->UpgradeManager()->UpgradeEngine();
    mine->WheelManager()->UpdateWheel(0);
    mine->SpoilerManager()->Upgrade(1);
    mine->CustomizationManager()->SetFrontCambers(-3);
    Preferences::DeleteAll();
    Echo();
    const Ref<VOKA_CarController> car = theirs->CarController();
    EXPECT_TRUE(Same(car->node->ChildNamed("Lower body")->Get<Model>()->Shown(0)->GetColour("_BaseColor"), orange));
    EXPECT_NEAR(car->Engine()->maximumTorqueAsNM, 309, 1e-3f);
    EXPECT_EQ(theirs->WheelManager()->instantiatedWheels.size(), 4u);
    EXPECT_EQ(car->FrontAxle()->rightWheelCollider->camber, -3);
    EXPECT_FALSE(theirs->GetLoadout().HasChanges(&mine->GetLoadout()));
    EXPECT_FALSE(Preferences::Has(key)); // nothing of it is stored here

    mine->PaintManager()->Paint({0, 0, 1, 1});
    Echo();
    EXPECT_TRUE(Same(theirs->GetLoadout().paint, {0, 0, 1, 1}));
    const Ref<Material> wing = theirs->SpoilerManager()->spoilers[1]->bodyRenderer->Shown(0);
    EXPECT_TRUE(Same(wing->GetColour("_BaseColor"), {0, 0, 1, 1}));
    EXPECT_EQ(log.exceptions, 0);
}

TEST_F(CustomizationOnline, WhatOthersSendIsChecked)
{
    VOKA_CustomizationLoadout sent;
    sent.spoiler = -2, sent.wheel = 3000000, sent.engineLevel = 77;
    sent.customizationData->suspensionDistanceFront = 9;
    sent.customizationData->suspensionSpringForceFront = 1e9f;
    sent.customizationData->suspensionTargetFront = -5;
    Record record(sent);
    record.floats.pop_back();
    record.SendTo(*theirs);
    EXPECT_FALSE(theirs->hasReceivedInitialData); // a value is missing
    record.floats.resize(26);
    record.SendTo(*theirs);
    EXPECT_FALSE(theirs->hasReceivedInitialData);

    Record(sent).SendTo(*theirs);
    Frames(2);
    const VOKA_CustomizationLoadout& applied = theirs->GetLoadout();
    EXPECT_EQ(applied.spoiler, -1);
    EXPECT_EQ(applied.wheel, -1);
    EXPECT_EQ(applied.engineLevel, 5);
    EXPECT_EQ(applied.customizationData->suspensionDistanceFront, 0.5f);
    EXPECT_EQ(applied.customizationData->suspensionSpringForceFront, 150000);
    EXPECT_EQ(applied.customizationData->suspensionTargetFront, 0);
}
