#pragma once

#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/media/devices/video/VideoRenderView.h"
#include "rtc/mvd/Mvd.h"
#include "tests/rtc/mvc/support/StatisticsValue.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gmock/gmock.h>

#include <condition_variable>
#include <set>
#include <thread>

#define ASSERT_OK(call) ASSERT_EQ(call, ZOS_OK)
#define EXPECT_OK(call) EXPECT_EQ(call, ZOS_OK)

namespace rtc::mvd {

struct Packet {
    Bytes bytes;
    bool isRtp = true;
    uint32_t layerInfo = 0;
};

/// The network from a stream's send callback to another stream, with a thread of its own.
class Wire {
public:
    using Filter = std::function<bool(const Packet&)>;

    Wire();
    ~Wire();

    /// For Mvd_OpenEL.
    MVD_SEND_EL entrance();
    /// Only packets that `passes` go on; it runs on the wire's thread.
    void leadTo(MVD_STREAM_ID receiver, Filter passes = {});
    /// All that was sent since the last call, lost or not.
    std::vector<Packet> takeSent();

private:
    void run();

    std::mutex _mutex;
    std::condition_variable _changed;
    std::vector<Packet> _waiting;
    std::vector<Packet> _sent;
    MVD_STREAM_ID _receiver = MVD_STREAM_NONE;
    Filter _passes;
    bool _closing = false;
    std::thread _thread;
};

/// A source of the device layer, named like the person whose stamped portrait it delivers.
class Sitter {
public:
    explicit Sitter(std::string name, int width = 320, int height = 180);

private:
    std::jthread _thread;
};

/// A view of one render id.
class Viewer : public qivmme::VideoRenderView {
public:
    explicit Viewer(std::string_view renderId);
    ~Viewer() override;

    qivmme::I420Frame last() const;
    /// How many different pictures of that person it has shown since `forget`.
    size_t picturesOf(std::string_view name) const;
    size_t pictures() const;
    void forget();

private:
    void showFrame(const qivmme::I420Frame& frame, qivmme::RenderMode) override;

    mutable std::mutex _mutex;
    qivmme::I420Frame _last;
    size_t _pictures = 0;
    std::set<std::pair<uint16_t, uint32_t>> _stamps;
};

/// The running component on the real engines, with two wires for its streams.
class Video : public testing::Test {
protected:
    Video();
    ~Video() override;

    /// "H264" at 320 x 180, with the provisioned settings of a call.
    static void chooseH264(MVD_STREAM_ID id);
    /// "H264-SVC" without RTCP, as a room sets a stream up.
    static void chooseSvc(MVD_STREAM_ID id, std::vector<MvdSvcLayer> layers, uint32_t svcMode = 0);

    /// Opens `sender` with Ann's picture and `receiver`, whose pictures go to `screen`, and joins them both ways.
    void openPair(bool defer = false);
    void startPair();

    /// Waits for so many new pictures of that person on the screen.
    [[nodiscard]] bool sees(std::string_view name, size_t pictures = 10);
    /// Waits for such an event and takes it, with all that came before.
    std::optional<MvdEvnt> awaitEvent(MVD_EVNT_ID id, MVD_STREAM_ID stream,
                                      const std::function<bool(const MvdEvnt&)>& matches = {});
    /// The value of the whole statistics text's row, counted from 1.
    static std::string row(MVD_STREAM_ID id, size_t number) {
        return support::valueInRow(Mvd_GetStatistics(id), number);
    }

    support::ZosRuntime runtime;
    Wire forward;
    Wire backward;
    Sitter ann{"Ann"};
    Viewer screen{"screen"};
    MVD_STREAM_ID sender = MVD_STREAM_NONE;
    MVD_STREAM_ID receiver = MVD_STREAM_NONE;
    std::vector<MvdEvnt> events;
};

/// A send callback for a stream that nobody listens to.
int sendNowhere(MVD_STREAM_ID, ByteSpan, bool);

} // namespace rtc::mvd
