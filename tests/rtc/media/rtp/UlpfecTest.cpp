#include "rtc/media/rtp/Ulpfec.h"

#include "rtc/media/rtp/Sender.h"
#include "tests/support/TempDir.h"

#include <gtest/gtest.h>

namespace qivmme::rtp {
namespace {

std::vector<RtpPacket> frameOf(size_t count) {
    Sender sender(90'000);
    sender.extensions().map().add(ExtensionType::Orientation, 13);
    sender.extensions().SetEncodeRotateAngle({1});
    std::vector<RtpPacket> packets;
    for (size_t i = 0; i < count; ++i) {
        packets.push_back(sender.send({rtc::Bytes(50 + i * 7, uint8_t(i)), 96, 1234, i == count - 1}, 0).packet);
        packets.back().setSequence(static_cast<uint16_t>(65'530 + i));
    }
    return packets;
}

TEST(Ulpfec, RepairsABurstAsLongAsItsNumberOfPacketsInAnyOrder) {
    for (const size_t count : {1u, 8u, 40u}) {
        const std::vector<RtpPacket> packets = frameOf(count);
        const std::vector<rtc::Bytes> payloads = makeUlpfec(packets, 63);
        ASSERT_EQ(payloads.size(), (count + 3) / 4);
        for (const bool fecFirst : {false, true}) {
            UlpfecDecoder decoder;
            std::set<rtc::Bytes> held;
            const auto hold = [&](const std::vector<RtpPacket>& rebuilt) {
                for (const RtpPacket& packet : rebuilt)
                    held.insert(packet.bytes());
            };
            for (const bool fecsTurn : {fecFirst, !fecFirst}) {
                for (size_t i = 0; fecsTurn && i < payloads.size(); ++i)
                    hold(decoder.addFec(packets[0].ssrc(), payloads[i]));
                for (size_t i = 0; !fecsTurn && i < count - payloads.size(); ++i)
                    hold(decoder.addMedia(packets[i]));
            }
            EXPECT_EQ(held.size(), payloads.size());
            for (const RtpPacket& lost : std::span(packets).last(payloads.size()))
                EXPECT_TRUE(held.contains(lost.bytes())) << count << " packets";
        }
    }
}

TEST(Ulpfec, RebuildsFromGStreamersPackets) {
    const support::TempDir folder;
    const std::string command =
        "gst-launch-1.0 -q videotestsrc num-buffers=1 ! video/x-raw,format=I420,width=64,height=48 "
        "! rtpvrawpay pt=96 ! rtpulpfecenc pt=123 percentage=50 ! multifilesink location=" +
        folder / "%d";
    ASSERT_EQ(std::system(command.c_str()), 0);

    UlpfecDecoder decoder;
    std::optional<RtpPacket> lost;
    std::vector<RtpPacket> rebuilt;
    for (int i = 0; std::filesystem::exists(folder / std::to_string(i)); ++i) {
        const std::string file = support::readFile(folder / std::to_string(i));
        const RtpPacket packet = RtpPacket::parse({file.begin(), file.end()}).value();
        if (i == 1)
            lost = packet;
        else
            std::ranges::move(packet.payloadType() == 123 ? decoder.addFec(packet.ssrc(), packet.payload())
                                                          : decoder.addMedia(packet),
                              std::back_inserter(rebuilt));
    }
    ASSERT_EQ(rebuilt.size(), 1u);
    EXPECT_EQ(rebuilt[0].bytes(), lost.value().bytes());
}

} // namespace
} // namespace qivmme::rtp
