#pragma once

#include "app/rooms/conference/ConferenceApi.h"
#include "rtc/src/util/Json.h"

#include <QString>

#include <map>

namespace mirovo {

/// Conferences without media, for any number of members in one process: the real stack is one user to a process.
/// Whoever is logged in to the app when the room is asked for is the one who joins the newest.
class FakeConference : public ConferenceApi {
public:
    struct Member {
        MTC_CONF_ID id = 0;
        uint32_t sending = 0;
        /// What the others have asked the room to pass on of this member.
        uint32_t forwarded = 0;
        std::string camera{};
        bool isLost = false;
        /// Of the conference. Who is left behind in an old one sees and hears only the others there.
        int64_t number = 0;
    };

    static constexpr auto DeliveryUser = "delivery";

    /// Somebody on another phone.
    void add(const QString& userId);
    void remove(const QString& userId, MTC_CONF_REASON reason = MTC_CONF_REASON_LEFT);
    /// The member's phone is dead. The others hear of it at `remove`, or when the user joins again.
    void lose(const QString& userId) { members.at(userId).isLost = true; }
    /// The conference is gone, as after a day without members.
    void forget() { ++_number; }

    int confCreate(uintptr_t cookie, const std::string& title, const std::string& parameters) override;
    int confQuery(uintptr_t cookie, int64_t number) override;
    MTC_CONF_ID confJoin(const std::string& uri, const std::string& password) override;
    int confLeave(MTC_CONF_ID id) override;
    int confSetCapture(MTC_CONF_ID id, const std::string& camera) override;
    int confStartMedia(MTC_CONF_ID id, uint32_t media) override;
    int confStopMedia(MTC_CONF_ID id, uint32_t media) override;
    int confStartCdn(MTC_CONF_ID id) override;
    int confCommand(MTC_CONF_ID id, std::string_view name, const std::string& parameters) override;
    std::string confGetProp(MTC_CONF_ID id, std::string_view name) override;
    MtcLoginState getLoginState() override { return loginState; }

    /// By user id.
    std::map<QString, Member> members;
    rtc::Json createParameters;
    int cdnStarts = 0;
    /// Without a login it refuses everybody.
    MtcLoginState loginState = MtcLoginState::LoggedIn;
    /// So many of the next ones fail, though the conference is there.
    int failingQueries = 0;
    bool refusesJoins = false;
    bool refusesLeaves = false;
    /// It takes requests, and answers none.
    bool isSilent = false;
    /// Of the last request for a conference.
    uintptr_t cookie = 0;

private:
    void answer(const char* name, const rtc::Json& info, uintptr_t cookie = 0) const;
    /// To all in that conference.
    void tell(int64_t number, const char* name, const QString& userId) const;
    template <class Change>
    int change(MTC_CONF_ID id, Change change);

    int64_t _number = 7000;
    MTC_CONF_ID _lastId = 0;
    Disposable _installed = install(*this);
};

} // namespace mirovo
