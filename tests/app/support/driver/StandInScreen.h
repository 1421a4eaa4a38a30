#pragma once

#include "app/ui/Screen.h"

namespace mirovo {

/// Takes the place of a screen that a test only wants to see opened. It keeps its route, and has a button "关闭".
class StandInScreen : public ViewController {
public:
    explicit StandInScreen(QString name, std::any route = {}) : name(std::move(name)), route(std::move(route)) {}

    /// The screen of that name is a stand-in until the result is disposed.
    static Disposable replace(const QString& name) {
        return Registry::replaceScreen(
            name, [name](const std::any& route) { return loadFromNibFile<StandInScreen>(name, route); });
    }

    /// The route by which the stand-in in front was opened.
    template <class Route>
    static Route routeInFront() {
        return std::any_cast<Route>(dynamic_cast<StandInScreen&>(*keyWindow().visibleViewController()).route);
    }

    const QString name;
    const std::any route;

private:
    void viewDidLoad() override {
        auto* close = new Button("关闭");
        close->tapped().subscribe(bag(), [this] { dismissViewController(); });
        (new QVBoxLayout(&view()))->addWidget(close);
    }
};

} // namespace mirovo
