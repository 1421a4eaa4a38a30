#include "rtc/mtc/api/AccountDatabase.h"

#include "rtc/mtc/api/Environment.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/Msp.h"

#include <algorithm>

using namespace rtc;

namespace {

class AccountProfile final : public ProfileComponent {
public:
    static constexpr char Name[] = "MTC";

    struct Entry {
        /// Empty while the place is free.
        std::string key;
        std::string value;
        /// Otherwise the file shows this place as free.
        bool isSaved = true;
    };

    const char* name() const override { return Name; }
    uint32_t version() const override { return 2; }

    ProfileTable userFields() override {
        ProfileTable table{{"APP", {{"Version", &_appVersion}}},
                           {"LOGIN",
                            {{"RememberPassword", &_remembersPassword},
                             {"AutoLogin", &_autoLogin},
                             {"Avatar", &_avatar},
                             {"CountryCode", &_countryCode}}}};
        for (size_t number = 1; Entry & place : _entries) {
            Entry& entry = place.isSaved ? place : _freePlace;
            table.push_back({"EXT[" + std::to_string(number++) + "]",
                             {{"Name", &entry.key}, {"Value", &entry.value, entry.key == MTC_DB_PASSWORD}}});
        }
        return table;
    }

    ProfileTable systemFields() override { return {{"LOGIN", {{"UseClientProvision", &_usesClientProvision}}}}; }

    /// The first place with that key, or null.
    Entry* find(std::string_view key) {
        const auto found = std::ranges::find(_entries, key, &Entry::key);
        return found == _entries.end() ? nullptr : &*found;
    }

private:
    std::array<Entry, 36> _entries;
    Entry _freePlace;

    // Only loaded and saved.
    std::string _appVersion;
    bool _remembersPassword = true;
    bool _autoLogin = false;
    std::string _avatar;
    std::string _countryCode;
    bool _usesClientProvision = true;
};

const char* keyOf(MTC_USER_ID_TYPE type) {
    constexpr const char* UserName = "Arc.UserName";
    constexpr const char* ByType[] = {UserName,        "Arc.Phone",    "Arc.EMail",   UserName,
                                      UserName,        "Arc.Facebook", "Arc.Twitter", "Arc.Snapchat",
                                      "Arc.Instagram", "Arc.Weibo",    "Arc.Wechat",  "Arc.Qq"};
    return ByType[type];
}

bool isForbiddenByRsaMode(const char* function) {
    if (Mtc_UeDbIsRsaMode())
        mtcLog.warn("%s forbided in RSA mode.", function);
    return Mtc_UeDbIsRsaMode();
}

} // namespace

int Mtc_DbInit() {
    return Msp_AttachComp(std::make_unique<AccountProfile>());
}

std::optional<std::string> Mtc_DbGetValue(std::string_view key) {
    auto* account = Msp_DbLocate<AccountProfile>();
    const auto* entry = account && !key.empty() ? account->find(key) : nullptr;
    return entry ? std::optional(entry->value) : std::nullopt;
}

int Mtc_DbSetValue(std::string_view key, const std::optional<std::string>& value) {
    auto* account = Msp_DbLocate<AccountProfile>();
    if (!account || key.empty())
        return ZOS_FAILED;
    auto* entry = account->find(key);
    if (!entry && !value)
        return ZOS_OK;
    if (!entry)
        entry = account->find("");
    if (entry)
        *entry = value ? AccountProfile::Entry{std::string(key), *value} : AccountProfile::Entry{};
    return Zos_Result(entry != nullptr);
}

int Mtc_UeSetIdType(int type) {
    const char* text = Mtc_UserIdTypeText(type);
    if (!text || type == MTC_USER_ID_UID)
        return mtcLog.failure("UeSetIdType invalid %d.", type);
    return Mtc_DbSetValue(MTC_DB_ID_TYPE, text);
}

MTC_USER_ID_TYPE Mtc_UeGetIdType() {
    const MTC_USER_ID_TYPE type = Mtc_UserIdTypeOf(Mtc_DbGetValue(MTC_DB_ID_TYPE).value_or(""));
    return type == MTC_USER_ID_UID ? MTC_USER_ID_NONE : type;
}

std::optional<std::string> Mtc_UeDbGetId(MTC_USER_ID_TYPE type) {
    return Mtc_DbGetValue(keyOf(type));
}

int Mtc_UeDbSetId(MTC_USER_ID_TYPE type, const std::optional<std::string>& id) {
    return Mtc_DbSetValue(keyOf(type), id);
}

bool Mtc_UeDbIsRsaMode() {
    return Mtc_DbGetValue(MTC_DB_RSA_MODE) == "1";
}

int Mtc_UeDbSetPassword(const std::string& password) {
    if (isForbiddenByRsaMode("UeDbSetPassword") || Mtc_DbSetValue(MTC_DB_PASSWORD, password) != ZOS_OK)
        return ZOS_FAILED;
    Msp_DbLocate<AccountProfile>()->find(MTC_DB_PASSWORD)->isSaved = mtc::environment().host.savesPassword;
    return ZOS_OK;
}

std::string Mtc_UeDbGetPassword() {
    return isForbiddenByRsaMode("UeDbGetPassword") ? "" : Mtc_DbGetValue(MTC_DB_PASSWORD).value_or("");
}
