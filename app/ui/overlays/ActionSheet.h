#pragma once

#include "app/ui/overlays/Question.h"

namespace mirovo {

/// Choices that slide up from the bottom of the window. A tap beside them is the cancel button.
class ActionSheet : public Question {
public:
    /// Shows the sheet when subscribed to, and sends the index of the tapped button. `accessory`, a picker for
    /// instance, lies above the buttons, as wide as they are; the sheet deletes it after the answer.
    static Signal<int> ask(const Texts& texts, QWidget* accessory = nullptr);
    /// The choices above "取消". Sends the place of the chosen one, from 0, and nothing when the user cancels.
    static Signal<int> choose(const QStringList& choices);

private:
    ActionSheet(const Texts& texts, QWidget* accessory, std::function<void(int)> onAnswer);

    void arrange() override;
    void tapped(QPoint position) override;

    View* _cards;
};

} // namespace mirovo
