#pragma once

#include <QString>
#include <QVariantMap>

namespace mirovo {

/// What a signal fails with. For the errors that the app makes itself, the domain is the message for the user.
struct Error {
    static inline const QString urlDomain = QStringLiteral("NSURLErrorDomain");
    static inline const QString responseDomain = QStringLiteral("MirovoResponseErrorDomain");
    static inline const QString mapperDomain = QStringLiteral("MirovoMapperErrorDomain");
    static inline const QString commandDomain = QStringLiteral("MirovoCommandErrorDomain");
    /// The key of `userInfo` under which an error explains itself to a developer.
    static inline const QString descriptionKey = QStringLiteral("description");

    /// The key of `userInfo` for the HTTP status of an answer that has no other content for us. Left out where it isn't
    /// the answer to the form that was sent, but to a page behind that.
    static inline const QString statusKey = QStringLiteral("status");

    /// With this status the service answers to a login that has expired, or is missing.
    static constexpr qint64 LoginStatus = 108;

    QString domain;
    qint64 code = 0;
    QVariantMap userInfo = {};

    static Error described(const QString& domain, qint64 code, const QString& description);
    /// For an answer that holds nothing to go by.
    static Error serverFault();

    QString description() const;
    /// Whether no answer has come, or none that can be read, so that the next try may have one.
    bool isUnanswered() const { return domain == urlDomain || domain == responseDomain; }
    /// Whether it is unanswered for now: no network, or a server that is down for a while. One that says 401 or 404
    /// would say so again.
    bool isTemporary() const;
    /// Whether the service has answered, and said no.
    bool isRefusal() const;
    /// Whether it said so because the request takes a login, and none was sent.
    bool wantsLogin() const { return isRefusal() && code == LoginStatus; }
    /// Whether the request was sent, and nobody knows what became of it: repeating it may do the same thing twice. What
    /// a web server refuses with a 403 or the like hasn't been carried out.
    bool hasUnknownOutcome() const;
    /// The message of an error alert: a general text for transport failures and for an answer that makes no sense,
    /// otherwise the domain.
    QString displayText() const;

    bool operator==(const Error& other) const { return domain == other.domain && code == other.code; }
};

} // namespace mirovo
