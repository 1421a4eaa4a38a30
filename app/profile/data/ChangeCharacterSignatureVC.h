#pragma once

#include "app/ui/Screen.h"

namespace mirovo {

/// Takes a few lines about the user, and saves them or hands them to `ModelCenter` for the host application.
class ChangeCharacterSignatureVC : public ViewController {
public:
    enum class Type { AboutMe, Identity, Signature };
    enum class Mode { HandOver, Save };

    static constexpr auto IdentityExample = "滴滴发布会作者/心理专家/xx公司CEO";

    explicit ChangeCharacterSignatureVC(Type type = Type::AboutMe, Mode mode = Mode::HandOver, QString str = {})
        : _type(type), _mode(mode), _str(std::move(str)) {}

private:
    void viewDidLoad() override;
    void viewDidAppear() override { _textView->setFocus(); }
    bool hasUnsavedChanges() const override { return _textView->text() != _str; }
    void save();
    void handOver(const QString& text) const;

    Outlet<TextView> _textView{this, "textView"};
    Type _type;
    Mode _mode;
    QString _str;
};

} // namespace mirovo
