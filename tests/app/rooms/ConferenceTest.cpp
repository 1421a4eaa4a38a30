#include "app/rooms/conference/ConferenceService.h"
#include "app/rooms/model/RoomErrors.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "rtc/src/notify/NotificationCenter.h"
#include "tests/app/rooms/RoomTest.h"

namespace mirovo {
namespace {

using support::Recorder;

class Conference : public RoomTest {
protected:
    Conference() { api.actAs(Guest); }

    static void tell(const char* name, uintptr_t cookie = 0, const rtc::Json& info = {}) {
        rtc::NotificationCenter::shared().post({name, cookie, info});
    }
};

TEST_F(Conference, ARequestThatWaitsFailsWithTheStacksLoginInWhicheverWayThatEnds) {
    using Service = ConferenceService;
    const std::pair<std::function<Signal<Unit>(Service&)>, Error> requests[] = {
        {[](Service& service) { return service.createConferenceWithTitle("Tea", "", "").toUnit(); },
         roomError::CreateFailed},
        {[](Service& service) { return service.queryConference("7000").toUnit(); }, roomError::QueryFailed},
        {[](Service& service) { return service.joinConference("room", "").toUnit(); }, roomError::JoinFailed},
        {[](Service& service) { return service.leaveConference().toUnit(); }, roomError::LeaveFailed},
    };
    for (const char* ending : {MtcLogoutedNotification, MtcDidLogoutNotification, MtcLoginDidFailNotification}) {
        for (const auto& [request, error] : requests) {
            Service service(Guest.id);
            conference.isSilent = true;
            const Recorder answer(request(service));
            EXPECT_FALSE(answer.hasEnded());
            tell(ending);
            EXPECT_EQ(answer.error, error) << ending;
            conference.isSilent = false;
            conference.members.clear();
        }
    }
}

TEST_F(Conference, AQuestionWaitsWhileTheLastUsersLoginEndsAndTheNextBegins) {
    ConferenceService service(Guest.id);
    conference.loginState = MtcLoginState::LoggingOut;
    const Recorder answer(service.queryConference("7000"));
    conference.loginState = MtcLoginState::LoggingIn;
    tell(MtcDidLogoutNotification);
    user.settle();
    EXPECT_FALSE(answer.hasEnded());
    conference.loginState = MtcLoginState::LoggedIn;
    tell(MtcLoginOkNotification);
    EXPECT_TRUE(runUntil([&] { return answer.values.size() == 1; }));
}

TEST_F(Conference, ALateAnswerIsNotTakenForThatToTheNextRequest) {
    ConferenceService service(Guest.id);
    conference.isSilent = true;
    const Recorder first(service.queryConference("1"));
    const uintptr_t firstCookie = conference.cookie;
    tell(MtcLoginDidFailNotification);
    const Recorder second(service.queryConference("2"));
    const auto found = [](const char* uri) { return rtc::Json::object({{MtcConfUriKey, uri}}); };
    tell(MtcConfQueryOkNotification, firstCookie, found("first"));
    tell(MtcConfQueryOkNotification, conference.cookie, found("second"));
    ASSERT_EQ(second.values.size(), 1U);
    EXPECT_EQ(second.values[0].uri, "second");
}

} // namespace
} // namespace mirovo
