#pragma once

#include <QCoreApplication>
#include <QPointer>

#include <memory>

namespace mirovo {

/// Makes a Qt object that several may hold. It goes with the last of them, or with its parent if that ends first.
template <class T>
std::shared_ptr<T> makeSharedObject(QObject* parent = QCoreApplication::instance()) {
    const QPointer object = new T(parent);
    return {object.data(), [object](T*) {
                if (object)
                    object->deleteLater();
            }};
}

} // namespace mirovo
