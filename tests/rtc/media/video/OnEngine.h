#pragma once

#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/media/devices/video/portrait/Portrait.h"
#include "tests/rtc/media/video/support/Station.h"
#include "tests/rtc/media/video/support/VideoSamples.h"
#include "tests/support/Eventually.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <thread>

namespace qivmme {

/// Whether the picture bears the stamp of that person's portrait.
inline bool shows(const I420Frame& picture, std::string_view name) {
    return picture && std::ranges::any_of(FrameStamp::findAll(picture.upright()),
                                          [&](const FrameStamp& stamp) { return stamp.isOf(name); });
}

/// A test with a real engine, and somebody to film.
class OnEngine : public testing::Test {
protected:
    /// Gives the station pictures of Ann until `done`.
    [[nodiscard]] bool film(const support::Station& station, const std::function<bool()>& done) {
        return support::eventually(done, [&] { station.feed(next(ann)); });
    }

    I420Frame next(const Portrait& portrait) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        I420Frame picture = portrait.frameAt(_frames++ / 30.0);
        picture.rotation = rotation;
        return picture;
    }

    const Portrait ann{"Ann", 640, 480};
    int rotation = 0;
    const std::unique_ptr<VideoEngine> engine = VideoEngine::Create();

private:
    int _frames = 0;
};

} // namespace qivmme
