#pragma once

#include "rtc/media/devices/audio/TestSound.h"
#include "rtc/mvc/Mvc.h"
#include "tests/rtc/zos/support/ZosRuntime.h"
#include "tests/support/sound/Sound.h"

#include <gmock/gmock.h>

#include <deque>

/// The voice component on the real engine. Somebody talks into the microphone without end, and the test listens to the
/// speaker. Time passes, and packets travel between two joined streams, only while the test waits for something.
class LiveVoice : public testing::Test {
protected:
    struct Packet {
        MVC_STREAM_ID from;
        rtc::Bytes bytes;
        bool isRtp;
        uint8_t level;
    };

    /// One stream sends the microphone, and the other plays what it receives.
    struct Pair {
        MVC_STREAM_ID talker;
        MVC_STREAM_ID listener;
    };

    LiveVoice();
    ~LiveVoice() override;

    /// Without an echo canceller, as the speaker plays the microphone's own sound here.
    static void start();
    /// A stream as a room sets it up, with nothing switched on.
    MVC_STREAM_ID open(const std::string& codecName = "opus", bool suspend = false);
    Pair connect(const std::string& codecName = "opus", bool suspend = false);

    [[nodiscard]] bool runUntil(const std::function<bool()>& condition);
    /// Waits for a second of this speech among what the speaker plays from now on.
    [[nodiscard]] bool hears(const support::Sound& speech);
    /// What the speaker plays while that many more RTP packets are sent.
    support::Sound listenFor(size_t packets);
    bool hadEvent(MVC_EVNT_ID id, MVC_STREAM_ID stream = MVC_STREAM_NONE) const;

    /// A test with another program or thread resets it, and time then passes as usual.
    std::optional<rtc::DrivenClock> clock{std::in_place};
    support::ZosRuntime runtime;
    const support::Sound speech = support::speech(10);
    /// Sees each packet on its way, and may change it. False loses it.
    std::function<bool(Packet&)> onWire = [](Packet&) { return true; };
    std::vector<MvcEvnt> events;
    /// In place of the talker, the microphone hears the speaker 120 ms late.
    std::atomic<bool> echoing = false;

private:
    void record(std::span<int16_t> microphone);
    void play(std::span<const int16_t> speaker);
    void tick();
    void deliver();
    support::Sound takePlayed();

    std::map<MVC_STREAM_ID, MVC_STREAM_ID> _peers;
    size_t _rtpPackets = 0;

    std::mutex _mutex;
    std::condition_variable _hasPlayed;
    std::vector<Packet> _underWay;
    support::Sound _played;

    // For the engine's thread alone.
    size_t _spoken = 0;
    std::deque<int16_t> _air = std::deque<int16_t>(120 * 16);

    const qivmme::TestSound _devices{std::bind_front(&LiveVoice::record, this),
                                     std::bind_front(&LiveVoice::play, this)};
};
