#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// The sample pictures are painted when they are first asked for; their path says all about them.
namespace peers::sample {

QString avatarPath(int number, bool longHair);
QString coverPath(int number);
QString iconPath(int number);

/// The PNG for one of these paths; nothing for any other.
std::optional<QByteArray> paint(const QString& path);

} // namespace peers::sample
