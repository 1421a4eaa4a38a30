#pragma once

#include "rtc/mdm/Mdm.h"
#include "rtc/mdm/Parameters.h"

namespace rtc::mdm {

/// What video a device with these parameters can manage.
class Capabilities {
public:
    struct Size {
        int width = 0;
        int height = 0;
    };

    explicit Capabilities(const Parameters& parameters);

    MdmVideoCaps receive(bool audioOnly, uint32_t& level) const;
    MdmVideoCaps send(const MdmVideoCaps& request) const;
    Size captureSize() const;

    /// The kbit/s that the size and frame rate need, within the limit of the bit-rate mode.
    uint32_t bitRateFor(const MdmVideoCaps& caps) const;
    /// Whether simple audio processing leaves much more room for video than complex does.
    bool gainsFromSimpleAudio() const;

private:
    /// The picture before the throughput limits it, and its height / width.
    std::pair<Size, float> screenPicture() const;
    /// Shrinks a picture of so many pixels until the device manages it at that frame rate.
    Size fitted(Size size, float pixels, uint32_t frameRate) const;
    MdmVideoCaps capsOf(Size size, uint32_t frameRate) const;

    const Parameters& _parameters;
    const int _bitRateMode;
    /// Pixels a second, with complex and with simple audio processing.
    const float _complexThroughput;
    const float _simpleThroughput;
};

} // namespace rtc::mdm
