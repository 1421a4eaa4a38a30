#pragma once

#include "app/ui/forms/FormError.h"

#include <QList>
#include <QWidget>

#include <vector>

namespace mirovo {

class FormOwner;

/// A member of a screen or view that the load of its form fills.
class Connection {
public:
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;
    virtual ~Connection() = default;

    /// Picks from all the widgets of the form, which come in the form's order.
    virtual void connect(const QList<QWidget*>& widgets) = 0;

protected:
    Connection(FormOwner* owner, const char* name);

    QString name() const { return _name; }
    /// Loads the form, if nothing has yet.
    void load() const;
    [[noreturn]] void fail(const QString& reason) const;
    static QWidget* find(const QList<QWidget*>& widgets, const QString& name);

    template <class Widget>
    Widget* checked(QWidget* widget) const {
        if (auto* typed = dynamic_cast<Widget*>(widget))
            return typed;
        fail(widget ? "is of another class" : "is missing");
    }

private:
    FormOwner& _owner;
    const char* _name;
};

/// The widget of that name in the form: `Outlet<Label> _titleLabel{this, "titleLabel"};`. Use it as a pointer.
template <class Widget>
class Outlet : private Connection {
public:
    enum Need { Required, Optional };

    Outlet(FormOwner* owner, const char* name, Need need = Required) : Connection(owner, name), _need(need) {}

    Widget* get() const {
        load();
        return _widget;
    }
    Widget* operator->() const { return get(); }
    Widget& operator*() const { return *get(); }
    operator Widget*() const { return get(); }
    /// For an optional outlet that the form left empty.
    void reset(Widget* widget) { _widget = widget; }

private:
    void connect(const QList<QWidget*>& widgets) override {
        if (QWidget* widget = find(widgets, name()); widget || _need == Required)
            _widget = checked<Widget>(widget);
    }

    Need _need;
    Widget* _widget = nullptr;
};

/// The widgets called `name`_0, `name`_1 and so on, or those whose property "collection" is `name`.
template <class Widget>
class Outlets : private Connection {
public:
    Outlets(FormOwner* owner, const char* name) : Connection(owner, name) {}

    auto begin() const { return all().begin(); }
    auto end() const { return all().end(); }
    int size() const { return int(all().size()); }
    Widget* operator[](int index) const { return all().at(index); }

private:
    const std::vector<Widget*>& all() const {
        load();
        return _widgets;
    }

    void connect(const QList<QWidget*>& widgets) override {
        while (QWidget* widget = find(widgets, QString("%1_%2").arg(name()).arg(_widgets.size())))
            _widgets.push_back(checked<Widget>(widget));
        for (QWidget* widget : widgets)
            if (widget->property("collection") == name())
                _widgets.push_back(checked<Widget>(widget));
        if (_widgets.empty())
            fail("is missing");
    }

    std::vector<Widget*> _widgets;
};

} // namespace mirovo
