#pragma once

#include "app/ui/overlays/Question.h"

#include <QBoxLayout>

namespace mirovo {

/// A title, a message and buttons in the middle of the window. Alerts show one at a time, in the order asked.
class Alert : public Question {
public:
    static void show(const QString& title, const QString& message, const QString& button);
    /// With the error's display text as the message.
    static void show(const QString& title, const Error& error, const QString& button);

    /// For the `onError` of a call: shows the error under that title.
    static Handler<Error> reporter(const QString& title, const QString& button = "确认");
    /// Shows the alert when subscribed to, and sends the index of the tapped button. It stays when the subscriber goes.
    static Signal<int> ask(const Texts& texts);
    /// Two buttons; sends only when the user chooses `action`.
    static Signal<Unit> confirm(const QString& title, const QString& message, const QString& cancel,
                                const QString& action);

private:
    Alert(const Texts& texts, std::function<void(int)> onAnswer);

    static void openNext();
    void answer(int index) override;
    void arrange() override;
    QBoxLayout* makeButtons();

    View* _card;
};

} // namespace mirovo
