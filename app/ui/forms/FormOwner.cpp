#include "app/ui/forms/FormOwner.h"

#include "app/ui/forms/FormLoader.h"

#include <cxxabi.h>

namespace mirovo {

QString FormOwner::className() const {
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(typeid(*this).name(), nullptr, nullptr, nullptr), &std::free);
    return QString(name.get()).section("::", -1);
}

QString FormOwner::loadNibName() const {
    return hasForm(className()) ? className() : QString();
}

void FormOwner::loadForm() {
    if (std::exchange(_loaded, true))
        return;
    const QString form = loadNibName();
    try {
        const QList<QWidget*> widgets = form.isEmpty() ? QList<QWidget*>() : buildForm(form, formRoot());
        for (Connection* connection : _connections)
            connection->connect(widgets);
        for (QWidget* widget : widgets)
            connectAction(*widget);
    } catch (const FormError& error) {
        throw FormError(
            QString("%1: %2").arg(form.isEmpty() ? className() + " has no form" : form + ".ui", error.what()));
    }
    awakeFromNib();
}

void FormOwner::connectAction(QWidget& widget) {
    const QString name = widget.property("action").toString();
    if (name.isEmpty())
        return;
    auto* button = dynamic_cast<Button*>(&widget);
    if (!button)
        throw FormError(QString("%1 has the action %2 but is no button").arg(widget.objectName(), name));
    if (!_actions.contains(name))
        throw FormError(QString("nobody answers the action %2 of %1").arg(widget.objectName(), name));
    button->tapped().subscribe(_taps, [answer = _actions.at(name), button] { answer(button); });
}

} // namespace mirovo
