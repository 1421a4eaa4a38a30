#include "tests/rtc/mvc/live/LiveVoice.h"

#include "rtc/media/devices/audio/MdlAudio.h"
#include "rtc/mme/Mme.h"

#include <utility>

using namespace std::chrono_literals;

LiveVoice::LiveVoice() {
    Mme_CfgSetLogDir(runtime.folder.path().string());
    Mme_CfgSetProfDir(runtime.folder.path().string());
    Mme_Start();
    start();
    Mvc_EvntSetCallback([this](const MvcEvnt& event) { events.push_back(event); });
    Mdl_AudioInputStart(MdlAudioVoiceIo, 0, 0, false, false);
    Mdl_AudioOutputStart(MdlAudioVoiceIo, 0, 0);
}

LiveVoice::~LiveVoice() {
    Mvc_Stop();
    Mme_Stop();
    Mdl_AudioInputStop(MdlAudioVoiceIo);
    Mdl_AudioOutputStop(MdlAudioVoiceIo);
}

void LiveVoice::start() {
    ASSERT_EQ(Mvc_Start(), ZOS_OK);
    Mvc_DspSetAecEnable(false);
    Mvc_DspSetAgcEnable(false);
}

MVC_STREAM_ID LiveVoice::open(const std::string& codecName, bool suspend) {
    const auto send = [this](MVC_STREAM_ID from, rtc::ByteSpan packet, bool isRtp, uint8_t level) {
        const std::lock_guard lock(_mutex);
        _underWay.push_back({from, {packet.begin(), packet.end()}, isRtp, level});
        return ZOS_OK;
    };
    MVC_STREAM_ID id = MVC_STREAM_NONE;
    MvcCdcCfg codec;
    EXPECT_EQ(Mvc_OpenEL(send, suspend, id), ZOS_OK);
    EXPECT_EQ(Mvc_IndicateAudioLevel(id, true, false, 0), ZOS_OK);
    EXPECT_EQ(Mvc_TptEnableNack(id, false), ZOS_OK);
    EXPECT_EQ(Mvc_GetCdc(id, codecName, codec), ZOS_OK);
    codec.payloadType = 100;
    EXPECT_EQ(Mvc_SetCdc(id, codec), ZOS_OK);
    EXPECT_EQ(Mvc_SetSendPayload(id, codec.payloadType), ZOS_OK);
    EXPECT_EQ(Mvc_RedEnable(id, false, 121), ZOS_OK);
    return id;
}

LiveVoice::Pair LiveVoice::connect(const std::string& codecName, bool suspend) {
    const Pair pair{open(codecName, suspend), open(codecName, suspend)};
    _peers[pair.talker] = pair.listener;
    _peers[pair.listener] = pair.talker;
    EXPECT_EQ(Mvc_SetRecv(pair.listener, true), ZOS_OK);
    EXPECT_EQ(Mvc_SetPlay(pair.listener, true), ZOS_OK);
    EXPECT_EQ(Mvc_SetRecv(pair.talker, true), ZOS_OK);
    EXPECT_EQ(Mvc_SetRec(pair.talker, true), ZOS_OK);
    EXPECT_EQ(Mvc_SetSend(pair.talker, true), ZOS_OK);
    return pair;
}

bool LiveVoice::runUntil(const std::function<bool()>& condition) {
    return runtime.runUntil([&] {
        tick();
        deliver();
        return condition();
    });
}

bool LiveVoice::hears(const support::Sound& wanted) {
    constexpr size_t HalfASecond = 8000;
    takePlayed();
    support::Sound heard;
    size_t examined = 0;
    return runUntil([&] {
        std::ranges::copy(takePlayed(), std::back_inserter(heard));
        return heard.size() >= examined + HalfASecond && (examined = heard.size(), support::contains(heard, wanted));
    });
}

support::Sound LiveVoice::listenFor(size_t packets) {
    deliver();
    takePlayed();
    const size_t end = _rtpPackets + packets;
    EXPECT_TRUE(runUntil([&] { return _rtpPackets >= end; }));
    return takePlayed();
}

bool LiveVoice::hadEvent(MVC_EVNT_ID id, MVC_STREAM_ID stream) const {
    return std::ranges::any_of(events,
                               [&](const MvcEvnt& event) { return event.id == id && event.streamId == stream; });
}

void LiveVoice::record(std::span<int16_t> microphone) {
    for (size_t index = 0; index < microphone.size(); ++index)
        microphone[index] = echoing ? int16_t(_air[index] / 2) : speech[_spoken++ % speech.size()];
}

void LiveVoice::play(std::span<const int16_t> speaker) {
    _air.insert(_air.end(), speaker.begin(), speaker.end());
    _air.erase(_air.begin(), _air.begin() + speaker.size());
    const std::lock_guard lock(_mutex);
    _played.insert(_played.end(), speaker.begin(), speaker.end());
    _hasPlayed.notify_one();
}

/// Lets 10 ms pass, and waits for the engine to keep up; not for long, as nothing is played during an interruption.
void LiveVoice::tick() {
    if (!clock)
        return;
    std::unique_lock lock(_mutex);
    const size_t before = _played.size();
    clock->advance(10ms);
    _hasPlayed.wait_for(lock, 200ms, [&] { return _played.size() > before; });
}

void LiveVoice::deliver() {
    std::unique_lock lock(_mutex);
    auto packets = std::exchange(_underWay, {});
    lock.unlock();
    for (Packet& packet : packets) {
        _rtpPackets += packet.isRtp;
        if (onWire(packet) && _peers.contains(packet.from))
            Mvc_TptRecvData(_peers[packet.from], packet.bytes);
    }
}

support::Sound LiveVoice::takePlayed() {
    const std::lock_guard lock(_mutex);
    return std::exchange(_played, {});
}
