#include "app/ui/forms/Registry.h"

#include <QMap>

namespace mirovo {

namespace {

struct ScreenEntry {
    Registry::ScreenMaker make;
    std::type_index route = typeid(void);
};

QMap<QString, ScreenEntry>& screens() {
    static QMap<QString, ScreenEntry> entries;
    return entries;
}

QMap<QString, Registry::ViewMaker>& views() {
    static QMap<QString, Registry::ViewMaker> makers;
    return makers;
}

void checkUnused(const QString& name) {
    if (screens().contains(name) || views().contains(name))
        throw FormError(QString("the name %1 is registered twice").arg(name));
}

} // namespace

ScreenPtr loadScreen(const QString& name, const std::any& route) {
    if (!screens().contains(name))
        throw FormError(QString("the screen %1 is unknown").arg(name));
    return screens()[name].make(route);
}

bool Registry::addScreen(const QString& name, ScreenMaker make, std::type_index route) {
    checkUnused(name);
    screens()[name] = {std::move(make), route};
    return true;
}

bool Registry::addView(const QString& name, ViewMaker make) {
    checkUnused(name);
    views()[name] = std::move(make);
    return true;
}

Disposable Registry::replaceScreen(const QString& name, ScreenMaker make) {
    const ScreenEntry original = std::exchange(screens()[name], {std::move(make)});
    return Disposable([name, original] {
        if (original.make)
            screens()[name] = original;
        else
            screens().remove(name);
    });
}

std::optional<std::type_index> Registry::routeOf(const QString& name) {
    return screens().contains(name) ? std::optional(screens()[name].route) : std::nullopt;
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
