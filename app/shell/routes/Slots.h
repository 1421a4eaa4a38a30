#pragma once

#include "app/data/ModelCenter.h"
#include "app/shell/routes/Routes.h"
#include "app/ui/screens/ViewController.h"

namespace mirovo {

/// While `screen` shows, the slot holds a command that does `work`. Call it before the screen first appears.
template <class Input, class Work>
void fillWhileShown(ViewController& screen, CommandSlot<Input>& slot, Work work) {
    screen.appearanceChanges().subscribe(
        screen.bag(), [&slot, command = Command<Input>(std::move(work))](Appearance appearance) {
            if (appearance == Appearance::Appearing || appearance == Appearance::Visible)
                slot.fill(command);
            else
                slot.clear(command);
        });
}

/// For a result that a later screen sends back: the slot holds the command from now until `screen` goes.
template <class Input, class Work>
void fillWhileAlive(ViewController& screen, CommandSlot<Input>& slot, Work work) {
    const Command<Input> command(std::move(work));
    slot.fill(command);
    screen.addDisposable(Disposable([&slot, command] { slot.clear(command); }));
}

/// Whether a user is logged in. If not, the shell is asked to present the login over `screen`.
bool requireLogin(ViewController& screen);
/// The same for a row or a change that doesn't know its screen, which is the one in front.
bool requireLogin();
bool isLoginUser(const QString& userId);
/// For the `onError` of what a row offers: one that the service has refused is offered no longer.
void refreshAfterRefusal(const Error& error);
/// The same for a change, which may have been made though the answer got lost.
void refreshAfterFailedChange(const Error& error);
/// For a change whose second try would do something else, or the same once more. It shows a failure as
/// `Alert::reporter` does, but where the outcome is unknown, that and where to look first. The list in front loads anew
/// as with `refreshAfterFailedChange`. The `deed` begins both titles: "取消" makes "取消失败" and "取消结果未知".
Handler<Error> reportChange(const QString& deed, const QString& whereToLook);
/// For a page that shows each user something else: a login, its end, and the moment at which it has merely expired.
Signal<Unit> loginChanges();
/// For a screen with a user's own data: after an expired login the same user goes on with it, but when somebody else
/// signs in over it, it goes, with all but the first screen of its navigation. One that shows such data only at times
/// says whether it does.
void leaveWithUser(
    ViewController& screen, std::function<bool()> isPrivate = [] { return true; });
/// A topic that has only its id, for a screen that loads the rest.
Ref<Topic> topicWithId(const QString& topicId);

/// Whether the route leads to a person or a topic without an id: the service may still name them after they have gone.
bool isGone(const route::UserPage& page);
bool isGone(const route::TopicDetail& page);
template <class Route>
bool isGone(const Route& /*route*/) {
    return false;
}

/// Pushes the route's screen over `screen`, with the tab bar hidden. Nothing happens where that has gone.
template <class Route>
void open(ViewController& screen, const Route& route) {
    if (!isGone(route))
        screen.pushHidingTabBar(screenFor(route));
}

} // namespace mirovo
