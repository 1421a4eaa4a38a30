#pragma once

#include "app/ui/controls/Button.h"
#include "app/ui/forms/Outlet.h"

#include <any>
#include <map>

namespace mirovo {

/// What screens and views with a form have in common. The form is the Designer file named after the class; its widgets
/// reach the class through `Outlet` members, and its buttons through their property "action".
class FormOwner {
public:
    FormOwner() = default;
    FormOwner(const FormOwner&) = delete;
    FormOwner& operator=(const FormOwner&) = delete;
    virtual ~FormOwner() = default;

    QString className() const;
    /// The name of the form: that of the class, or none when there is no such form.
    virtual QString loadNibName() const;

    /// Loads the form, connects outlets and actions, and calls `awakeFromNib`; once. Whatever needs the form does
    /// this by itself. Throws FormError.
    void loadForm();

protected:
    virtual void awakeFromNib() {}
    /// The widget that the form's root is loaded into.
    virtual QWidget& formRoot() = 0;

    /// Answers an action of the form, with a method that takes the button or nothing. Call it in the constructor.
    template <class Self, class... Sender>
    void action(const QString& name, void (Self::*method)(Sender...)) {
        action(name, [self = static_cast<Self*>(this), method]([[maybe_unused]] Button* sender) {
            (self->*method)(static_cast<Sender>(*sender)...);
        });
    }
    void action(const QString& name, Handler<Button*> answer) { _actions[name] = std::move(answer); }

private:
    friend class Connection;

    void connectAction(QWidget& widget);

    bool _loaded = false;
    std::vector<Connection*> _connections;
    std::map<QString, Handler<Button*>> _actions;
    DisposeBag _taps;
};

} // namespace mirovo
