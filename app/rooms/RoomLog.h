#pragma once

#include <QLoggingCategory>

namespace mirovo {

/// "mirovo.rooms". It tells of every tick and message, so only its warnings show unless QT_LOGGING_RULES asks for more.
Q_DECLARE_LOGGING_CATEGORY(roomLog)

/// A line of information, with `values` in the places %1, %2 and so on.
template <class... Texts>
void logRoom(const char* pattern, const Texts&... values) {
    if constexpr (sizeof...(values) == 0)
        qCInfo(roomLog).noquote() << pattern;
    else
        qCInfo(roomLog).noquote() << QString(pattern).arg(values...);
}

} // namespace mirovo
