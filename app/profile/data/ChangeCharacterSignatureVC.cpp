#include "app/profile/data/ChangeCharacterSignatureVC.h"

#include "app/data/ModelCenter.h"
#include "app/profile/data/ProfileChange.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

MIROVO_REGISTER(ChangeCharacterSignatureVC);

namespace {

constexpr auto AboutMeTemplate = "我是[姓名]，我现在在某公司担任什么[职务]，我毕业于[毕业院校]。我喜欢[爱好]，"
                                 "是一个[性格]。我有n年[某某领域]从业经验，期间[具体做了哪些项目或工作]，"
                                 "得到[哪些经验/收获]，在[Mirovo]等你来约。";

} // namespace

void ChangeCharacterSignatureVC::viewDidLoad() {
    leaveWithUser(*this);
    static const QStringList titles{"修改关于我", "修改身份认证", "修改个性签名"};
    static const QStringList placeholders{AboutMeTemplate, IdentityExample, "请输入个性签名"};
    setTitle(titles[int(_type)]);
    _textView->setPlaceholderText(placeholders[int(_type)]);
    _textView->setText(_str);
    // The view has its own idea of some characters, such as line ends.
    _str = _textView->text();
    navigationBar().addRightButton("保存", {}, [this] { save(); });
}

void ChangeCharacterSignatureVC::save() {
    const QString text = _textView->text();
    if (text.isEmpty())
        return Alert::show("温馨提示", "请输入内容", "好的");
    if (_mode == Mode::Save) {
        const ProfileChange change =
            _type == Type::Identity ? ProfileChange{.idInfo = text} : ProfileChange{.aboutMe = text};
        return submit(
            change.save(), [this] { popSelf(); }, Cover::Page);
    }
    handOver(text);
    popSelf();
}

void ChangeCharacterSignatureVC::handOver(const QString& text) const {
    const ModelCenter& center = ModelCenter::sharedCenter();
    if (_type == Type::Signature)
        center.individualitySignatureSignal.send(text);
    else
        (_type == Type::Identity ? center.identityAuthenticationSignal : center.aboutMeSignal).execute(text);
}

} // namespace mirovo
