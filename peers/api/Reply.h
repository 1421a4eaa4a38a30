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
inline constexpr int ExpiredLogin = 108;
/// Not "expired": the app asks for its unread counts also when nobody has logged in, and must not raise the alarm.
inline constexpr int LoginMissing = 109;

Reply success(const QJsonObject& payload);
Reply refusal(const QString& tips, int status = Refused);
Reply expiredLogin();

} // namespace envelope
} // namespace peers
