#include "app/topics/publish/TopicPhotoEditor.h"

#include "app/shell/camera/PhotoPicker.h"
#include "app/shell/routes/Slots.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

MIROVO_REGISTER(TopicPhotoEditor);

namespace {

constexpr auto Uploading = "正在上传";
constexpr auto Uploaded = "上传成功";
constexpr auto UploadFailed = "上传失败";
constexpr int LargestSide = 1280;

/// A photo with its close button and the state of its upload, or else the button that adds a photo.
class TopicPhotoTile : public FormView {
public:
    Outlet<Button> photoBtn{this, "photoBtn"};
    Outlet<Button> closeBtn{this, "closeBtn"};
    Outlet<Label> stateLabel{this, "stateLabel"};
};

MIROVO_REGISTER(TopicPhotoTile);

QImage fitted(const QImage& photo) {
    const double side = LargestSide / photo.devicePixelRatio();
    return std::max(photo.width(), photo.height()) > LargestSide ? resizeWithinWidth(photo, side, side) : photo;
}

} // namespace

TopicPhotoEditor::TopicPhotoEditor() {
    columnInRow = 4;
    verticalInterval = horizontalInterval = 8;
    cellNibName = "TopicPhotoTile";
    configBlock = [this](GridView&, int index, QWidget& tile) { fillTile(index, tile); };
}

void TopicPhotoEditor::attachTo(ViewController& screen) {
    fillWhileShown(screen, ModelCenter::sharedCenter().topicEditorCommand, [this, &screen] {
        if (requireLogin(screen))
            PhotoPicker::ask(screen).subscribe(screen.bag(), [this](const QImage& photo) { upload(fitted(photo)); });
    });
    showPhotos();
}

void TopicPhotoEditor::setPhotos(const Refs<Affix>& stored) {
    _photos.clear();
    for (const Ref<Affix>& affix : stored)
        _photos.push_back({affix});
    showPhotos();
}

void TopicPhotoEditor::removePhoto(int index) {
    if (index < 0 || index >= std::ssize(_photos))
        return;
    _photos.erase(_photos.begin() + index);
    showPhotos();
    ignoreNextTaps(*this, DoubleTapTime);
}

bool TopicPhotoEditor::isUploading() const {
    return std::ranges::any_of(_photos, [](const Photo& photo) { return photo.affix->state() == Uploading; });
}

QStringList TopicPhotoEditor::photoIds() const {
    QStringList ids;
    for (const Photo& photo : _photos)
        ids << photo.affix->affixId();
    return ids;
}

void TopicPhotoEditor::upload(const QImage& image) {
    const auto affix = std::make_shared<Affix>();
    affix->state = Uploading;
    _photos.push_back({affix, image});
    showPhotos();
    affix->uploadTopicImage(image)
        .onValue([affix](const Refs<Affix>& stored, const QJsonValue&) {
            affix->affixId = stored.empty() ? QString() : stored.front()->affixId();
        })
        .finally([affix] { affix->state = affix->affixId().isEmpty() ? UploadFailed : Uploaded; })
        .subscribe(this);
}

void TopicPhotoEditor::showPhotos() {
    setUsedItem(int(_photos.size()) + 1);
    rebuildSubViews();
}

void TopicPhotoEditor::fillTile(int index, QWidget& tile) {
    auto& view = static_cast<TopicPhotoTile&>(tile);
    ModelCenter& center = ModelCenter::sharedCenter();
    if (index == std::ssize(_photos)) {
        view.photoBtn->setObjectName("addPhotoBtn");
        view.photoBtn->tapped().subscribe(&view, [this, &center] { center.topicEditorCommand.execute(this); });
        return;
    }
    const Photo& photo = _photos[index];
    photo.affix->index = index;
    if (photo.image.isNull())
        view.photoBtn->setBackgroundImageWithUrl(photo.affix->url(), "item_topic_default");
    else
        view.photoBtn->setBackgroundImage(photo.image);
    photo.affix->state.signal().subscribe(&view, [&view](const QString& state) {
        view.stateLabel->setText(state);
        view.stateLabel->setHidden(state.isEmpty());
    });
    view.closeBtn->show();
    view.closeBtn->tapped().subscribe(&view, [&center, index] { center.toDelPhotoSig.send(index); });
}

} // namespace mirovo
