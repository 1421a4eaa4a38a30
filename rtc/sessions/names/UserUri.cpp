#include "rtc/sessions/names/UserUri.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::array TypeTexts{"phone",    "email",     "username", "uid",    "facebook", "twitter",
                               "snapchat", "instagram", "weibo",    "wechat", "qq"};
constexpr size_t ShortestId = 3;
constexpr size_t ShortestUri = 9;
constexpr auto Missing = std::string_view::npos;

bool isDigit(char c) {
    return c >= '0' && c <= '9';
}

bool isNumber(std::string_view text) {
    return !text.empty() && std::ranges::all_of(text, isDigit);
}

bool isPhone(std::string_view id) {
    return id.size() >= ShortestId && isNumber(id.substr(id.starts_with('+') ? 1 : 0));
}

bool isUserName(std::string_view id) {
    return !id.empty() && std::ranges::all_of(id, [](char c) {
        return isDigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
               std::string_view("._-+").find(c) != Missing;
    });
}

bool isUid(std::string_view id) {
    const size_t joint = id.find('_');
    return joint != Missing && isNumber(id.substr(0, joint)) && isNumber(id.substr(joint + 1));
}

/// In a URI a type may be abbreviated, and only these three are checked.
bool fitsTypeText(std::string_view type, std::string_view id) {
    for (const MTC_USER_ID_TYPE checked : {MTC_USER_ID_PHONE, MTC_USER_ID_USERNAME, MTC_USER_ID_EMAIL}) {
        if (std::string_view(Mtc_UserIdTypeText(checked)).starts_with(type))
            return Mtc_UserIsValidId(checked, id);
    }
    return true;
}

} // namespace

std::optional<MtcUserUri> Mtc_UserParseUri(std::string_view uri) {
    if (uri.size() < ShortestUri || !uri.starts_with('[') || !uri.ends_with(']'))
        return std::nullopt;
    const std::string_view inner = uri.substr(1, uri.size() - 2);
    const size_t colon = inner.find(':');
    const size_t at = inner.rfind('@');
    if (colon == Missing || at == Missing || at < colon)
        return std::nullopt;

    MtcUserUri parts{std::string(inner.substr(0, colon)), std::string(inner.substr(colon + 1, at - colon - 1)),
                     std::string(inner.substr(at + 1))};
    if (!fitsTypeText(parts.type, parts.id) || parts.realm.find('.') == Missing)
        return std::nullopt;
    return parts;
}

std::optional<std::string> Mtc_UserGetId(std::string_view uri) {
    const auto parts = Mtc_UserParseUri(uri);
    return parts ? std::optional(parts->id) : std::nullopt;
}

bool Mtc_UserIsEmail(std::string_view text) {
    const size_t at = text.find('@');
    return text.size() >= ShortestId && at != Missing && at == text.rfind('@') && text.find('.', at) != Missing;
}

bool Mtc_UserIsValidId(MTC_USER_ID_TYPE type, std::string_view id) {
    switch (type) {
    case MTC_USER_ID_PHONE:
        return isPhone(id);
    case MTC_USER_ID_EMAIL:
        return Mtc_UserIsEmail(id);
    case MTC_USER_ID_USERNAME:
        return isUserName(id);
    case MTC_USER_ID_UID:
        return isUid(id);
    default:
        return true;
    }
}

const char* Mtc_UserIdTypeText(int type) {
    return type >= 1 && type <= std::ssize(TypeTexts) ? TypeTexts[size_t(type - 1)] : nullptr;
}

MTC_USER_ID_TYPE Mtc_UserIdTypeOf(std::string_view text) {
    const auto found = std::find(TypeTexts.begin(), TypeTexts.end(), text);
    return found == TypeTexts.end() ? MTC_USER_ID_NONE : MTC_USER_ID_TYPE(found - TypeTexts.begin() + 1);
}
