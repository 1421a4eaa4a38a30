#pragma once

#include "app/data/ModelCenter.h"
#include "tests/app/support/Await.h"
#include "tests/app/support/service/LoopbackService.h"

#include <QImage>
#include <QJsonDocument>
#include <gmock/gmock.h>

namespace mirovo {

using namespace peers::sample;
using namespace support;
using peers::Fault;
using testing::ElementsAre;
using testing::IsEmpty;

struct DataTest : testing::Test {
    explicit DataTest(peers::Manner manner = peers::chosenManner()) : service(manner) {}

    LoopbackService service;
    ModelCenter& center = ModelCenter::sharedCenter();

    static QJsonObject json(const QByteArray& text) { return QJsonDocument::fromJson(text).object(); }

    static QImage photo() {
        QImage image(8, 8, QImage::Format_RGB32);
        image.fill(Qt::red);
        return image;
    }

    /// Has a code sent, and reads it off the phone.
    QString smsCode(const QString& phone, CaptchaType type) {
        valueOf(User::requestCaptchaWithPhone(phone, type));
        return service.lastSmsCode(phone);
    }

    void answerNextWith(const QByteArray& payload) { service.misbehave(Fault::payload(json(payload)).once()); }
};

/// The first of `models` whose `field` is `value`. Without one it throws, which fails the test.
template <class M, class T>
Ref<M> find(const Refs<M>& models, Property<T> M::*field, const std::type_identity_t<T>& value) {
    for (const Ref<M>& model : models)
        if (((*model).*field)() == value)
            return model;
    throw std::runtime_error("no model with " + testing::PrintToString(value));
}

} // namespace mirovo
