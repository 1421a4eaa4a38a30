#pragma once

#include "peers/api/Fault.h"
#include "peers/api/Manner.h"
#include "peers/api/Request.h"
#include "peers/api/sample/Sample.h"

#include <QUrl>

#include <chrono>
#include <functional>
#include <memory>
#include <vector>

namespace peers {

/// The service's HTTP API on loopback, filled with sample data (`sample/Sample.h`) and following what clients do.
/// It serves from its own threads from construction to destruction, needs no event loop, and may be called from any
/// thread. Paths are written as clients write them: "api/user/login".
class ApiServer {
public:
    struct Options {
        int port = 0; ///< 0 takes a free one.
        /// Stands for the phone that receives an SMS. Called on a thread of the server.
        std::function<void(const QString& telephone, const QString& code)> onSms{};
        Manner manner = chosenManner();
    };

    ApiServer();
    /// Throws `std::runtime_error` when the port cannot be had.
    explicit ApiServer(Options options);
    /// Ends open connections, held ones too, without waiting for their clients.
    ~ApiServer();

    /// "http://127.0.0.1:<port>/"
    QUrl baseUrl() const;
    /// Where the stand-in for WeChat and Weibo answers.
    QUrl socialUrl() const;

    /// The code last sent to that phone; empty when there is none or it is used up.
    QString lastSmsCode(const QString& telephone) const;
    /// A valid token of that account, as if it had logged in earlier.
    QString issueToken(const sample::Account& account);
    /// See `sample::addMeetingsDueNow`.
    void addMeetingsDueNow();
    /// See `sample::addFullMeeting`.
    QStringList addFullMeeting();
    /// Those that the app may hand to the real-time cloud for the user of that id: the one that the service gives out,
    /// and the user's own. None for an unknown id.
    QStringList realTimePasswords(const QString& userId) const;
    /// Makes every token invalid that was given out so far.
    void expireLogins();
    /// Does what the payer's confirmation in the WeChat stand-in does, for the "prepayid" of a payment request. False
    /// when that is no longer due.
    bool confirmPayment(const QString& prepayId);
    /// Moves the service's clock ahead: codes, unpaid orders and requests lapse, host applications are approved.
    void advance(std::chrono::seconds time);

    /// A fault for one path goes before a fault for all. Either replaces the one set before it.
    void misbehave(const QString& path, const Fault& fault);
    void misbehave(const Fault& fault);
    /// Lets the answers go that are held now, and holds no more.
    void release();
    /// Ends all faults and releases.
    void behave();

    /// In the order of arrival. A request that is listed has had its effect, even while its answer is held.
    std::vector<Request> requests() const;
    std::vector<Request> requests(const QString& path) const;
    void clearRequests();

private:
    struct Parts;
    std::unique_ptr<Parts> _parts;
};

} // namespace peers
