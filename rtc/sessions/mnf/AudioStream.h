#pragma once

#include "rtc/sessions/mnf/Stream.h"
#include "rtc/sessions/mnf/codecs/AudioCodecUnit.h"
#include "rtc/sessions/mnf/units/DtmfUnit.h"
#include "rtc/sessions/mnf/units/RedUnit.h"
#include "rtc/sessions/mnf/units/SwitchUnit.h"

namespace rtc::mnf {

class AudioStream final : public Stream {
public:
    AudioStream(const Context& context, const std::vector<std::string>& codecNames, std::shared_ptr<PortPool> ports);

private:
    void stop() override;
    void redirect(const Endpoint& remote) override;
    void setDirection(sdp::Direction direction) override;

    AudioCodecUnit _codecs;
    RedUnit _red;
    DtmfUnit _dtmf;
    SwitchUnit _rtcpMux;
    SwitchUnit _nack;
};

} // namespace rtc::mnf
