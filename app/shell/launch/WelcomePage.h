#pragma once

#include "app/ui/Screen.h"

namespace mirovo {

/// One of the welcome pages: a named picture, a headline and a few words.
class WelcomePage : public ViewController {
public:
    explicit WelcomePage(QString picture = {}, QString headline = {}, QString words = {});

private:
    void viewDidLoad() override;

    QString _picture;
    QString _headline;
    QString _words;
    Outlet<ImageView> _imageView{this, "imageView"};
    Outlet<Label> _headlineLabel{this, "headlineLabel"};
    Outlet<Label> _wordsLabel{this, "wordsLabel"};
};

} // namespace mirovo
