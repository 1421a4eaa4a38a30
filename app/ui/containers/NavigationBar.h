#pragma once

#include "app/ui/controls/Button.h"
#include "app/ui/controls/ImageView.h"
#include "app/ui/controls/Label.h"
#include "app/ui/views/View.h"

#include <QPointer>

namespace mirovo {

/// The bar at the top of one screen: the way back or a left button, the title or a title view, and right buttons.
/// Hide it to give the screen the whole window.
class NavigationBar : public View {
public:
    static constexpr int BarHeight = 64;

    explicit NavigationBar(QWidget* parent = nullptr);

    void setTitle(const QString& title);
    /// Takes a view that shows in place of the title.
    void setTitleView(QWidget* view);

    /// A button with a title, a named picture or both. The left one stands in place of the way back; each right one
    /// goes to the left of those before it.
    Button& setLeftButton(const QString& title, const QString& imageName, std::function<void()> action);
    Button& addRightButton(const QString& title, const QString& imageName, std::function<void()> action);

    void setHidesBackButton(bool hides);
    /// What the way back says on the screen that is pushed over this one; by default it is only an arrow.
    QString backButtonTitle() const { return _backButtonTitle; }
    void setBackButtonTitle(const QString& title) { _backButtonTitle = title; }

    View& backgroundView() { return *_background; }
    /// A picture in place of the bar's colour; a null one brings the colour back.
    const QImage& backgroundImage() const { return _background->image(); }
    void setBackgroundImage(const QImage& image);
    /// Whether the screen's view reaches up under the bar, as it also does when the background is hidden.
    bool isTranslucent() const { return _translucent || _background->isHidden(); }
    void setTranslucent(bool translucent);

    /// The back button, or the left button that stands in its place.
    Button& wayBack() const { return _left ? *_left : *_back; }

    // For the navigation controller.
    Signal<Unit> backTapped() const { return _back->tapped(); }
    /// `previous` is the bar of the screen below; null for a root.
    void setPreviousBar(const NavigationBar* previous);

protected:
    bool event(QEvent* event) override;

private:
    Button* makeButton(const QString& title, const QString& imageName, std::function<void()> action);
    void arrange();

    ImageView* _background;
    Label* _title;
    Button* _back;
    QPointer<QWidget> _titleView;
    Button* _left = nullptr;
    QList<Button*> _right;
    QString _backButtonTitle;
    bool _hasWayBack = false;
    bool _hidesBackButton = false;
    bool _translucent = false;
};

} // namespace mirovo
