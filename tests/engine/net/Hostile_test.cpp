// Clients that try to make the service hold more and more. They are dropped, and the others play on.
#include "engine/net/Enet.h"
#include "engine/net/EnetServer.h"
#include "tests/engine/net/TestNet.h"

#include <climits>
#include <malloc.h>

namespace {
Bytes Greeting(uint64_t token, const std::string& application = TestSettings().applicationId)
{
    ByteWriter out = Start(Message::Hello);
    out.Write(netLimits::protocolVersion);
    PutText(out, application);
    PutText(out, "eu");
    out.Write(token);
    PutText(out, "Eve");
    return out.bytes;
}

Bytes Texts(int count) // arguments of a call, 4 KB each
{
    ByteWriter out;
    out.Write(uint8_t(count));
    for (int i = 0; i < count; ++i) PutValue(out, std::string(4000, 'x'));
    return out.bytes;
}

struct Hostile : NetTest {
    Hostile() { Enter(ann), Enter(eve); }
    void ExpectOnlyEveIsOut()
    {
        Run(0.2);
        EXPECT_FALSE(eve.Connected());
        EXPECT_TRUE(ann.InRoom());
    }
    Peer ann{net}, eve{net, "Eve"};
};

TEST_F(Hostile, ARoomKeepsOnlySoMuchOfOnePlayer)
{
    int sent = 0;
    for (; sent < 100 && eve.InRoom(); ++sent) {
        eve.SendCall(1, "Chat", CallTarget::AllBuffered, 0, Texts(50));
        Run(0.25); // below the rate that the service takes
    }
    EXPECT_LT(sent, 25);
    ExpectOnlyEveIsOut();
}

TEST_F(Hostile, NumbersOfViewsNeitherOverflowNorOverlap)
{
    eve.Spawn(2005);
    eve.SendSpawn(2001, std::vector(10, Ownership::Fixed), false, "Round the first", {}, {});
    eve.SendSpawn(INT_MAX, std::vector(2, Ownership::Fixed), false, "Beyond all", {}, {});
    ExpectOnlyEveIsOut();
    EXPECT_EQ(ann.Heard(), "PlayerEntered Spawn PlayerLeft");
}

TEST_F(Hostile, ListsOfRoomsAreShortAndFew)
{
    Peer host(net);
    RoomOptions options;
    options.props = {{"kind", 3}, {"long", std::string(4000, 'x')}};
    options.listedKeys = {"long", "kind"};
    Enter(host, "Loud", options);
    eve.LeaveRoom();
    Run(0.1);
    eve.JoinLobby();
    Run(0.1);
    ASSERT_EQ(eve.RoomList().size(), 2u);
    EXPECT_EQ(eve.RoomList().front().props, (PropMap{{"kind", 3}}));
    for (int i = 0; i < 100; ++i) eve.line->Send(NetChannel::Ordered, Start(Message::JoinLobby).bytes);
    ExpectOnlyEveIsOut();
}

TEST_F(Hostile, ALobbyEndsWithItsLastUser)
{
    const auto id = net.service.Connected("here", net.now);
    net.service.Receive(id, Greeting(7, "7f1c2a52-7f5e-4a54-9d0e-2b8c7c1f0a11"), net.now);
    EXPECT_EQ(net.service.Lobbies(), 2);
    net.service.Lost(id);
    EXPECT_EQ(net.service.Lobbies(), 1);
}

// The same on a real line, where the library's queues hold the bytes. The service's clock is the true one here.
struct HostileLine : testing::Test {
    void SetUp() override
    {
        std::string error;
        ASSERT_TRUE(server.Open("127.0.0.1", 0, error)) << error;
        NetSettings settings = TestSettings();
        settings.regions[0].port = server.Port();
        ann.Connect(settings);
        ASSERT_TRUE(Until([&] { return ann.Ready(); }));
        heapAtStart = Heap();
    }
    void TearDown() override
    {
        ann.CreateRoom("Ann's");
        EXPECT_TRUE(Until([&] { return ann.InRoom(); })) << "the bystander plays on";
        EXPECT_LT(mostHeap, heapAtStart + (64 << 20));
        enet_host_destroy(host);
    }
    static size_t Heap() { return mallinfo2().uordblks + mallinfo2().hblkhd; }
    bool Until(const std::function<bool()>& done)
    {
        for (const double end = enet::Now() + 30; !done() && enet::Now() < end;) {
            server.Serve(1);
            ann.Dispatch();
            for (ENetEvent event; enet_host_service(host, &event, 0) > 0;)
                if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
            mostHeap = std::max(mostHeap, Heap());
        }
        return done();
    }
    ENetPeer* Greet(ENetHost* from)
    {
        ENetAddress address{.port = server.Port()};
        enet_address_set_host(&address, "127.0.0.1");
        ENetPeer* peer = enet_host_connect(from, &address, netChannels, 0);
        const auto served = [&](bool done) { // others than `host` listen only here
            for (ENetEvent event; enet_host_service(from, &event, 0) > 0;)
                if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
            return done;
        };
        Until([&] { return served(peer->state == ENET_PEER_STATE_CONNECTED); });
        const int users = service.Users();
        enet::Send(peer, Greeting(++tokens), NetChannel::Ordered);
        ByteWriter create = Start(Message::Create); // or join
        PutText(create, "Eve's");
        create.Write(uint8_t{1}), create.Write(uint8_t{0}), create.Write(uint8_t{7});
        PutProps(create, {});
        create.Write(uint8_t{0});
        PutText(create, "");
        enet::Send(peer, create.bytes, NetChannel::Ordered);
        EXPECT_TRUE(Until([&] { return served(service.Users() > users); }));
        return peer;
    }

    std::string log;
    RoomService service{{.log = [this](const std::string& line) { log += line + "\n"; }}};
    EnetServer server{service};
    Session ann;
    ENetHost* host = enet_host_create(nullptr, 16, netChannels, 0, 0);
    uint64_t tokens = 0;
    size_t heapAtStart = 0, mostHeap = 0;
};

TEST_F(HostileLine, WhoSkipsAPacketAndSendsOnIsDropped)
{
    for (int i = 0; i < 4; ++i) {
        ENetPeer* eve = Greet(host);
        ++eve->channels[0].outgoingReliableSequenceNumber;
        for (int packet = 0; packet < 8; ++packet) enet::Send(eve, Bytes(500 << 10), NetChannel::Ordered);
        EXPECT_TRUE(Until([&] { return service.Users() == 1; }));
    }
    EXPECT_NE(log.find("a packet that it skips"), std::string::npos) << log;
}

TEST_F(HostileLine, WhoTakesNothingOfWhatIsSentIsDropped)
{
    std::vector<ENetPeer*> talkers;
    for (int i = 0; i < 16; ++i) talkers.push_back(Greet(host));
    std::vector<ENetHost*> deaf;
    for (int i = 0; i < 8; ++i) Greet(deaf.emplace_back(enet_host_create(nullptr, 1, netChannels, 0, 0)));
    ByteWriter call = Start(Message::Call);
    call.Write(uint32_t{0}), call.Write(0.0), call.Write(int32_t{1});
    PutText(call, "Chat");
    call.Write(uint8_t(CallTarget::One));
    for (int round = 0; round < 12 && log.find("does not take") == std::string::npos; ++round) {
        for (size_t i = 0; i < talkers.size(); ++i) {
            ByteWriter one = call;
            one.Write(int32_t(17 + i % 8));
            const Bytes arguments = Texts(60);
            one.Raw(arguments.data(), arguments.size());
            enet::Send(talkers[i], one.bytes, NetChannel::Ordered);
        }
        const double next = enet::Now() + 0.15; // below the rate that the service takes
        Until([&] { // all has arrived: a talker who sent on behind a lost packet would be dropped himself
            return enet::Now() > next && std::ranges::all_of(talkers, [](ENetPeer* talker) {
                       return enet_list_empty(&talker->outgoingCommands) && talker->reliableDataInTransit == 0;
                   });
        });
    }
    EXPECT_NE(log.find("does not take what is sent"), std::string::npos) << log;
    for (ENetHost* each : deaf) enet_host_destroy(each);
}
} // namespace
