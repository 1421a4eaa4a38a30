#pragma once

#include "app/ui/forms/FormOwner.h"

#include <functional>
#include <memory>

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

/// A new screen of whichever class is registered under `name`; where none is, a page that says so.
ScreenPtr loadScreen(const QString& name);

/// Screens and views by name, so that forms can hold them and features can reach each other without including each
/// other. A later entry replaces an earlier one: a test can put a screen of its own under any name.
class Registry {
public:
    using ScreenMaker = std::function<ScreenPtr()>;
    using ViewMaker = std::function<std::unique_ptr<QWidget>()>;

    static bool addScreen(const QString& name, ScreenMaker make);
    static bool addView(const QString& name, ViewMaker make);
    template <class Class>
    static bool add(const QString& name) {
        if constexpr (std::is_base_of_v<QWidget, Class>)
            return addView(name, [] { return loadFromNibFile<Class>(); });
        else
            return addScreen(name, [] { return loadFromNibFile<Class>(); });
    }

    static QStringList screenNames();
    static QStringList viewNames();
    /// Throws FormError when nothing is registered under the name.
    static std::unique_ptr<QWidget> makeView(const QString& name);
};

/// Registers a screen, cell or view under its class name. It stands in the class's source file.
#define MIROVO_REGISTER(Class) [[maybe_unused]] static const bool is##Class##Registered = Registry::add<Class>(#Class)

} // namespace mirovo
