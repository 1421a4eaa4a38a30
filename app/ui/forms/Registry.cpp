#include "app/ui/forms/Registry.h"

#include "app/ui/screens/MissingScreen.h"

#include <QMap>

namespace mirovo {

namespace {

QMap<QString, Registry::ScreenMaker>& screens() {
    static QMap<QString, Registry::ScreenMaker> makers;
    return makers;
}

QMap<QString, Registry::ViewMaker>& views() {
    static QMap<QString, Registry::ViewMaker> makers;
    return makers;
}

} // namespace

ScreenPtr loadScreen(const QString& name) {
    return screens().contains(name) ? screens()[name]() : loadFromNibFile<MissingScreen>(name);
}

bool Registry::addScreen(const QString& name, ScreenMaker make) {
    screens()[name] = std::move(make);
    return true;
}

bool Registry::addView(const QString& name, ViewMaker make) {
    views()[name] = std::move(make);
    return true;
}

QStringList Registry::screenNames() {
    return screens().keys();
}

QStringList Registry::viewNames() {
    return views().keys();
}

std::unique_ptr<QWidget> Registry::makeView(const QString& name) {
    if (!views().contains(name))
        throw FormError(QString("the class %1 is unknown").arg(name));
    return views()[name]();
}

} // namespace mirovo
