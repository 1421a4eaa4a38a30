#pragma once

#include <QTcpServer>
#include <QUrl>

#include <deque>
#include <vector>

namespace support {

/// An HTTP server on the main loop that answers with exactly the bytes it is given and keeps what it was sent.
class ScriptedServer {
public:
    struct Request {
        /// "GET /path?query"
        QByteArray line;
        QByteArray head;
        QByteArray body;
    };

    ScriptedServer();

    QUrl url(const QString& path = {}) const;

    /// Queue the answer to the next request. A request for which none is queued is left waiting.
    void answer(const QByteArray& body, const QByteArray& contentType = "application/json", int status = 200);
    void answerRaw(const QByteArray& bytes) { _answers.push_back(bytes); }

    /// Else it hangs up after each answer.
    bool keepsConnections = false;
    std::vector<Request> requests;
    int closedConnections = 0;

private:
    void read(QTcpSocket& socket);

    std::deque<QByteArray> _answers;
    QTcpServer _server;
};

} // namespace support
