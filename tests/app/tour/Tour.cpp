#include "tests/app/tour/Tour.h"

#include "app/data/StoredLogin.h"
#include "peers/api/sample/Pictures.h"

namespace mirovo {

namespace {

/// Whether anything in it is as dark as text.
bool hasInk(const QImage& picture) {
    const QImage grey = picture.convertToFormat(QImage::Format_Grayscale8);
    for (int y = 0; y < grey.height(); ++y)
        if (*std::min_element(grey.scanLine(y), grey.scanLine(y) + grey.width()) < 128)
            return true;
    return false;
}

} // namespace

Tour::Tour(QString feature)
    : _feature(std::move(feature)), _photos(imageWithData(*peers::sample::paint(peers::sample::avatarPath(7, true)))) {
    // The browser engine is for the pictures; without them a test has no need of its processes.
    if (_folder.isEmpty())
        _fakeWeb.emplace(_webCalls);
}

void Tour::launchAs(const peers::sample::Account& account) {
    User stored;
    stored.userId = account.id;
    stored.token = service.issueToken(account);
    StoredLogin::save(stored);
    User::setShownWelcome();
    ASSERT_TRUE(program.launch());
}

void Tour::at(const QString& screen, const QString& picture, const std::function<bool()>& isDrawn) {
    if (user.screenName() != screen)
        throw DriverError(("not at " + screen + ", but at: " + user.texts().join(" | ")).toStdString());
    if (!_folder.isEmpty())
        user.shotAtBothWidths(
            QString("%1/%2-%3-").arg(_folder, _feature).arg(++_pictureCount, 2, 10, QChar('0')) + picture, isDrawn);
}

void Tour::lookAt(const QString& target, const QString& screen, const QString& picture) {
    user.tap(target);
    at(screen, picture);
    user.back();
}

bool Tour::isWebPageDrawn() {
    const QImage page = window.visibleViewController()->view().grab().toImage();
    return hasInk(page) && !hasInk(page.copy(page.width() - 10, 0, 10, page.height()));
}

} // namespace mirovo
