#include "app/profile/data/ChangeNameVC.h"

#include "app/data/ModelCenter.h"
#include "app/data/Tag.h"
#include "app/profile/data/ProfileChange.h"
#include "app/shell/routes/Slots.h"

#include <QLoggingCategory>

namespace mirovo {

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.profile", QtWarningMsg)

} // namespace

MIROVO_REGISTER(ChangeNameVC);

void ChangeNameVC::viewDidLoad() {
    leaveWithUser(*this);
    static const QStringList titles{"修改姓名", "自定义标签", "修改昵称"};
    static const QStringList placeholders{"请填写真实姓名", "添加自定义标签", "请输入昵称"};
    setTitle(titles[int(_type)]);
    _textField->setPlaceholderText(placeholders[int(_type)]);
    _textField->setText(_text);
    _textField->submitted().subscribe(bag(), [this] { save(); });
    navigationBar().addRightButton(_type == PersonalType::CustomTag ? "完成" : "保存", {}, [this] { save(); });
}

void ChangeNameVC::save() {
    const QString text = _textField->text();
    if (text.isEmpty())
        return Alert::show("温馨提示", "请输入你要修改的内容", "好的");
    switch (_type) {
    case PersonalType::Nickname:
        return submit(ProfileChange{.nickName = text}.save(), [this] {
            qCInfo(log, "重命名成功");
            popSelf();
        });
    case PersonalType::CustomTag:
        if (!requireLogin(*this))
            return;
        return submit(Tag::addTagWithName(text).onError(Alert::reporter("获取数据出错", "好的")), [this] {
            qCInfo(log, "添加标签成功");
            // For a screen to which the user has gone back meanwhile.
            ModelCenter::sharedCenter().refreshTags.execute();
            popSelf();
        });
    case PersonalType::Name:
        ModelCenter::sharedCenter().reNameSignal.execute(text);
        return popSelf();
    }
}

} // namespace mirovo
