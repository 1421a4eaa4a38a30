#include "app/shell/account/CaptchaField.h"

#include "app/ui/Screen.h"
#include "app/ui/pictures/Images.h"

#include <QHBoxLayout>

namespace mirovo {

namespace {

constexpr int ResendSeconds = 60;
/// Room for the longest title, so that the row stands still while it counts.
constexpr QSize ButtonSize{98, theme::RowHeight};

QWidget* behindDivider(Button* button) {
    auto* divider = new View;
    divider->setFixedSize(1, 20);
    divider->setBackgroundColor(theme::Separator);
    auto* view = new View;
    auto* row = new QHBoxLayout(view);
    row->addWidget(divider);
    row->addWidget(button);
    return view;
}

} // namespace

CaptchaField::CaptchaField() {
    setIcon(imageNamed("field_code"));
    setPlaceholderText("短信验证码");
    setInputMethodHints(Qt::ImhDigitsOnly);
    _button->setObjectName("captchaBtn");
    _button->setFontSize(14);
    _button->setFixedSize(ButtonSize);
    _button->setContentAlignment(Qt::AlignRight);
    _button->setTitleColor(theme::HintText, Button::Disabled);
    setRightView(behindDivider(_button));
}

void CaptchaField::bind(RegisterAndForgotVM& viewModel, CaptchaType type) {
    viewModel.captcha.bind(textSignal());
    viewModel.validCaptchaButtonSignalWithCountdown(_countdownSubject).subscribe(_bag, [this](bool valid) {
        _button->setEnabled(valid);
    });
    _button->tapped().subscribe(_bag, [this, &viewModel, type] { request(viewModel.sendCaptcha(type)); });
}

void CaptchaField::request(const Signal<bool>& sending) {
    endEditing(*window());
    _countdownSubject.send(true);
    sending.onEmpty([this] { _countdownSubject.send(false); })
        .subscribe(
            _bag, [this] { countDown(); },
            [this](const Error& error) {
                _countdownSubject.send(false);
                Alert::show("获取验证码失败", error, "好的");
            });
}

void CaptchaField::countDown() {
    const auto finish = [this] {
        _button->setTitle("重获验证码");
        _button->setTitle("重获验证码", Button::Disabled);
        _countdownSubject.send(false);
    };
    MainQueue::countdown(ResendSeconds).onSuccess(finish).subscribe(_bag, [this](int seconds) {
        _button->setTitle(QString("重新发送(%1)").arg(seconds), Button::Disabled);
    });
}

MIROVO_REGISTER(CaptchaField);

} // namespace mirovo
