#pragma once

#include "rtc/media/video/Renderer.h"
#include "rtc/media/video/receive/ViEReceiver.h"

namespace qivmme {

/// One video stream in each direction: joins an encoder and a receiver to a link, and both to their pictures. Its own
/// calls are for one thread at a time; those of its parts for any.
class Channel {
public:
    /// `voiceEngine` outlives the channel.
    Channel(int id, CallbackSlot<VoiceEngine>& voiceEngine);
    ~Channel() { close(); }
    /// Ends its threads and connections. No callback runs afterwards.
    void close();

    int id() const { return _id; }
    ChannelObservers& observers() { return _observers; }
    VideoLink& link() { return _link; }
    ViEEncoder& encoder() { return _encoder; }
    ViEReceiver& receiver() { return _receiver; }
    Renderer& renderer() { return _renderer; }

    /// The capture or file that feeds the encoder; it takes the place of the one before.
    void connectInput(int sourceId, PictureSource& source);
    void disconnectInput();
    std::optional<int> inputId() const { return _input ? std::optional(_inputId) : std::nullopt; }

    void connectRelay(Channel& from, int kind);
    void disconnectRelay(int from);

private:
    using Subscription = std::unique_ptr<PictureSource::Subscription>;

    const int _id;
    ChannelObservers _observers;
    VideoLink _link;
    ViEEncoder _encoder{_id, _link, _observers};
    ViEReceiver _receiver;
    Renderer _renderer{_id, _receiver.pictures(), &_observers.render};

    /// What other channels get of this one: what it decodes or, as long as there is none, what it captures.
    PictureSource _relayed;
    Subscription _decodedToRelayed;
    int _inputId = 0;
    Subscription _input;
    std::map<int, Subscription> _relays;
};

} // namespace qivmme
