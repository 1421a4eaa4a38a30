#include "app/shell/camera/CameraUtil.h"
#include "app/shell/camera/FileDialogLayer.h"
#include "tests/app/support/FakePhotoSource.h"
#include "tests/app/support/ScreenTest.h"
#include "tests/support/TempDir.h"

#include <QApplication>
#include <QFileDialog>
#include <QTest>

#include <fnmatch.h>

namespace mirovo {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Profile : public ViewController, public CameraUtilDelegate {
public:
    QStringList events;
    QImage photo;

private:
    void note(const QString& event) { events << event + (appearance() == Appearance::Visible ? " after" : " before"); }
    void willdismissCameraViewController() override { note("chosen"); }
    void didCancelCameraViewController() override { note("cancelled"); }
    void dismissCameraViewControllerImage(const QImage& image) override {
        note("image");
        photo = image;
    }
};

/// Red at the left third, blue elsewhere.
QImage landscape() {
    QImage photo = createImageWithColor(Qt::blue, {0, 0, 600, 200});
    QPainter(&photo).fillRect(0, 0, 200, 200, Qt::red);
    return photo;
}

class Camera : public ScreenTest {
protected:
    std::shared_ptr<Profile> profile = show<Profile>();
};

TEST_F(Camera, ACameraPhotoComesWholeAndALibraryPhotoAsTheUsersSquare) {
    const FakePhotoSource source(landscape());
    CameraUtil(*profile).openCamera();
    user.settle();
    EXPECT_THAT(profile->events, ElementsAre("chosen before", "image after"));
    EXPECT_EQ(profile->photo, landscape());

    CameraUtil(*profile).openLibrary();
    user.drag({20, 300}, {300, 40});
    shot("cropper");
    user.drag({20, 300}, {300, 0});
    user.tap("确定");
    EXPECT_EQ(profile->photo, createImageWithColor(Qt::red, {0, 0, 200, 200}));
}

TEST_F(Camera, CancellingIsToldOnceThePickerHasGone) {
    FakePhotoSource source;
    CameraUtil(*profile).openCamera();
    user.settle();
    source.photo = landscape();
    CameraUtil(*profile).openLibrary();
    user.tap("取消");
    EXPECT_THAT(profile->events, ElementsAre("cancelled after", "cancelled after"));
}

TEST_F(Camera, WithoutACameraThatTakesPhotosNothingHappens) {
    FakePhotoSource source(landscape());
    source.hasCamera = false;
    CameraUtil(*profile).openCamera();
    source.hasCamera = true;
    source.mediaTypes = {"public.movie", ""};
    CameraUtil(*profile).openCamera();
    EXPECT_FALSE(CameraUtil::cameraSupportsMedia("", PhotoSource::Kind::Camera));
    EXPECT_EQ(window.presentedViewController(), nullptr);
    EXPECT_THAT(profile->events, IsEmpty());
}

TEST_F(Camera, OnADesktopThePhotoIsAFile) {
    const support::TempDir folder;
    support::writeFile(folder / "photo.png", pngData(landscape()).toStdString());
    support::writeFile(folder / "broken.png", "no picture");
    for (const char* name : {"broken.png", "photo.png"}) {
        CameraUtil(*profile).openCamera();
        user.settle();
        auto* dialog = window.findChild<QFileDialog*>();
        ASSERT_NE(dialog, nullptr);
        auto* fileName = dialog->findChild<QLineEdit*>("fileNameEdit");
        EXPECT_EQ(fileName->text(), "");
        fileName->setText(QString::fromStdString(folder / name));
        static_cast<QDialog*>(dialog)->accept();
        user.settle();
    }
    EXPECT_THAT(profile->events, ElementsAre("cancelled after", "chosen before", "image after"));
    EXPECT_EQ(profile->photo.size(), QSize(600, 200));
}

// The desktops' own dialogs match the patterns as a shell does.
TEST_F(Camera, PhotosCanBeChosenHoweverTheirEndingIsSpelled) {
    CameraUtil(*profile).openCamera();
    user.settle();
    const QString filter = window.findChild<QFileDialog*>()->nameFilters().value(0);
    const QStringList patterns = filter.section('(', 1).chopped(1).split(' ');
    for (const char* name : {"DSC_0001.JPG", "a.jpg", "a.Jpeg", "IMG.JPEG", "Screen.PNG", "a.gif"})
        EXPECT_TRUE(std::ranges::any_of(patterns, [&](const QString& pattern) {
            return fnmatch(qUtf8Printable(pattern), name, 0) == 0;
        })) << name;
}

TEST_F(Camera, WhereTheAppHasOneWindowTheFileDialogLiesInIt) {
    const support::TempDir folder;
    support::writeFile(folder / "photo.png", pngData(landscape()).toStdString());
    for (const auto& [key, result] :
         {std::pair{Qt::Key_Return, QDialog::Accepted}, {Qt::Key_Escape, QDialog::Rejected}}) {
        auto* dialog = new QFileDialog(&window, {}, QString::fromStdString(folder.path().string()));
        const std::unique_ptr<QWidget> layer = std::make_unique<FileDialogLayer>(*dialog);
        int finished = -1;
        QObject::connect(dialog, &QDialog::finished, [&](int answer) { finished = answer; });
        dialog->open();
        user.type("fileNameEdit", "photo.png");
        for (const QWidget* other : QApplication::topLevelWidgets())
            EXPECT_TRUE(other == &window || !other->isVisible()) << other->metaObject()->className();
        user.press(key);
        EXPECT_EQ(finished, result);
    }
}

// While a popup is open, Qt doesn't notice that the window is in front again, and no field would have the focus.
TEST_F(Camera, TheSuggestionsForATypedPathGoWithTheDialog) {
    const support::TempDir folder;
    support::writeFile(folder / "photo.png", pngData(landscape()).toStdString());
    CameraUtil(*profile).openCamera();
    user.settle();
    auto* dialog = window.findChild<QFileDialog*>();
    ASSERT_NE(dialog, nullptr);
    const std::string path = folder / "photo.png";
    for (const char letter : path)
        QTest::keyClick(dialog->windowHandle(), letter);
    user.waitUntil([] { return QApplication::activePopupWidget(); }, "the suggestions");

    const QWidget* left = dialog;
    QObject::connect(dialog, &QFileDialog::finished, [&] { left = QApplication::activePopupWidget(); });
    QTest::keyClick(dialog->windowHandle(), Qt::Key_Return);
    user.waitUntil([&] { return !profile->photo.isNull(); }, "the photo");
    EXPECT_EQ(left, nullptr);
}

} // namespace

} // namespace mirovo
