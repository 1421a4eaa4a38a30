#pragma once

#include "app/data/Affix.h"
#include "app/data/User.h"

#include <QImage>

#include <array>

namespace mirovo {

/// The answers and the photos of an application to become a host. It starts from the logged-in user's profile.
class SellerVM {
public:
    struct Photo {
        /// Of one that was uploaded earlier.
        QString url = {};
        /// Of one that was uploaded just now.
        QImage image = {};
    };

    SellerVM() { update(); }

    Property<QString> name;
    Property<Number> sex;
    Property<QString> cityName;
    QString cityID;
    Property<QString> authID;
    Property<QString> aboutMe;
    Property<QString> bussinessName;
    QString bussinessID;

    Property<Photo>& photo(UploadType kind) { return _photos.at(int(kind) - int(UploadType::Avatar)); }

    /// Whether the application can be sent, now and after every change. It needs the five texts, the avatar and the
    /// front of the identity card; the card's back and the portrait may be missing.
    Signal<bool> validNextButtonSignal();
    /// Fetches the stored photos and the profile, which replaces all answers; sends when both have come.
    Signal<Unit> validEndloadingSignal();
    Signal<Ref<User>> becomeSellerSignal() const;
    /// Whether the user has given another answer than the profile's, or uploaded a photo.
    bool isChanged() const;

private:
    void update();
    QStringList answers() const;
    void takeStoredPhotos(const Refs<Affix>& stored);

    std::array<Property<Photo>, 4> _photos;
    /// The profile's answers.
    QStringList _stored;
};

} // namespace mirovo
