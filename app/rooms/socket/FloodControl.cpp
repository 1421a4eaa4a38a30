#include "app/rooms/socket/FloodControl.h"

#include "app/base/Mapper.h"
#include "app/rooms/RoomLog.h"
#include "app/rooms/model/RoomMessage.h"

#include <QJsonDocument>

#include <set>

namespace mirovo {

namespace {

/// So many messages within a second: more than in any meeting, also when all come back at once.
constexpr qsizetype FloodCount = 50;
constexpr auto FloodRest = 50ms;

/// Of what one connection has said alike, leaves only the last, since a message that is heard twice changes nothing. Of
/// its logins and logouts too.
void dropRepeated(std::vector<QJsonObject>& messages) {
    constexpr int UnknownAction = int(RoomAction::DisableVideo) + 1;
    std::set<std::pair<QString, int>> later;
    const auto isRepeated = [&](const QJsonObject& message) {
        const QString connection = textOf(message["from_client_id"]) + textOf(message["client_id"]);
        const int action = std::clamp(numberOf(message["content"]["action"]).toInt(), 0, UnknownAction);
        const bool isNew = later.emplace(connection, message["type"] == "say" ? action : -1).second;
        return !isNew && !message.contains("client_list");
    };
    messages.erase(messages.begin(), std::remove_if(messages.rbegin(), messages.rend(), isRepeated).base());
}

} // namespace

FloodControl::Batch FloodControl::feed(const QByteArray& piece, Duration now) {
    // Behind a full piece there is more.
    if (piece.size() < PieceSize)
        _lagsSince.reset();
    else if (!_lagsSince)
        _lagsSince = now;
    Batch batch{messagesIn(piece), 0ms};
    if (isFloodWith(std::ssize(batch.messages), now) && !batch.messages.empty()) {
        dropRepeated(batch.messages);
        batch.rest = FloodRest;
    }
    return batch;
}

void FloodControl::endStream() {
    _framer = {};
    _lagsSince.reset();
}

std::vector<QJsonObject> FloodControl::messagesIn(const QByteArray& piece) {
    std::vector<QJsonObject> messages;
    for (const std::string& text : _framer.feed(piece.toStdString())) {
        const QByteArray bytes = QByteArray::fromStdString(text);
        logRoom("Receive json = %1", bytes);
        if (const QJsonDocument document = QJsonDocument::fromJson(bytes); document.isObject())
            messages.push_back(document.object());
    }
    return messages;
}

bool FloodControl::isFloodWith(qsizetype count, Duration now) {
    if (now - _secondBegan >= 1s) {
        _wasFlood = _recentCount > FloodCount && now - _secondBegan < 2s;
        _secondBegan = now;
        _recentCount = 0;
    }
    _recentCount += count;
    return _wasFlood || _recentCount > FloodCount;
}

} // namespace mirovo
