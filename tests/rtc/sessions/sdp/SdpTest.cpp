#include "rtc/sessions/sdp/Attributes.h"
#include "rtc/sessions/sdp/FormatParameters.h"

#include <gmock/gmock.h>

using namespace rtc::sdp;

namespace {

/// The example of RFC 4566, section 5.
const std::string Seminar = "v=0\r\n"
                            "o=jdoe 2890844526 2890842807 IN IP4 10.47.16.5\r\n"
                            "s=SDP Seminar\r\n"
                            "i=A Seminar on the session description protocol\r\n"
                            "u=http://www.example.com/seminars/sdp.pdf\r\n"
                            "e=j.doe@example.com (Jane Doe)\r\n"
                            "c=IN IP4 224.2.17.12/127\r\n"
                            "t=2873397496 2873404696\r\n"
                            "a=recvonly\r\n"
                            "m=audio 49170 RTP/AVP 0\r\n"
                            "m=video 51372 RTP/AVP 99\r\n"
                            "a=rtpmap:99 h263-1998/90000\r\n";

TEST(Sdp, KeepsWhatItDoesNotKnow) {
    const std::string text = Seminar + "m=application 9/2 UDP/BFCP *\r\nb=AS:64\r\nk=prompt\r\na=empty:\r\na=x:1:2\r\n";
    const Description description = decode(text).value();
    EXPECT_EQ(description.origin.version, 2890842807u);
    EXPECT_EQ(description.find("video")->port, 51372);
    EXPECT_THAT(rtpMaps(*description.find("video")), testing::ElementsAre(Format{99, Encoding::Other, 90000}));
    EXPECT_EQ(encode(description), text);
}

TEST(Sdp, RefusesAMalformedLineOrNumber) {
    for (const char* line : {"v=0", "o=a 1 1 IN IP4 h", "s=late", "no sign", "A=1", "a=", "a=x\ry", "c=IN IP5 h",
                             "b=AS", "b=AS:4294967296", "m=audio 65536 RTP/AVP 0", "m=audio -1 RTP/AVP 0",
                             "m=audio 1/ RTP/AVP 0", "m=audio 1 RTP/AVP"})
        EXPECT_FALSE(decode(Seminar + line)) << line;
    for (const char* text :
         {"", "v=0\n", "v=1\no=a 1 1 IN IP4 h\n", "o=a 1 1 IN IP4 h\nv=0\n", "v=0\no=a 1 1x IN IP4 h\n"})
        EXPECT_FALSE(decode(text)) << text;
}

TEST(Sdp, AUserNameCannotAddFieldsOrLines) {
    Description description;
    description.origin.userName = "a b\r\nm=video 1 RTP/AVP 0";
    EXPECT_TRUE(decode(encode(description)).value().media.empty());
}

TEST(FormatParameters, AreReadAndWritten) {
    EXPECT_EQ(AmrParameters::read("Mode-Set=2,4,8;octet-align = 1; x=1").write(), "mode-set=2,4; octet-align=1");
    EXPECT_EQ(H264Parameters::read("packetization-mode=1;profile-level-id=0be01f").write(),
              "profile-level-id=BE01F; packetization-mode=1");
    EXPECT_EQ(H264Parameters::read("max-br=4294968").maxBitrate, 0u);
    EXPECT_EQ(H263Parameters::read("CIF=0 QCIF=2;CUSTOM=0,9,1 CUSTOM=640,480,1 MaxBR=10").write(),
              "QCIF=2 CUSTOM=640,480,1 MaxBR=10");

    const std::string wish = "send * recv [x=[128:8:640],y=[96:8:480],par=[1.3333-1.3334]] [br=[100-500]] [fr=[1-15]]";
    EXPECT_EQ(ImageWish::read(wish), (ImageWish{{640, 480}, 100, 500, 15}));
    EXPECT_EQ(ImageWish::read(wish).write(), wish);
    EXPECT_EQ(ImageWish::read("recv [x=[320,640],y=360,q=0.6] send [x=800,y=640]").size, (PictureSize{640, 360}));
    EXPECT_EQ(ImageWish::read("recv [x=99999,y=[]] [fr=").write(), "send * recv *");
}

} // namespace
