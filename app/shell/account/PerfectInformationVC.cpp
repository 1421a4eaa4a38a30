#include "app/shell/account/PerfectInformationVC.h"

#include "app/base/HttpClient.h"
#include "app/data/Affix.h"
#include "app/data/ModelCenter.h"
#include "app/shell/camera/PhotoPicker.h"
#include "app/shell/city/CityManager.h"
#include "app/ui/pictures/Images.h"

namespace mirovo {

namespace {

constexpr auto UploadFailed = "上传头像失败";

} // namespace

PerfectInformationVC::PerfectInformationVC(QJsonObject userDic) : _userDic(std::move(userDic)) {
    action("touchPushHead:", &PerfectInformationVC::touchPushHead);
    action("touchSexSelect:", &PerfectInformationVC::touchSexSelect);
    action("touchCitySelect:", &PerfectInformationVC::touchCitySelect);
    action("touchComplete:", &PerfectInformationVC::touchComplete);
}

void PerfectInformationVC::viewDidLoad() {
    navigationBar().setHidesBackButton(true);
    if (const Ref<User>& user = ModelCenter::sharedCenter().loginUser())
        _viewModel.adopt(*user);
    _nickField->setText(_viewModel.nickName());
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
    CityManager::sharedManager().fetchIfMissing();
}

void PerfectInformationVC::bindViewModel() {
    _viewModel.nickName.bind(_nickField->textSignal());
    _viewModel.sexText().subscribe(bag(), [this](const QString& text) { _sexLabel->setText(text); });
    _viewModel.locationText().subscribe(bag(), [this](const QString& text) { _cityLabel->setText(text); });
    _viewModel.cameraData.signal().subscribe(bag(), [this](const QByteArray& bytes) {
        if (bytes.isEmpty())
            _cameraBtn->setBackgroundImageWithUrl(_viewModel.avatarUrl(), "icon_push_head");
        else
            _cameraBtn->setBackgroundImage(imageWithData(bytes));
    });
    _viewModel.missing().subscribe(bag(), [this](const QStringList& parts) {
        _missingLabel->setText(parts.isEmpty() ? QString() : "还缺少" + parts.join("、"));
    });
    bindSubmitButton(*_completeBtn, _viewModel.validResidenceBtnSignal());
}

void PerfectInformationVC::prefill() {
    _viewModel.prefill(_userDic);
    // The field stays empty, and shows the name that counts until the user types one.
    const QString placeholder = _nickField->placeholderText();
    _viewModel.nickName.signal().subscribe(
        bag(), [=, this](const QString& name) { _nickField->setPlaceholderText(name.isEmpty() ? placeholder : name); });

    if (!_viewModel.avatarUrl().isEmpty())
        return;
    const auto upload = [this](const QByteArray& bytes) {
        const QImage picture = imageWithData(bytes);
        return picture.isNull() ? Signal<Ref<Affix>>::empty()
                                : Affix::uploadImage(picture, UploadType::Avatar).onValue([this, picture] {
                                      _viewModel.setAvatar(picture);
                                  });
    };
    fetchBytes(QUrl(_userDic.value("headimgurl").toString()))
        .catchError([] { return Signal<QByteArray>::just({}); })
        .flatMap(upload)
        .takeUntil(Signal<Unit>(_photoChosen))
        .subscribe(bag(), {}, Alert::reporter(UploadFailed));
}

void PerfectInformationVC::touchPushHead() {
    hideKeyboard();
    PhotoPicker::ask(*this).subscribe(bag(), [this](const QImage& photo) { uploadAvatar(photo); });
}

void PerfectInformationVC::uploadAvatar(const QImage& photo) {
    _photoChosen.send();
    const QImage avatar = PhotoPicker::shrunk(photo);
    submit(Affix::uploadImage(avatar, UploadType::Avatar).onError(Alert::reporter(UploadFailed)),
           [this, avatar] { _viewModel.setAvatar(avatar); });
}

void PerfectInformationVC::touchSexSelect() {
    hideKeyboard();
    ActionSheet::choose({"男", "女"}).subscribe(bag(), [this](int index) {
        _viewModel.sex = index == 0 ? PerfectInformationVM::Male : PerfectInformationVM::Female;
    });
}

void PerfectInformationVC::touchCitySelect() {
    hideKeyboard();
    AddressPickerView::ask(*this, _viewModel.address().province, _viewModel.address().city)
        .subscribe(bag(), [this](const Address& address) { _viewModel.address = address; });
}

void PerfectInformationVC::touchComplete() {
    const Ref<User> user = ModelCenter::sharedCenter().loginUser();
    if (!user)
        return dismissViewController();
    submit(
        user->updateInfoWithNickName(_viewModel.nickName(), "", _viewModel.sex(), _viewModel.address().cityId, "", "")
            .onError(Alert::reporter("资料填写错误")),
        [this] { dismissViewController(); });
}

MIROVO_REGISTER(PerfectInformationVC);

} // namespace mirovo
