#pragma once

#include "rtc/media/files/H263.h"
#include "rtc/media/video/codecs/VideoEncoder.h"
#include "rtc/media/video/codecs/h263/QuantiserControl.h"

#include <memory>

namespace qivmme::h263 {

/// Its units are whole payloads, since only the encoder knows where a picture may be cut.
class Encoder final : public VideoEncoder {
public:
    /// Null for a size that isn't one of the standard's five, and without the film plugin.
    static std::unique_ptr<Encoder> create(const Format& format, const Rates& rates);

    void setRates(const Rates& rates) override { _quantiser.setRates(rates); }
    std::optional<Frame> encode(const I420Frame& picture, bool keyFrame) override;

private:
    Encoder(const Format& format, const Rates& rates, std::unique_ptr<H263Encoder> codec);

    std::unique_ptr<H263Encoder> _codec;
    QuantiserControl _quantiser;
    bool _hasBegun = false;
};

} // namespace qivmme::h263
