#include "app/ui/forms/Outlet.h"

#include "app/ui/forms/FormOwner.h"

namespace mirovo {

Connection::Connection(FormOwner* owner, const char* name) : _owner(*owner), _name(name) {
    owner->_connections.push_back(this);
}

void Connection::load() const {
    _owner.loadForm();
}

void Connection::fail(const QString& reason) const {
    throw FormError(QString("the outlet %1 %2").arg(name(), reason));
}

QWidget* Connection::find(const QList<QWidget*>& widgets, const QString& name) {
    for (QWidget* widget : widgets)
        if (widget->objectName() == name)
            return widget;
    return nullptr;
}

} // namespace mirovo
