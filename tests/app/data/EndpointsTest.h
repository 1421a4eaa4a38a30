#pragma once

#include "peers/api/areas/Areas.h"
#include "tests/app/data/DataTest.h"

#include <QRegularExpression>

namespace mirovo {

/// Walks through areas of the API against the service, and holds each request against what must be on the wire.
struct Endpoints : DataTest {
    /// The walks go on with the records that they have created, which a service of another make doesn't send back.
    Endpoints() : DataTest(peers::Manner::Own) {}

    /// The value of `signal`, whose request must read `wire`: method, path below "api/", "+" when it carries the
    /// login, then the parameters by name and the files' fields. "*" stands for anything.
    template <class T>
    T call(const Signal<T>& signal, const QString& wire) {
        const Outcome<T> outcome = await(signal);
        const QString sent = describe(service.requests().back());
        const QString pattern = QRegularExpression::escape(wire).replace("\\*", "[^=]+");
        EXPECT_TRUE(sent.contains(QRegularExpression('^' + pattern + '$')))
            << "sent     " << sent.toStdString() << "\nexpected " << wire.toStdString();
        if (outcome.values.size() != 1)
            throw std::runtime_error(wire.toStdString() + " failed: " + testing::PrintToString(outcome.error));
        return outcome.values.front();
    }

    /// So that an endpoint which the service gains in these areas can't stay without its call.
    void expectAllCalled(const QStringList& areas) {
        for (const peers::Endpoint& endpoint : peers::allEndpoints()) {
            const bool isMeant = areas.contains(endpoint.path.section('/', 1, 1));
            EXPECT_FALSE(isMeant && service.requests(endpoint.path).empty()) << endpoint.path.toStdString();
        }
    }

private:
    static QString describe(peers::Request request) {
        QStringList words{request.method, request.path.mid(4)};
        if (request.query.remove("auth_token") && request.query.remove("user_id"))
            words << "+";
        for (const auto& [key, value] : (request.method == "GET" ? request.query : request.form).asKeyValueRange())
            words << key + '=' + value;
        for (const peers::UploadedFile& file : request.files)
            words << '@' + file.field;
        return words.join(' ');
    }
};

} // namespace mirovo
