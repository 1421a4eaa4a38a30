#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/sessions/profiles/MediaProfile.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/sessions/profiles/TerminalProfile.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/rtc/media/devices/video/UsbCamera.h"
#include "tests/rtc/mtc/support/RunningStack.h"

#include <regex>

using namespace testing;
using support::readFile, support::writeFile;
namespace fs = std::filesystem;

namespace {

const std::string Prologue = "\xEF\xBB\xBF<?xml version=\"1.0\" encoding=\"utf-8\" standalone=\"yes\" ?>\r\n";

struct Files : support::RunningStack {
    static rtc::mtc::Provisions& provisions() { return rtc::mtc::environment().provisions; }
    std::string provisionsFile() const { return profilesFolder() + "/provisions.xml"; }
    std::string profileFile() const { return profilesFolder() + "/ann/provision-v1.xml"; }

    /// Opens Ann's profile again, after these patterns were replaced in its file.
    void reopenWith(const std::vector<std::pair<std::string, std::string>>& edits) {
        Mtc_CliClose();
        std::string text = readFile(profileFile());
        for (const auto& [pattern, replacement] : edits) {
            const std::regex expression(pattern);
            ASSERT_TRUE(std::regex_search(text, expression)) << pattern;
            text = std::regex_replace(text, expression, replacement);
        }
        writeFile(profileFile(), text);
        ASSERT_EQ(Mtc_CliOpen("ann"), ZOS_OK);
    }
};

TEST_F(Files, ProvisionsAreWrittenByteForByte) {
    provisions().setCurrentUser("a\"<&");
    provisions().setExtension("device", "1");
    provisions().setExtension("DEVICE", "2");
    EXPECT_FALSE(provisions().setExtension("a b", "3"));
    const std::string expected =
        Prologue + "<TERMINAL>\r\n"
                   "  <GENERAL login_on_pc=\"0\" manual_ip=\"1\" cur_prof_user=\"a&quot;&lt;&amp;\" temp_dir=\"\"/>\r\n"
                   "  <SERVICE dft_reg_realm=\"\" dft_proxy_addr=\"\" dft_auth_in_realm=\"1\" dft_subs_reg_event=\"0\""
                   " dft_dtmf_type=\"0\"/>\r\n"
                   "  <EMERGENCY realm=\"\" address=\"\"/>\r\n"
                   "  <TEST gui_show_debug=\"1\" mme_dump_debug=\"0\" mme_log_level=\"5\" mvd_sync_audio=\"1\"/>\r\n"
                   "  <RING directory=\"ring\"/>\r\n"
                   "  <STATISTICS CommitSessSts=\"1\" ArcTcpMode=\"0\" TotalTransmissionSentByte=\"0\""
                   " TotalTransmissionRecvByte=\"0\" TotalMediaSentByte=\"0\" TotalMediaRecvByte=\"0\""
                   " DataTransmissionSentByte=\"0\" DataTransmissionRecvByte=\"0\" DataMediaSentByte=\"0\""
                   " DataMediaRecvByte=\"0\" VoiceCallLen=\"0\" VideoCallLen=\"0\"/>\r\n"
                   "  <EXTENSION>\r\n"
                   "    <parameter device=\"2\"/>\r\n"
                   "  </EXTENSION>\r\n"
                   "</TERMINAL>\r\n";
    EXPECT_EQ(readFile(provisionsFile()), expected);
    restart();
    EXPECT_EQ(readFile(provisionsFile()), expected);
}

TEST_F(Files, ProvisionsAreReadLeniently) {
    writeFile(provisionsFile(), R"(<any><ring directory="bells" Directory="no"/><other/>
                                   <STATISTICS ArcTcpMode="1" VoiceCallLen="0000000007" VideoCallLen="00000000007"/>
                                   <TEST mvd_sync_audio="300" mme_dump_debug="0005" mme_log_level="9"/></any>)");
    restart();
    EXPECT_EQ(provisions().ringFolder, "bells");
    EXPECT_EQ(provisions().syncsAudio, 1);
    EXPECT_THAT(readFile(provisionsFile()), HasSubstr(R"(mme_log_level="5")"));
    EXPECT_EQ(provisions().tcpMode, 1);
    EXPECT_EQ(provisions().mmeDumpDebug, 0);
    EXPECT_EQ(provisions().voiceCallLength, 7u);
    EXPECT_EQ(provisions().videoCallLength, 0u);
}

TEST_F(Files, AProfileHasItsLayout) {
    ASSERT_EQ(Mtc_CliOpen("ann"), ZOS_OK);
    const std::string text = readFile(profileFile());
    EXPECT_THAT(text, StartsWith(Prologue + "<PROVISION>\r\n"
                                            "  <MSP>\r\n"
                                            "    <UserConfig>\r\n"
                                            "      <MAIN>\n"
                                            "        <UseIPv4>1</UseIPv4>\n"
                                            "        <LocalIP>0.0.0.0</LocalIP>\n"
                                            "        <LocalIPv6>1::1</LocalIPv6>\n"
                                            "      </MAIN>\n"
                                            "      <STUN>\n"
                                            "        <Server>\n"));
    EXPECT_THAT(text, HasSubstr("      <PROTO>\n"
                                "        <PS signalling=\"1\" media=\"4\" rtmedia=\"6\"/>\n"
                                "        <WIFI signalling=\"1\" media=\"4\" rtmedia=\"6\"/>\n"
                                "      </PROTO>\n"
                                "    </SysConfig>\r\n"
                                "  </MSP>\r\n"
                                "  <MNP>\r\n"));
    EXPECT_THAT(text, HasSubstr("<AudioCodec>opus</AudioCodec>\n        <AudioCodec>AMR</AudioCodec>\n"));
    EXPECT_THAT(text, EndsWith("      </EXT>\n"
                               "    </UserConfig>\r\n"
                               "    <SysConfig>\r\n"
                               "      <Version>2</Version>\n"
                               "      <LOGIN>\n"
                               "        <UseClientProvision>1</UseClientProvision>\n"
                               "      </LOGIN>\n"
                               "    </SysConfig>\r\n"
                               "  </MTC>\r\n"
                               "</PROVISION>\r\n"));

    for (const std::string& before : {text, std::string("<PROVISION><broken")}) {
        Mtc_CliClose();
        writeFile(profileFile(), before);
        Mtc_CliOpen("ann");
        EXPECT_EQ(readFile(profileFile()), text);
    }
}

TEST_F(Files, AProfileIsMigratedAndHeldAgainstTheEngines) {
    Mtc_CliOpen("ann");
    reopenWith({{"<Version>6<", "<Version>5<"},
                {"<Port>9001<", "<Port>1<"},
                {"<TryCount>3<", "<TryCount>9<"},
                {"<Port>3478</Port>", ""},
                {"<Name>127.0.0.1</Name>", ""},
                {"<MTU>1400<", "<MTU>large<"},
                {"<Min>37000<", "<Min>40000<"},
                {"(<ISAC>\\s*)<On>0<", "$1<On>1<"},
                {"(<G729>\\s*)<On>1</On>(\\s*)<Name>G729<", "$1<On>0</On>$2<Name><"}});

    EXPECT_EQ(Msp_GetService(MspService::LogUpload)->port, 9001);
    EXPECT_EQ(Mnp_DbLocate()->mtu, 1400);
    EXPECT_EQ(Mnp_DbLocate()->voice.ports.min, 40000);
    for (const auto& [name, slot] : Mnp_DbLocate()->voice.codecs)
        EXPECT_EQ(slot.on, name != "GSM" && name != "iLBC" && name != "iSAC") << name;
    EXPECT_THAT(Mtp_DbLocate()->videoCodecs.names(), ElementsAre("H264-SVC", "H264", "VP8", "H263"));
    EXPECT_THAT(readFile(profileFile()),
                AllOf(HasSubstr("<Version>6<"), ContainsRegex("<Name/>\\s*<Port>3478<"), HasSubstr("<TryCount>9<")));
}

TEST_F(Files, AProfileThatNamesACameraNeedsNoLookAtTheDevices) {
    const auto driver = std::make_shared<qivmme::UsbCamera>(V4L2_PIX_FMT_YUV420, "");
    qivmme::V4l2System::replace(driver);
    rtc::setSetting("media.camera", "");
    Mtc_CliOpen("ann");
    EXPECT_EQ(Mnp_DbLocate()->video.captureDevice, "front");
    EXPECT_EQ(Mnp_DbLocate()->video.captureDeviceId, "camera:front");
    // A new profile has looked for one, and got its name. Each login applies the settings several times.
    EXPECT_LE(driver->opened, 2 * int(driver->nodes().size()));
    driver->opened = 0;
    Msp_DbNotify(MSP_NEW_BORN);
    EXPECT_EQ(driver->opened, 0);
    qivmme::V4l2System::replace(nullptr);
}

TEST_F(Files, ThePasswordIsObscuredAndEveryValueComesBack) {
    const std::string password = "p&amp;" + std::string(200, 'w');
    const std::string server = std::string(600, '<');
    Mtc_CliOpen("ann");
    Mtc_UeDbSetPassword(password);
    Mtc_DbSetValue(MTC_DB_SERVER, server);
    reopenWith({});
    EXPECT_EQ(Mtc_UeDbGetPassword(), password);
    EXPECT_EQ(Mtc_DbGetValue(MTC_DB_SERVER), server);
    EXPECT_THAT(readFile(profileFile()), ContainsRegex("<Value obscured=\"1\">[0-9a-f]{256} [0-9a-f]{160}<"));
    EXPECT_EQ(fs::status(profileFile()).permissions(), fs::perms::owner_read | fs::perms::owner_write);

    const std::string obscured = "<Value obscured=\"1\">[^<]*";
    reopenWith({{obscured, "<Value>from an old file"}});
    EXPECT_EQ(Mtc_UeDbGetPassword(), "from an old file");
    EXPECT_THAT(readFile(profileFile()), Not(HasSubstr("old file")));

    reopenWith({{obscured, "<Value obscured=\"1\">damaged"}});
    EXPECT_EQ(Mtc_UeDbGetPassword(), "");
}

TEST_F(Files, AHostThatSavesNoPasswordLeavesNoneInTheProfile) {
    const auto hasPassword = AnyOf(HasSubstr(MTC_DB_PASSWORD), HasSubstr("obscured"), HasSubstr(Password));
    logIn("ann");
    logOut();
    ASSERT_THAT(readFile(profileFile()), hasPassword);

    rtc::mtc::environment().host.savesPassword = false;
    // Bob's account is new, and its creation stores the password a second time.
    for (const std::string user : {"ann", "bob"}) {
        const std::string file = profilesFolder() + "/" + user + "/provision-v1.xml";
        logIn(user);
        EXPECT_THAT(readFile(file), Not(hasPassword)) << user;
        logOut();
        EXPECT_THAT(readFile(file), AllOf(HasSubstr("<Value>" + user + "<"), Not(hasPassword))) << user;
    }
}

TEST_F(Files, AFullAccountAndAFailedSaveAreTold) {
    Mtc_CliOpen("ann");
    for (int key = 0; key < 36; ++key)
        ASSERT_EQ(Mtc_DbSetValue(std::to_string(key), ""), ZOS_OK);
    EXPECT_EQ(Mtc_DbSetValue("more", ""), ZOS_FAILED);
    Mtc_DbSetValue("7", std::nullopt);
    EXPECT_EQ(Mtc_DbSetValue("more", ""), ZOS_OK);

    fs::remove_all(profilesFolder() + "/ann");
    writeFile(profilesFolder() + "/ann", "a file in the folder's place");
    EXPECT_EQ(Mtc_ProfSaveProv(), ZOS_FAILED);
}

TEST_F(Files, WithoutAnyThereIsSoundAndPictureAllTheSame) {
    Mtc_Destroy();
    fs::remove_all(profilesFolder());
    writeFile(profilesFolder(), "a file in the folder's place");
    start();
    EXPECT_TRUE(rtc::mtc::environment().isMediaStarted);
}

TEST(AccessEntry, IsMadeOfTheServersUpToTheFirstBadOne) {
    using rtc::mtc::accessEntryOf;
    EXPECT_EQ(accessEntryOf("sudp:a.example:9851;tcp:b:80:-pt;bad;tcp:c:1"),
              "AccessEntry:sudp -h a.example -p 9851;tcp -h b -p 80 -pt;");
    for (const char* servers : {"", "t:a:1", "sudp:host", "sudp:host:", "sudp::9851", "t:host:1"})
        EXPECT_EQ(accessEntryOf(servers), std::nullopt) << servers;
}

TEST(AccessEntry, OffersTcpBesideEachUdpServerThatHasNoOption) {
    EXPECT_EQ(rtc::mtc::accessEntryOf(Mtc_WithTcpFallback("sudp:a:9851;udp:b:80;tcp:c:1;sudp:d:2:-z 512;sudp:e:")),
              "AccessEntry:sudp -h a -p 9851 -pt;udp -h b -p 80 -pt;tcp -h c -p 1;sudp -h d -p 2 -z 512;");
}

} // namespace
