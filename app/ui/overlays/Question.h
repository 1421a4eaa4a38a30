#pragma once

#include "app/ui/controls/Button.h"
#include "app/ui/overlays/Overlay.h"

namespace mirovo {

/// What alerts and action sheets share: they lie over the window, whatever screens come and go beneath, and end with
/// the index of a button. Cancel is 0 and the others count from 1. No event loop is ever nested.
class Question : public Overlay {
public:
    struct Texts {
        QString title = {};
        QString message = {};
        QString cancelButton = {};
        QStringList otherButtons = {};

        bool operator==(const Texts&) const = default;
    };

    const Texts& texts() const { return _texts; }

    /// The front-most that waits for its answer; null when there is none.
    static Question* current();

    /// Takes the cancel button or, without one, the only button.
    void cancel() override;
    /// For Enter, which never decides a choice: a question may come while the user is typing.
    void takeOnlyButton();

protected:
    Question(Texts texts, MainQueue::Duration duration, std::function<void(int)> onAnswer);

    void open();
    bool hasCancelButton() const { return !_texts.cancelButton.isEmpty(); }
    virtual void answer(int index);
    Button* makeButton(int index, int height);
    /// Title and message, centred; null when there is neither.
    QWidget* makeHeading(const QFont& titleFont, const QColor& titleColor) const;
    static View* makeCard(QWidget* parent = nullptr);
    void dim();

private:
    Texts _texts;
    std::function<void(int)> _onAnswer;
};

} // namespace mirovo
