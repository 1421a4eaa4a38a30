#pragma once

#include "rtc/media/api/VideoEngine.h"
#include "rtc/media/devices/video/MdlVideo.h"
#include "rtc/media/video/Guarded.h"

#include <functional>

namespace support {

/// One channel of a video engine with all that is around it: a source to feed it, a view of what it renders, and a
/// transport. It sends and receives from the start; a call that fails while it is set up throws.
class Station final : private qivmme::Transport, private qivmme::VideoRenderView {
public:
    using Wire = std::function<void(rtc::ByteSpan packet, uint32_t info)>;
    using Viewer = std::function<void(const qivmme::I420Frame&)>;

    /// `name` is that of its source, and with "shown:" before it its render id.
    Station(qivmme::VideoEngine& engine, std::string name, const qivmme::VideoCodec& codec);
    ~Station() override;

    /// From now on its packets go there, RTCP with an `info` of 0, and not to sockets.
    void sendTo(Wire wire);
    void sendTo(const Station& peer);
    void receive(rtc::ByteSpan packet) const { _engine.network().ReceivedRTPPacket(channel, packet); }

    void feed(qivmme::I420Frame picture) const;
    /// The last picture that it has rendered, and how many there were.
    qivmme::I420Frame shown() { return _view.lock()->last; }
    int shownCount() { return _view.lock()->count; }
    void setViewer(Viewer viewer) { _view.lock()->viewer = std::move(viewer); }

    int channel = 0;
    int capture = 0;

private:
    struct View {
        qivmme::I420Frame last;
        int count = 0;
        Viewer viewer;
    };

    bool sendRtp(int, rtc::ByteSpan packet, uint32_t info) override;
    bool sendRtcp(int, rtc::ByteSpan packet) override { return sendRtp(channel, packet, 0); }
    void showFrame(const qivmme::I420Frame& frame, qivmme::RenderMode) override;

    qivmme::VideoEngine& _engine;
    const std::string _name;
    Wire _wire;
    qivmme::Guarded<View> _view;
};

} // namespace support
