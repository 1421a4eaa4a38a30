#pragma once

#include <QCoreApplication>
#include <QPointer>

#include <memory>

namespace mirovo {

/// Makes a Qt object that several may hold. It goes with the last of them, or with the application if that ends first.
template <class T>
std::shared_ptr<T> makeSharedObject() {
    const QPointer object = new T(QCoreApplication::instance());
    return {object.data(), [object](T*) {
                if (object)
                    object->deleteLater();
            }};
}

} // namespace mirovo
