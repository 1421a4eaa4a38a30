#pragma once

#include "app/ui/Screen.h"

namespace mirovo {

/// Takes one line: a nickname or a new tag, which it saves, or the true name for the host application.
class ChangeNameVC : public ViewController {
public:
    enum class PersonalType { Name, CustomTag, Nickname };

    explicit ChangeNameVC(PersonalType type = PersonalType::Name, QString text = {})
        : _type(type), _text(std::move(text)) {}

private:
    void viewDidLoad() override;
    void viewDidAppear() override { _textField->setFocus(); }
    bool hasUnsavedChanges() const override { return _textField->text() != _text; }
    void save();

    Outlet<TextField> _textField{this, "textField"};
    PersonalType _type;
    QString _text;
};

} // namespace mirovo
