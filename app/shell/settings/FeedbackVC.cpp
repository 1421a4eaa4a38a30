#include "app/data/Service.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/text/Wording.h"
#include "app/ui/Screen.h"

namespace mirovo {

namespace {

/// Sends one line to the makers. Whether it will do is for the service to say, even when it is empty.
class FeedbackVC : public ViewController {
public:
    FeedbackVC() { action("touchCommit", &FeedbackVC::touchCommit); }

private:
    void viewDidLoad() override { leaveWithUser(*this); }
    bool hasUnsavedChanges() const override { return !_enteringTextView->text().isEmpty(); }

    void touchCommit() {
        if (!requireLogin(*this))
            return;
        // An untouched field has a null text, which would count as a missing one.
        const Signal<bool> sending = Service::feedback(notNull(_enteringTextView->text()));
        const auto thank = [this] {
            popSelf();
            Alert::show("反馈成功", " ", "确认");
        };
        submit(sending.onError(Alert::reporter("反馈失败")), thank, Cover::Page);
    }

    Outlet<TextField> _enteringTextView{this, "enteringTextView"};
};

MIROVO_REGISTER(FeedbackVC);

} // namespace

} // namespace mirovo
