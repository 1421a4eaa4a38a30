#pragma once

#include <QJsonValue>
#include <QString>

namespace mirovo::api {

/// Some services answer with their last page when one beyond it is asked for, and the list would never end: this
/// empties such a page. Which page is the last one is the service's own word ("pageCount"). That may be wrong, so the
/// page must also end with the same record as the one before. `list` says whose page it is.
QJsonValue withoutRepeatedPage(const QJsonValue& payload, const QString& list, int number);

} // namespace mirovo::api
