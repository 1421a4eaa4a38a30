#include "app/shell/account/AccountScreen.h"

#include "app/data/ModelCenter.h"
#include "app/ui/screens/KeyboardUtil.h"

namespace mirovo {

namespace {

constexpr QColor ReadyButton{10, 82, 157};
constexpr QColor DisabledItem{0xBB, 0xBB, 0xBB};

/// Where the view lies while the window is not moved.
int restingTop(const QWidget& view) {
    return view.mapTo(&keyWindow(), QPoint()).y() - keyWindow().shift();
}

} // namespace

void AccountScreen::bindSubmitButton(Button& button, const Signal<bool>& valid) {
    enableWhile(button, valid);
    valid.subscribe(bag(), [&button](bool ready) { button.setBackgroundColor(ready ? ReadyButton : theme::Disabled); });
}

Button& AccountScreen::addSubmitItem(const QString& name, const QString& title, const Signal<bool>& valid,
                                     std::function<void()> action) {
    Button& item = navigationBar().addRightButton(title, {}, std::move(action));
    item.setObjectName(name);
    item.setTitleColor(DisabledItem, Button::Disabled);
    enableWhile(item, valid);
    return item;
}

void AccountScreen::enableWhile(Button& button, const Signal<bool>& valid) {
    valid.subscribe(bag(), [&button](bool ready) { button.setEnabled(ready); });
    for (QLineEdit* field : view().findChildren<QLineEdit*>())
        QObject::connect(field, &QLineEdit::returnPressed, &button, &Button::click);
}

void AccountScreen::popToRoot() {
    if (NavigationController* navigation = navigationController())
        navigation->popToRootViewController();
}

void AccountScreen::popToChangedProfile() {
    ModelCenter::sharedCenter().refreshList.execute();
    popToRoot();
}

void AccountScreen::keepAboveKeyboard(const QWidget& view) {
    _shiftForKeyboard = [&view](const QRect& keyboard) {
        constexpr int Gap = 10;
        return std::min(0, keyboard.top() - (restingTop(view) + view.height()) - Gap);
    };
}

void AccountScreen::liftOnSmallScreen(const QWidget& view) {
    _shiftForKeyboard = [&view](const QRect& keyboard) {
        constexpr int Top = 20;
        const bool isSmall = screenSize().height() <= Window::SmallestSize.height();
        return isSmall ? std::max(Top - restingTop(view), -keyboard.height()) : 0;
    };
}

void AccountScreen::viewDidAppear() {
    if (!_shiftForKeyboard)
        return;
    KeyboardUtil::keyboardWillShowSignal().subscribe(_keyboard, [this](const KeyboardInfo& keyboard) {
        keyWindow().setShift(_shiftForKeyboard(keyboard.endFrame));
    });
    KeyboardUtil::keyboardWillHideSignal().subscribe(_keyboard, [] { keyWindow().setShift(0); });
}

void AccountScreen::viewDidDisappear() {
    _keyboard.clear();
    // The keyboard may go only after this screen, and nobody would put the window back then.
    keyWindow().setShift(0);
}

} // namespace mirovo
