#pragma once

#include "Common/Containers.h"
#include "peers/api/ApiServer.h"

namespace peers {

/// For Cloud::Options::knownUsers: every user of the API server, which must outlive the cloud, under the user's id.
inline auto usersOf(const ApiServer& api) {
    return [&api](const Common::String& userName) {
        Common::StrVec passwords;
        for (const QString& password : api.realTimePasswords(QString::fromStdString(userName.str())))
            passwords.emplace_back(password.toStdString());
        return passwords;
    };
}

} // namespace peers
