#pragma once

#include "rtc/src/client/DeviceTests.h"
#include "rtc/src/client/DravelLink.h"
#include "rtc/src/client/StatisticsFiles.h"
#include "rtc/src/client/SvcPlayer.h"

namespace vyx {

/// The process's one room client, behind the functions of Vyx.h: its rooms, its task and log, the media components
/// if it has started them itself, and the devices' tests.
class App : public RoomOperations {
public:
    /// It is never destroyed, since the engine's threads may outlive `main`.
    static App& instance();
    App();

    static std::string GetVersion();
    int Initialize(const std::optional<std::string>& directory, VyxEventCb callback);
    void Terminate();
    int Config(const std::string& uri, const std::optional<std::string>& dravelAddress, VyxSendCb sendSignal,
               VyxSendCb sendMedia);

    /// One ".svc" file plays at a time; any other kind of file is the video component's.
    int OpenFileAsCamera(const std::string& path);
    void CloseFile(const std::string& path);

    int StartStatistics(const std::string& roomId, const std::string& fileName, int intervalMs,
                        const std::string& actorIds);
    void StopStatistics(const std::string& roomId) { _statisticsFiles.stop(roomId); }

    int StartDeviceTest(DeviceType type, const std::string& file = {}) { return _deviceTests.start(type, file); }
    void StopDeviceTest(DeviceType type) { _deviceTests.stop(type); }
    int GetMicTestLevel() const { return _deviceTests.microphoneLevel(); }
    /// The microphone's automatic gain control; `level` goes from 0 (-20 dBov) to 100 (full scale).
    int SetAgc(bool enable, int level);
    /// From 0 to 100.
    int GetSpeakerLevel();

private:
    /// Gives why it has failed, or null.
    const char* start(bool withRuntime, VyxEventCb callback);
    void onHeartBeat();
    void closeSvcFile();

    DravelLink _dravel;
    DeviceTests _deviceTests;
    StatisticsFiles _statisticsFiles{*this};
    std::mutex _svcMutex;
    std::unique_ptr<SvcPlayer> _svcPlayer;

    /// Keeps starts and stops apart. Nothing else takes it, so a stop may wait under it for the task and the callbacks.
    std::mutex _lifeMutex;
    bool _runtimeStarted = false;
    rtc::OwnedTimer _heartBeat;
};

} // namespace vyx
