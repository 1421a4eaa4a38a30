#include "tests/app/support/Await.h"

#include "tests/support/Eventually.h"

#include <QCoreApplication>

void PrintTo(const QString& text, std::ostream* out) {
    *out << (text.isNull() ? "null" : '"' + text.toStdString() + '"');
}

void PrintTo(const QByteArray& bytes, std::ostream* out) {
    *out << testing::PrintToString(bytes.toStdString());
}

void mirovo::PrintTo(const Error& error, std::ostream* out) {
    *out << error.domain.toStdString() << " (" << error.code << ") " << error.description().toStdString();
}

void mirovo::PrintTo(const Number& number, std::ostream* out) {
    *out << (number.isSet() ? number.toString().toStdString() : "unset");
}

namespace support {

bool runUntil(const std::function<bool()>& condition) {
    return eventually(condition, drainMainQueue);
}

void drainMainQueue() {
    // Qt can't be asked whether anything is left; no chain of posts in the app is as long as this.
    constexpr int Turns = 16;
    for (int turn = 0; turn < Turns; ++turn) {
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

} // namespace support
