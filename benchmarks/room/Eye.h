#pragma once

#include "benchmarks/support/FrozenTime.h"
#include "rtc/media/video/VideoLink.h"
#include "rtc/media/video/receive/KeyFrameWish.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/client/support/TestClient.h"

/// Receives the film that one member sends to the other, up to the decoder.
class Eye {
public:
    Eye(support::TestClient& viewer, std::string sender);

    /// Call it often.
    void look();
    /// How long the picture has stood since the last call.
    double takeFrozenMs();

private:
    support::TestClient& _viewer;
    const std::string _sender;
    qivmme::VideoRtp _rtp;
    qivmme::KeyFrameWish _keyFrameWish;
    bench::FrozenTime _frozen{double(rtc::monotonicMs())};
};
