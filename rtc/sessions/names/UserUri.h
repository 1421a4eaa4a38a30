#pragma once

#include <optional>
#include <string>

/// The kinds of identity that a user may have.
enum MTC_USER_ID_TYPE : int {
    MTC_USER_ID_NONE = 0,
    MTC_USER_ID_PHONE = 1,
    MTC_USER_ID_EMAIL = 2,
    MTC_USER_ID_USERNAME = 3,
    MTC_USER_ID_UID = 4,
    MTC_USER_ID_FACEBOOK = 5,
    MTC_USER_ID_TWITTER = 6,
    MTC_USER_ID_SNAPCHAT = 7,
    MTC_USER_ID_INSTAGRAM = 8,
    MTC_USER_ID_WEIBO = 9,
    MTC_USER_ID_WECHAT = 10,
    MTC_USER_ID_QQ = 11,
};

/// The parts of "[type:id@realm]".
struct MtcUserUri {
    std::string type;
    std::string id;
    std::string realm;

    bool operator==(const MtcUserUri&) const = default;
};

/// None unless the id fits its type and the realm has a dot. Any thread may call these.
std::optional<MtcUserUri> Mtc_UserParseUri(std::string_view uri);
std::optional<std::string> Mtc_UserGetId(std::string_view uri);
bool Mtc_UserIsEmail(std::string_view text);
/// Whether `id` is well formed for its type. Types without a rule take anything.
bool Mtc_UserIsValidId(MTC_USER_ID_TYPE type, std::string_view id);

/// "phone", "username" and so on; null for a number that is no type.
const char* Mtc_UserIdTypeText(int type);
MTC_USER_ID_TYPE Mtc_UserIdTypeOf(std::string_view text);
