#include "Common/ObjectId.h"
#include "peers/cloud/media/MediaService.h"
#include "rtc/arc/ArcMedia.h"
#include "rtc/arc/ArcTask.h"
#include "rtc/external/src/Client/MediaSession.h"
#include "tests/rtc/arc/Access.h"
#include "tests/support/Eventually.h"

#include <map>
#include <numeric>
#include <thread>

using Common::Handle, Common::makeHandle, Common::Stream;
using support::eventually;
using namespace std::string_literals;

namespace {

constexpr uint32_t Audio = 0, Video = 1, File = 2, Rudp = 7;

/// What has arrived at one end, by stream.
class Inbox final : public Client::StreamListener, public Client::FileListener, public Client::RealListener {
public:
    ARC_MC_RECV receiver() {
        return [self = Handle<Inbox>(this)](ARC_MC_ID, uint32_t type, std::span<const uint8_t> data) {
            self->add(type, {data.begin(), data.end()});
        };
    }
    std::vector<std::string> of(uint32_t type) {
        const std::lock_guard lock(_mutex);
        return _pieces[type];
    }
    bool has(uint32_t type, const std::string& piece) {
        const auto pieces = of(type);
        return std::find(pieces.begin(), pieces.end(), piece) != pieces.end();
    }
    std::string file() {
        const auto pieces = of(File);
        return std::accumulate(pieces.begin(), pieces.end(), ""s);
    }

    std::atomic<bool> maySend = false;

private:
    void add(uint32_t type, std::string piece) {
        const std::lock_guard lock(_mutex);
        _pieces[type].push_back(std::move(piece));
    }
    void onRecvData(unsigned char index, const Stream& packet) override { add(index, packet.toString().str()); }
    void onRecvData(long long, const Stream& data) override { add(File, data.toString().str()); }
    void onRecvData(const Stream& data) override { add(Rudp, data.toString().str()); }
    void onSendData(long long, Stream&) override {}
    void onSendReset(int) override { maySend = true; }
    void onSendWantKbps(int) override {}
    void onRecvReset() override {}

    std::mutex _mutex;
    std::map<uint32_t, std::vector<std::string>> _pieces;
};

/// Ann, through the access API, and Bob, with a media session of his own.
class Media : public Access {
protected:
    Media() {
        signIn("ann");
        id = Arc_McOpen();
        peer = Client::MediaSession::create(otherDevice("bob"), nullptr);
        peer->openStream(Audio, theirs);
        peer->openStream(Video, theirs);
        peer->openFileStream(File, 0, theirs);
        EXPECT_EQ(Arc_McAddStrm(id, Audio, false, ours->receiver()), ZOS_OK);
        EXPECT_EQ(Arc_McAddStrmX(id, Video, ours->receiver()), ZOS_OK);
        EXPECT_EQ(Arc_McAddStrm(id, File, true, ours->receiver()), ZOS_OK);
    }
    ~Media() override {
        for (const uint32_t index : {Audio, Video, File, Rudp})
            peer->closeStream(index);
    }

    void connect() {
        peer->connect(endpoints[1]->objectId(), "", {}, {});
        EXPECT_EQ(Arc_McStart(id, endpoints[0]->objectId().view(), ""), ZOS_OK);
        EXPECT_TRUE(reaches("CONNECTED"));
        EXPECT_TRUE(arrives(Audio, "hello"));
    }
    bool reaches(const std::string& state) {
        return eventually([&] { return Arc_McGetState(id) == state; });
    }
    int send(uint32_t type, const std::string& data) { return Arc_McSend(id, type, Stream(data).bytes()); }
    /// As a datagram, which is sent until it does.
    bool arrives(uint32_t type, const std::string& data) {
        return eventually([&] { return theirs->has(type, data); }, [&] { EXPECT_EQ(send(type, data), ZOS_OK); });
    }
    void enableRudp() {
        Arc_McRudpSetParms(id, {.startKbps = 4000, .maxKbps = 8000, .onSendReset = [ours = ours](ARC_MC_ID, int) {
                                    ours->maySend = true;
                                }});
        EXPECT_EQ(Arc_McRudpEnable(id, true), ZOS_OK);
        peer->openRealStream(Rudp, 0, 0, theirs);
        EXPECT_TRUE(eventually([&] { return ours->maySend && theirs->maySend; }));
    }

    const std::array<Handle<peers::MediaEndpoint>, 2> endpoints = cloud.media().openRelay();
    const Handle<Inbox> ours = makeHandle<Inbox>(), theirs = makeHandle<Inbox>();
    ARC_MC_ID id = ARC_MC_NONE;
    Handle<Client::MediaSession> peer;
};

} // namespace

TEST_F(Media, CarriesDatagramsAndFilesBothWays) {
    connect();
    EXPECT_EQ(Arc_McStart(id, "elsewhere", ""), ZOS_OK);
    EXPECT_TRUE(arrives(Video, "without the reliable stream"));
    EXPECT_TRUE(eventually([&] { return ours->has(Audio, "back"); }, [&] { peer->sendData(Audio, Stream("back"s)); }));

    const std::string first(ARC_MC_MAX_SEND, 'a'), second = "and the end";
    EXPECT_EQ(send(File, first), ZOS_OK);
    EXPECT_EQ(send(File, second), ZOS_OK);
    peer->sendFileData(File, Stream("a file"s));
    EXPECT_TRUE(eventually([&] { return theirs->file() == first + second && ours->file() == "a file"; }));

    const std::string host = Common::ObjectId(endpoints[0]->objectId()).endpoints.at(0).host.str();
    EXPECT_EQ(Arc_McGetSts(id, "EpAddr"), host);
    EXPECT_EQ(Arc_McGetSts(id, "CpAddr"), host);
    EXPECT_EQ(Arc_McGetSts(id, "Other"), std::nullopt);
    EXPECT_TRUE(Arc_McGetReport(id));

    Arc_McClose(id);
    EXPECT_TRUE(eventually([&] { return endpoints[0]->releasedWith().has_value(); }));
    EXPECT_EQ(send(Audio, "too late"), ZOS_FAILED);
    EXPECT_STREQ(Arc_McGetState(id), "IDLE");
    EXPECT_GT(Arc_McOpen(), id);
}

TEST_F(Media, SharesTheReliableStreamByAByteInFront) {
    connect();
    enableRudp();
    const std::string longest(ARC_MC_MAX_SEND, 'v');
    EXPECT_EQ(send(Video, longest), ZOS_OK);
    EXPECT_TRUE(eventually([&] { return theirs->has(Rudp, '\1' + longest); }));
    EXPECT_TRUE(arrives(Audio, "still plain"));

    for (const std::string& packet : {"\7no stream's type"s, "\xffnor this"s, "\5no stream"s, "\1picture"s})
        peer->sendRealData(Rudp, Stream(packet));
    EXPECT_TRUE(eventually([&] { return !ours->of(Video).empty(); }));
    EXPECT_EQ(ours->of(Video), std::vector{"picture"s});

    EXPECT_EQ(Arc_McRudpEnable(id, false), ZOS_OK);
    EXPECT_TRUE(arrives(Video, "plain again"));
}

TEST_F(Media, KeepsThePacketsOfTwoSendersApart) {
    connect();
    enableRudp();
    constexpr int Each = 50;
    const std::string packets[] = {std::string(300, 'a'), std::string(40, 'b')};
    {
        const auto sendAll = [&](const std::string& packet) {
            for (int i = 0; i < Each; ++i)
                send(Video, packet);
        };
        const std::jthread one(sendAll, packets[0]), other(sendAll, packets[1]);
    }
    EXPECT_TRUE(eventually([&] { return theirs->of(Rudp).size() == 2 * Each; }));
    const auto arrived = theirs->of(Rudp);
    for (const std::string& packet : packets)
        EXPECT_EQ(std::count(arrived.begin(), arrived.end(), '\1' + packet), Each);
}

TEST_F(Media, RefusesWhatCannotWork) {
    EXPECT_EQ(send(Audio, "not connected"), ZOS_FAILED);
    EXPECT_EQ(Arc_McGetSts(id, "EpAddr"), "");
    connect();
    const std::pair<int, const char*> refusals[] = {
        {Arc_McAddStrm(id, 7, false, ours->receiver()), "McAddStrm invalid type 7."},
        {Arc_McAddStrm(id, 3, false, nullptr), "McAddStrm null callback func."},
        {Arc_McAddStrm(id, Video, false, ours->receiver()), "McAddStrm open stream already."},
        {Arc_McAddStrmX(99, 3, ours->receiver()), "McAddStrmX invalid id 99."},
        {Arc_McRmvStrm(id, 7), "McRmvStrm invalid type 7."},
        {Arc_McRudpEnable(99, true), "McRudpEnable invalid id 99."},
        {send(7, "x"), "McSend invalid type 7."},
        {send(Audio, ""), " 0."},
        {send(File, std::string(ARC_MC_MAX_SEND + 1, 'x')), " 65536."},
    };
    for (const auto& [result, line] : refusals) {
        EXPECT_EQ(result, ZOS_FAILED) << line;
        EXPECT_TRUE(runtime.logged(line)) << line;
    }

    EXPECT_EQ(Arc_McRmvStrm(id, Video), ZOS_OK);
    EXPECT_EQ(send(Video, "into the void"), ZOS_OK);
    EXPECT_EQ(Arc_McAddStrm(id, Video, false, ours->receiver()), ZOS_OK);
    EXPECT_TRUE(arrives(Video, "added again"));
    EXPECT_FALSE(theirs->has(Video, "into the void"));

    Arc_AcClose();
    EXPECT_EQ(send(File, "refused"), ZOS_FAILED);
    EXPECT_EQ(send(Audio, "dropped"), ZOS_OK);
    EXPECT_EQ(Arc_McAddStrm(id, 3, false, ours->receiver()), ZOS_FAILED);
    EXPECT_EQ(Arc_McRudpEnable(id, true), ZOS_FAILED);
    EXPECT_EQ(Arc_McOpen(), ARC_MC_NONE);
}

TEST_F(Media, IsIdleAfterAnEndpointHasRefusedIt) {
    EXPECT_EQ(Arc_McStart(id, "", ""), ZOS_FAILED);
    endpoints[0]->close();
    EXPECT_EQ(Arc_McStart(id, endpoints[0]->objectId().view(), ""), ZOS_OK);
    EXPECT_TRUE(reaches("IDLE"));
    EXPECT_EQ(Arc_McStart(id, endpoints[1]->objectId().view(), ""), ZOS_FAILED);
    EXPECT_STREQ(Arc_McGetState(id), "IDLE");
}

TEST_F(Media, MayBeClosedFromItsOwnCallBack) {
    connect();
    Arc_McAddStrm(id, 3, false, [](ARC_MC_ID own, auto...) { Arc_McClose(own); });
    EXPECT_TRUE(eventually([&] { return endpoints[0]->releasedWith().has_value(); },
                           [&] { peer->sendData(3, Stream("hang up"s)); }));
}

enum class Ending { MediaFirst, SessionFirst, Module };
struct MediaUnderWay : Media, testing::WithParamInterface<Ending> {};
INSTANTIATE_TEST_SUITE_P(, MediaUnderWay, testing::Values(Ending::MediaFirst, Ending::SessionFirst, Ending::Module));

TEST_P(MediaUnderWay, OutlastsASignOutAndEndsCleanly) {
    connect();
    enableRudp();
    const auto repeat = [](auto step) {
        return std::jthread([step](std::stop_token stop) {
            for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::microseconds(500)))
                step();
        });
    };
    const auto flows = [&] {
        const size_t in = ours->of(Audio).size(), out = theirs->of(Audio).size();
        return eventually([&] { return ours->of(Audio).size() > in + 20 && theirs->of(Audio).size() > out + 20; });
    };
    const std::jthread traffic[] = {
        repeat([&] {
            for (const uint32_t type : {Audio, Video, File})
                send(type, "from Ann");
        }),
        repeat([&] {
            peer->sendData(Audio, Stream("from Bob"s));
            peer->sendFileData(File, Stream("from Bob"s));
            peer->sendRealData(Rudp, Stream("\1from Bob"s));
        }),
        repeat([&] {
            Arc_McRmvStrm(id, Video);
            Arc_McAddStrmX(id, Video, ours->receiver());
            Arc_McClose(Arc_McOpen());
        }),
    };
    EXPECT_TRUE(flows());
    Arc_AcSignOut();
    EXPECT_EQ(nextChange(), idle());
    EXPECT_TRUE(flows());

    if (GetParam() == Ending::MediaFirst)
        Arc_McClose(id);
    if (GetParam() == Ending::Module)
        Arc_TaskStop();
    Arc_AcClose();
    Arc_McClose(id);
    EXPECT_EQ(nextChange(), idle(ARC_REASON_CLOSED));
    EXPECT_EQ(send(Audio, "too late"), ZOS_FAILED);
}
