#pragma once

#include "app/ui/overlays/Overlay.h"

namespace mirovo {

/// What a phone's system shows for a push: a line over whatever is there. It takes no keyboard and no tap but its own,
/// and goes when the user has had time to read it. None passes while they are in another window, nor under a question,
/// nor before they touch the window; in a room they needn't.
class NewsBanner : public Overlay {
public:
    /// It stays unless `onTap` closes it.
    explicit NewsBanner(std::function<void()> onTap);
    void close() { disappear(true); }
    /// The message counts as read. Whoever has begun to read the banner may not have seen it all the same.
    void withdraw() { _isUserThere ? void() : close(); }
    void cancel() override { close(); }

private:
    /// Fades in where the present screen has a place for it.
    void come();
    void arrange() override;
    QPoint place() const;
    void tapped(QPoint) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    std::function<void()> _onTap;
    View* _panel;
    QPoint _place;
    bool _isUserThere;
};

} // namespace mirovo
