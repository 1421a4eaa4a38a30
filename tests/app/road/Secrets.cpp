#include "tests/app/road/Secrets.h"

#include "peers/cloud/SecretPrefix.h"
#include "peers/cloud/rooms/RoomService.h"
#include "tests/support/TempDir.h"

#include <QRegularExpression>

namespace road {

Secrets::Secrets(const FarSide& farSide) : _texts{peers::SecretPrefix} {
    for (const peers::Request& request : farSide.service.requests()) {
        QStringList secrets = farSide.service.realTimePasswords(request.query["user_id"]);
        secrets << request.query["auth_token"];
        if (request.path == "api/video/create")
            secrets << farSide.cloud.rooms().properties(request.form["live"].toLongLong()).at("password").c_str();
        for (const QString& secret : secrets)
            _texts.insert({secret.toUtf8(), QUrl::toPercentEncoding(secret)});
    }
    _texts.erase(QByteArray());
}

std::map<std::string, std::string> Secrets::findIn(const std::filesystem::path& folder) const {
    // Anybody can read what the stack has only obscured.
    QStringList patterns{R"(obscured="1">\w)"};
    for (const QByteArray& text : _texts) {
        // A room's password has six digits, which may stand in a longer number or an address by chance.
        const bool isNumber = text.toInt() > 0;
        patterns << (isNumber ? "(?<![[:xdigit:].])" + text + "(?![[:xdigit:]])" : QRegularExpression::escape(text));
    }
    const QRegularExpression anySecret(patterns.join('|'));

    std::map<std::string, std::string> found;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        if (!file.is_regular_file())
            continue;
        for (const QByteArray& line : QByteArray::fromStdString(support::readFile(file)).split('\n')) {
            if (QString::fromLatin1(line).contains(anySecret))
                found.emplace(file.path().lexically_relative(folder), line.toStdString());
        }
    }
    return found;
}

} // namespace road
