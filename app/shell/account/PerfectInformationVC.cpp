#include "app/shell/account/PerfectInformationVC.h"

#include "app/base/Combine.h"
#include "app/base/HttpClient.h"
#include "app/data/Affix.h"
#include "app/data/ModelCenter.h"
#include "app/shell/camera/ImageCropper.h"
#include "app/shell/city/CityManager.h"
#include "app/ui/pictures/Images.h"

namespace mirovo {

namespace {

constexpr int AvatarPixels = 210;
constexpr auto UploadFailed = "上传头像失败";

QImage shrunk(const QImage& photo) {
    const double side = AvatarPixels / photo.devicePixelRatio();
    return photo.height() > AvatarPixels ? resizeWithinWidth(photo, side, side) : photo;
}

void fetchCitiesIfMissing() {
    if (CityManager& cities = CityManager::sharedManager(); cities.list().empty())
        cities.getCityList();
}

/// Sends whether the user chose the first; cancelling sends nothing.
Signal<bool> askEither(const QString& first, const QString& second) {
    return ActionSheet::ask({.cancelButton = "取消", .otherButtons = {first, second}})
        .filter([](int index) { return index != 0; })
        .map([](int index) { return index == 1; });
}

} // namespace

PerfectInformationVC::PerfectInformationVC(QJsonObject userDic) : _userDic(std::move(userDic)) {
    action("touchPushHead:", &PerfectInformationVC::touchPushHead);
    action("touchSexSelect:", &PerfectInformationVC::touchSexSelect);
    action("touchCitySelect:", &PerfectInformationVC::touchCitySelect);
    action("touchComplete:", &PerfectInformationVC::touchComplete);
}

void PerfectInformationVC::viewDidLoad() {
    navigationBar().setHidesBackButton(true);
    bindViewModel();
    if (!_userDic.isEmpty())
        prefill();
    ModelCenter::sharedCenter().followLoginUser().skip(1).subscribe(bag(), [this](const Ref<User>& user) {
        if (user)
            return;
        // The first takes a picker or a cropper away, if one lies over this screen.
        dismissViewController();
        dismissViewController();
    });
}

void PerfectInformationVC::viewWillAppear() {
    fetchCitiesIfMissing();
}

void PerfectInformationVC::bindViewModel() {
    _viewModel.nickName.bind(_nickField->textSignal());
    _viewModel.sexText().subscribe(bag(), [this](const QString& text) { _sexLabel->setText(text); });
    _viewModel.locationText().subscribe(bag(), [this](const QString& text) { _cityLabel->setText(text); });
    _viewModel.cameraData.signal().subscribe(bag(), [this](const QByteArray& bytes) {
        _cameraBtn->setBackgroundImage(bytes.isEmpty() ? PerfectInformationVM::placeholderAvatar()
                                                       : imageWithData(bytes));
    });
    bindSubmitButton(*_completeBtn, _viewModel.validResidenceBtnSignal());
}

void PerfectInformationVC::prefill() {
    _viewModel.prefill(_userDic);
    // The field stays empty, and shows the name that counts until the user types one.
    const QString placeholder = _nickField->placeholderText();
    _viewModel.nickName.signal().subscribe(
        bag(), [=, this](const QString& name) { _nickField->setPlaceholderText(name.isEmpty() ? placeholder : name); });

    const auto adopt = [this](const QByteArray& bytes) {
        const QImage picture = imageWithData(bytes);
        _viewModel.cameraData = picture.isNull() ? QByteArray() : bytes;
        if (!picture.isNull())
            Affix::uploadImage(picture, UploadType::Avatar).start({}, alert(UploadFailed));
    };
    _socialAvatar = fetchBytes(QUrl(_userDic.value("headimgurl").toString())).listen(adopt, [adopt] { adopt({}); });
}

void PerfectInformationVC::touchPushHead() {
    hideKeyboard();
    askEither("拍照", "从手机相册选择").subscribe(bag(), [this](bool camera) {
        _isEditing = camera;
        camera ? CameraUtil(*this).openCamera() : CameraUtil(*this).openLibrary();
    });
}

void PerfectInformationVC::dismissCameraViewControllerImage(const QImage& image) {
    _isEditing ? crop(image) : uploadAvatar(image);
}

void PerfectInformationVC::crop(const QImage& photo) {
    const auto cropper =
        loadFromNibFile<ImageCropper>(photo, QRect(0, 100, screenSize().width(), screenSize().height() / 2));
    // Only the first answer counts: a second dismissal would take this screen away.
    const Signal<QImage> answer = merge(cropper->finished(), cropper->cancelled().map([] { return QImage(); })).first();
    answer.subscribe(bag(), [this](const QImage& cropped) {
        dismissViewController(true, [this, self = weak_from_this(), cropped] {
            if (!self.expired() && !cropped.isNull())
                uploadAvatar(cropped);
        });
    });
    presentViewController(cropper);
}

void PerfectInformationVC::uploadAvatar(const QImage& photo) {
    // A social picture that is still on its way must not replace the user's own choice.
    _socialAvatar.dispose();
    const QImage avatar = shrunk(photo);
    submit(Affix::uploadImage(avatar, UploadType::Avatar).onError(alert(UploadFailed)),
           [this, avatar] { _viewModel.setAvatar(avatar); });
}

void PerfectInformationVC::touchSexSelect() {
    hideKeyboard();
    askEither("男", "女").subscribe(bag(), [this](bool male) {
        _viewModel.sex = male ? PerfectInformationVM::Male : PerfectInformationVM::Female;
    });
}

void PerfectInformationVC::touchCitySelect() {
    hideKeyboard();
    // Without a list nobody could ever leave this screen, so each look at the empty picker tries again.
    fetchCitiesIfMissing();
    AddressPickerView::ask(_viewModel.address().province, _viewModel.address().city)
        .subscribe(bag(), [this](const Address& address) { _viewModel.address = address; });
}

void PerfectInformationVC::touchComplete() {
    const Ref<User> user = ModelCenter::sharedCenter().loginUser();
    if (!user)
        return dismissViewController();
    submit(
        user->updateInfoWithNickName(_viewModel.nickName(), "", _viewModel.sex(), _viewModel.address().cityId, "", "")
            .onError(alert("资料填写错误")),
        [this] { dismissViewController(); });
}

MIROVO_REGISTER(PerfectInformationVC);

} // namespace mirovo
