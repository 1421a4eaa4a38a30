#pragma once

#include "app/shell/account/AccountField.h"
#include "app/shell/account/RegisterAndForgotVM.h"
#include "app/ui/controls/Button.h"

namespace mirovo {

/// The row for an SMS code, with the button "captchaBtn" that asks for one and then counts down to the next.
class CaptchaField : public AccountField {
public:
    CaptchaField();

    /// Writes the code into the model, and has codes of `type` sent to the model's phone. Call it once.
    void bind(RegisterAndForgotVM& viewModel, CaptchaType type);

private:
    void request(const Signal<bool>& sending);
    void countDown();

    Button* _button = new Button("获取验证码");
    /// True while a request or its countdown runs.
    Subject<bool> _countdownSubject;
    DisposeBag _bag;
};

} // namespace mirovo
