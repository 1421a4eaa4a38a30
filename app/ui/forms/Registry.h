#pragma once

#include "app/ui/forms/FormOwner.h"

#include <any>
#include <functional>
#include <memory>
#include <optional>
#include <typeindex>

namespace mirovo {

class ViewController;
using ScreenPtr = std::shared_ptr<ViewController>;

/// A new screen (shared) or view (unique) of the class, with its form loaded.
template <class Class, class... Arguments>
auto loadFromNibFile(Arguments&&... arguments) {
    auto made = [&] {
        if constexpr (std::is_base_of_v<QWidget, Class>)
            return std::make_unique<Class>(std::forward<Arguments>(arguments)...);
        else
            return std::make_shared<Class>(std::forward<Arguments>(arguments)...);
    }();
    if constexpr (std::is_base_of_v<FormOwner, Class>)
        made->loadForm();
    return made;
}

/// A new screen of whichever class is registered under `name`; throws FormError where none is. A screen that has a
/// `Route` gets `route`, or one with empty inputs when none is given.
ScreenPtr loadScreen(const QString& name, const std::any& route = {});

/// A new screen for a route: a record of the screen's inputs, whose `ScreenName` says which screen it leads to.
template <class Route>
ScreenPtr screenFor(const Route& route) {
    return loadScreen(Route::ScreenName, route);
}

/// Screens and views by name, so that forms can hold them and features can reach each other without including each
/// other. Registering a name twice is a FormError.
class Registry {
public:
    using ScreenMaker = std::function<ScreenPtr(const std::any& route)>;
    using ViewMaker = std::function<std::unique_ptr<QWidget>()>;

    /// `route` is the type of route that `make` reads its inputs from.
    static bool addScreen(const QString& name, ScreenMaker make, std::type_index route = typeid(void));
    static bool addView(const QString& name, ViewMaker make);
    /// A screen with inputs says `using Route = route::UserPage;`, and has a constructor that takes the route.
    template <class Class>
    static bool add(const QString& name) {
        if constexpr (std::is_base_of_v<QWidget, Class>)
            return addView(name, [] { return loadFromNibFile<Class>(); });
        else if constexpr (requires { typename Class::Route; })
            return addScreen(name, &makeRouted<Class>, typeid(typename Class::Route));
        else
            return addScreen(name, [](const std::any&) { return loadFromNibFile<Class>(); });
    }
    /// For tests: `make` stands in for the screen of that name until the result is disposed.
    static Disposable replaceScreen(const QString& name, ScreenMaker make);

    static QStringList screenNames();
    static QStringList viewNames();
    /// Whether the route's screen is registered, and takes the route's inputs if there are any.
    template <class Route>
    static bool serves() {
        const std::optional<std::type_index> taken = routeOf(Route::ScreenName);
        return taken && (std::is_empty_v<Route> || *taken == typeid(Route));
    }
    /// Throws FormError when nothing is registered under the name.
    static std::unique_ptr<QWidget> makeView(const QString& name);

private:
    static std::optional<std::type_index> routeOf(const QString& name);

    template <class Class>
    static ScreenPtr makeRouted(const std::any& route) {
        using Route = typename Class::Route;
        return loadFromNibFile<Class>(route.has_value() ? std::any_cast<Route>(route) : Route{});
    }
};

/// Registers a screen, cell or view under its class name. It stands in the class's source file.
#define MIROVO_REGISTER(Class) [[maybe_unused]] static const bool is##Class##Registered = Registry::add<Class>(#Class)

} // namespace mirovo
