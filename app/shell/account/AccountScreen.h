#pragma once

#include "app/ui/Screen.h"

namespace mirovo {

/// What the account screens share: one button that submits the form, one request at a time, and the way out of the
/// keyboard's path.
class AccountScreen : public ViewController {
protected:
    /// The button is on and blue while `valid`, and otherwise off and grey. The return key presses it.
    void bindSubmitButton(Button& button, const Signal<bool>& valid);
    /// The same at the right end of the navigation bar.
    Button& addSubmitItem(const QString& name, const QString& title, const Signal<bool>& valid,
                          std::function<void()> action);

    /// Runs `call` under the overlay, unless the one before is still under way. `onDone` takes its value, so it never
    /// runs for a call that met an expired login. The service does what it was asked even if the user goes back
    /// meanwhile, so the screen is kept until it has acted on the answer.
    template <class T>
    void submit(const Signal<T>& call, std::type_identity_t<Handler<T>> onDone = {}) {
        hideKeyboard();
        if (std::exchange(_submitting, true))
            return;
        whileLoading(call)
            .finally([this, kept = shared_from_this()] { _submitting = false; })
            .subscribe(&keyWindow(), std::move(onDone));
    }
    /// For a call's `onError`.
    static Handler<Error> alert(const QString& title, const QString& button = "确认");

    void hideKeyboard() { endEditing(view()); }
    void popToRoot();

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
    bool _submitting = false;
};

} // namespace mirovo
