#pragma once

#include "peers/cloud/media/MediaEndpoint.h"

namespace peers {

/// One of two endpoints that pass datagrams and peer-to-peer offers on to each other's client. It only relays: the
/// two clients' selectors talk to each other, as they must when path 3 runs past the cloud.
class RelayEndpoint final : public MediaEndpoint, public Common::DataReceiver {
public:
    explicit RelayEndpoint(Setup setup) : MediaEndpoint(std::move(setup)) {}

    void setPartner(const Common::Handle<RelayEndpoint>& partner) { _partner = partner; }

private:
    Common::Handle<DataReceiver> receiver() override { return this; }
    void onClosed() override { _partner.reset(); }

    using DataReceiver::onRecvData;
    void onRecvData(const Common::Handle<Common::Connection>&, const Common::Stream& packet) override;
    void p2pSync_begin(const Common::Handle<Common::ServerCall>& call, const Endpoint::P2pHost& caller) override;

    Common::Handle<RelayEndpoint> _partner;
};

} // namespace peers
