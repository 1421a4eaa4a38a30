#pragma once

#include "app/ui/screens/ViewController.h"

#include <QImage>

namespace mirovo {

/// The whole way to a photo: the choice between camera and library, the pick, and the crop.
class PhotoPicker {
public:
    /// Asks when subscribed to, and sends the cropped photo once the pickers have gone; nothing if the user gives up.
    /// Subscribe with the presenter's bag.
    static Signal<QImage> ask(ViewController& presenter);

    /// A profile's photo as it is uploaded: one that is more than 210 pixels high is made to fit 210 by 210.
    static QImage shrunk(const QImage& photo);
};

} // namespace mirovo
