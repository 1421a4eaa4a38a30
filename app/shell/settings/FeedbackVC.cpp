#include "app/data/Service.h"
#include "app/ui/Screen.h"

namespace mirovo {

namespace {

/// Sends one line to the makers. Whether it will do is for the service to say, even when it is empty.
class FeedbackVC : public ViewController {
public:
    FeedbackVC() { action("touchCommit", &FeedbackVC::touchCommit); }

private:
    void touchCommit() {
        endEditing(view());
        // An untouched field has a null text, which would count as a missing one.
        const QString text = _enteringTextView->text();
        whileLoading(Service::feedback(text.isNull() ? QString("") : text))
            .subscribe(
                bag(),
                [this] {
                    popSelf();
                    Alert::show("反馈成功", " ", "确认");
                },
                [](const Error& error) { Alert::show("反馈失败", error, "确认"); });
    }

    Outlet<TextField> _enteringTextView{this, "enteringTextView"};
};

MIROVO_REGISTER(FeedbackVC);

} // namespace

} // namespace mirovo
