#pragma once

#include "rtc/sessions/mnf/Stream.h"
#include "rtc/sessions/mnf/codecs/VideoCodecUnit.h"
#include "rtc/sessions/mnf/units/ExtensionUnit.h"
#include "rtc/sessions/mnf/units/RpsiUnit.h"
#include "rtc/sessions/mnf/units/RtxUnit.h"
#include "rtc/sessions/mnf/units/SwitchUnit.h"

namespace rtc::mnf {

class VideoStream final : public Stream {
public:
    VideoStream(const Context& context, const std::vector<std::string>& codecNames, std::shared_ptr<PortPool> ports);

private:
    void stop() override;
    void redirect(const Endpoint& remote) override;
    void setDirection(sdp::Direction direction) override;

    BandwidthUnit _bandwidth;
    VideoCodecUnit _codecs;
    RpsiUnit _rpsi;
    RedUnit _red;
    RtxUnit _rtx;
    SwitchUnit _rtcpMux;
    SwitchUnit _nack;
    SwitchUnit _tmmbr;
    ExtensionUnit _orientation;
    ExtensionUnit _pictureId;
};

} // namespace rtc::mnf
