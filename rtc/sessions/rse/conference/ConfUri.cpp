#include "rtc/sessions/rse/conference/ConfUri.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/src/toolbox/Setting.h"

#include <algorithm>

using namespace rtc;
using Common::String, Common::StrStrMap;

namespace {

constexpr std::string_view Scheme = "vyxi://";
constexpr char ProtocolKey[] = "protocol";

bool beginsWith(std::string_view text, std::string_view prefix) {
    return equalsIgnoringCase(text.substr(0, prefix.size()), prefix);
}

/// What follows an "&" would be read as another parameter, which might spoil the URI or name another room's agent.
std::string_view titleInUri(std::string_view title) {
    return title.substr(0, title.find('&'));
}

/// False for a parameter that begins like one of ours and is not.
bool readParameter(std::string_view parameter, StrStrMap& props) {
    constexpr std::pair<std::string_view, const char*> Keys[] = {
        {kRseConfNumberKey, "Number"},
        {kRseConfPwdKey, "Pwd"},
        {kRseConfTitleKey, "Title"},
        {kRseConfVideoKey, "Video"},
        {kRseConfAgentKey, "Agent"},
        {kRseConfViewModeKey, "ViewMode"},
        {kRseConfQualityGradeKey, "QualityGrade"},
        {kRseConfSquareKey, "Square"},
    };
    for (const auto& [key, label] : Keys) {
        if (!beginsWith(parameter, key))
            continue;
        if (!parameter.substr(key.size()).starts_with('=')) {
            rseLog.error("ConfParseUri invalid kRseConf%sKey.", label);
            return false;
        }
        props[key] = parameter.substr(key.size() + 1);
    }
    return true;
}

} // namespace

std::optional<std::string> Rse_ConfUri(const StrStrMap& props) {
    std::string uri = props.contains(ProtocolKey) ? props.at(ProtocolKey).str() : std::string(Scheme);
    for (const char* key : {kRseConfRoomIdKey, kRseConfAgentKey, kRseConfNumberKey, kRseConfTitleKey, kRseConfVideoKey,
                            kRseConfViewModeKey, kRseConfQualityGradeKey, kRseConfSquareKey}) {
        const std::string name = key;
        const auto found = props.find(name);
        if (found == props.end() || (found->second.empty() && name != kRseConfTitleKey)) {
            rseLog.error("ConfUri no %s.", key);
            return std::nullopt;
        }
        if (name != kRseConfRoomIdKey)
            uri += (name == kRseConfAgentKey ? "?" : "&") + name + "=";
        uri += name == kRseConfTitleKey ? titleInUri(found->second.view()) : found->second.view();
    }
    rseLog.info("strUri=%s", uri.c_str());
    return uri;
}

std::optional<StrStrMap> Rse_ConfParseUri(std::string_view uri) {
    if (!beginsWith(uri, Scheme)) {
        rseLog.error("ConfParseUri unknown protocol.");
        return std::nullopt;
    }
    uri.remove_prefix(Scheme.size());
    const std::string roomId(uri.substr(0, uri.find('?')));
    if (roomId.empty()) {
        rseLog.error("ConfParseUri no ID.");
        return std::nullopt;
    }
    StrStrMap props{{ProtocolKey, Scheme}, {kRseConfRoomIdKey, roomId}};
    if (roomId.size() == uri.size()) {
        rseLog.info("ConfParseUri id<%s> no parm.", roomId.c_str());
        return props;
    }
    rseLog.info("ConfParseUri id<%s>.", roomId.c_str());
    for (const std::string_view parameter : split(uri.substr(roomId.size() + 1), '&')) {
        if (!readParameter(parameter, props))
            return std::nullopt;
    }
    return props;
}

std::string rse::defaultPassword() {
    return setting("rtc.conference_password", "904172");
}

String rse::propertyOf(const StrStrMap& props, const char* key) {
    const auto found = props.find(key);
    return found == props.end() ? String() : found->second;
}

bool rse::isSecret(std::string_view key) {
    constexpr std::string_view Secrets[] = {kRseConfPwdKey, "cdnaddr", "VyxRoomPassword", MtcConfPasswordKey,
                                            MtcConfCdnPushAddressKey};
    return std::ranges::count(Secrets, key) != 0;
}

Json rse::withoutSecrets(const Json& json) {
    if (!json.isObject())
        return json;
    Json::Object members;
    for (const auto& [key, value] : json.members())
        members.emplace_back(key, isSecret(key) ? Json(HiddenSecret) : withoutSecrets(value));
    return Json::object(std::move(members));
}

std::string rse::uriWithoutSecrets(std::string_view uri) {
    const std::string marker = std::string(kRseConfPwdKey) + "=";
    std::string text;
    for (const std::string_view part : split(uri, '&')) {
        const size_t found = toLower(part).find(marker);
        text += text.empty() ? "" : "&";
        text += found == std::string::npos ? std::string(part)
                                           : std::string(part.substr(0, found + marker.size())) + HiddenSecret;
    }
    return text;
}
