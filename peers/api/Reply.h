#pragma once

#include <QByteArray>
#include <QJsonObject>
#include <QString>

namespace peers {

/// An HTTP answer.
struct Reply {
    int status = 200;
    QByteArray type = "application/json";
    QByteArray body{};
    QByteArray location{}; ///< Where a redirect leads.
};

/// The service's envelope around the three ways in which a call ends.
namespace envelope {

inline constexpr int Refused = 101;

Reply success(const QJsonObject& payload);
Reply refusal(const QString& tips, int status = Refused);
Reply expiredLogin();

} // namespace envelope
} // namespace peers
