#include "app/rooms/conference/DeviceManager.h"

#include "rtc/media/devices/video/MdlVideo.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/app/rooms/support/FakeConference.h"

#include <gtest/gtest.h>

namespace mirovo {
namespace {

TEST(DeviceManager, ACameraThatComesLateIsOpenedUnlessItWasClosedMeanwhile) {
    TestClock clock;
    const FakeConference conference;
    DeviceManager& devices = DeviceManager::sharedInstance();
    for (const bool isClosed : {false, true}) {
        rtc::setSetting("media.camera", "none");
        EXPECT_FALSE(devices.openVideoCapture(true));
        clock.advance(10s);
        if (isClosed)
            devices.closeVideoCapture(true);
        rtc::setSetting("media.camera", "test:ann");
        clock.advance(10s);
        EXPECT_EQ(Mdl_VideoCaptureIsStarted(MdlVideoFrontCamera), !isClosed);
        devices.closeVideoCapture(true);
    }
}

} // namespace
} // namespace mirovo
