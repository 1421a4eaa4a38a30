#include "app/shell/launch/WelcomePage.h"

namespace mirovo {

MIROVO_REGISTER(WelcomePage);

WelcomePage::WelcomePage(QString picture, QString headline, QString words)
    : _picture(std::move(picture)), _headline(std::move(headline)), _words(std::move(words)) {}

void WelcomePage::viewDidLoad() {
    _imageView->setImageNamed(_picture);
    _headlineLabel->setText(_headline);
    _wordsLabel->setText(_words);
}

} // namespace mirovo
