#include "app/profile/application/ApplicationPhotos.h"

#include "app/data/ModelCenter.h"

namespace mirovo {

MIROVO_REGISTER(SellerHeadView);
MIROVO_REGISTER(IdentityCardTableViewCell);

namespace {

void showOn(Button& button, const SellerVM::Photo& photo, const QString& placeholder) {
    if (photo.image.isNull())
        button.setBackgroundImageWithUrl(photo.url, placeholder);
    else
        button.setBackgroundImage(photo.image);
}

} // namespace

SellerHeadView::SellerHeadView() {
    action("click:", [] { ModelCenter::sharedCenter().sellerUploadIconSignal.execute(1); });
}

void SellerHeadView::setPhoto(const SellerVM::Photo& photo) {
    showOn(*_iconButton, photo, _iconLabel->isHidden() ? "item_upload" : "item_upload_2");
}

IdentityCardTableViewCell::IdentityCardTableViewCell() {
    action("certificateClick:",
           [](Button* sender) { ModelCenter::sharedCenter().sellerCertificateSignal.execute(sender->tag()); });
    action("figureClick:",
           [](Button* sender) { ModelCenter::sharedCenter().sellerFigureSignal.execute(sender->tag()); });
}

void IdentityCardTableViewCell::shouldUpdateCellWithObject(const NINibCellObject& row) {
    const auto& [photos, isEditable] = row.info<Photos>();
    for (int index = 0; index < _photoButtons.size(); ++index) {
        showOn(*_photoButtons[index], photos.at(index), "item_upload");
        _photoButtons[index]->setEnabled(isEditable);
    }
}

} // namespace mirovo
