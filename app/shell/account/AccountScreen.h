#pragma once

#include "app/ui/Screen.h"

namespace mirovo {

/// What the account screens share: one button that submits the form, and the way out of the keyboard's path.
class AccountScreen : public ViewController {
protected:
    /// The button is on and blue while `valid`, and otherwise off and grey. The return key presses it.
    void bindSubmitButton(Button& button, const Signal<bool>& valid);
    /// The same at the right end of the navigation bar.
    Button& addSubmitItem(const QString& name, const QString& title, const Signal<bool>& valid,
                          std::function<void()> action);

    void hideKeyboard() { endEditing(view()); }
    void popToRoot();
    /// After a change to the profile, which the personal centre then shows, also when the user has gone back to it.
    void popToChangedProfile();

    /// While the screen shows, the window moves up as far as it takes to keep `view` clear of the keyboard.
    void keepAboveKeyboard(const QWidget& view);
    /// On the smallest phones only: `view` moves towards the top of the window while the keyboard is up.
    void liftOnSmallScreen(const QWidget& view);

    void viewDidAppear() override;
    void viewDidDisappear() override;

private:
    void enableWhile(Button& button, const Signal<bool>& valid);

    /// How far the window moves for a keyboard with that frame.
    std::function<int(const QRect&)> _shiftForKeyboard;
    DisposeBag _keyboard;
};

} // namespace mirovo
