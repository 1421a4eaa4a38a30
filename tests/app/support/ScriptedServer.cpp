#include "tests/app/support/ScriptedServer.h"

#include <QRegularExpression>
#include <QTcpSocket>

namespace support {

ScriptedServer::ScriptedServer() {
    if (!_server.listen(QHostAddress::LocalHost))
        throw std::runtime_error("can't listen on loopback");
    QObject::connect(&_server, &QTcpServer::newConnection, [this] {
        while (QTcpSocket* socket = _server.nextPendingConnection()) {
            QObject::connect(socket, &QTcpSocket::readyRead, &_server, [this, socket] { read(*socket); });
            QObject::connect(socket, &QTcpSocket::disconnected, &_server, [this] { ++closedConnections; });
        }
    });
}

QUrl ScriptedServer::url(const QString& path) const {
    return QString("http://127.0.0.1:%1/").arg(_server.serverPort()) + path;
}

void ScriptedServer::answer(const QByteArray& body, const QByteArray& contentType, int status) {
    answerRaw("HTTP/1.1 " + QByteArray::number(status) +
              " X\r\nConnection: " + (keepsConnections ? "keep-alive" : "close") + "\r\nContent-Type: " + contentType +
              "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body);
}

void ScriptedServer::read(QTcpSocket& socket) {
    static const QRegularExpression length(R"(Content-Length: (\d+))", QRegularExpression::CaseInsensitiveOption);
    const QByteArray bytes = socket.peek(socket.bytesAvailable());
    const qsizetype headEnd = bytes.indexOf("\r\n\r\n");
    if (headEnd < 0)
        return;
    const QByteArray head = bytes.left(headEnd);
    const QByteArray body = bytes.mid(headEnd + 4);
    if (body.size() < length.match(QString::fromLatin1(head)).captured(1).toInt())
        return;

    socket.skip(bytes.size());
    requests.push_back({head.left(head.indexOf(" HTTP/")), head, body});
    if (_answers.empty())
        return;
    socket.write(_answers.front());
    _answers.pop_front();
    if (!keepsConnections)
        socket.disconnectFromHost();
}

} // namespace support
