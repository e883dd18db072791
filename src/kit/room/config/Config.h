#pragma once

#include <optional>

#include "kit/base/http/IHttpGetFile.h"
#include "kit/room/config/ConferenceSettings.h"
#include "kit/room/config/LaunchData.h"

class RoutineCore;
class TiXmlElement;

/// The configuration of the routine's class. What the application needs of it is also saved as
/// settings, through the room sink.
class Config : private IHttpGetFileSink {
public:
    explicit Config(RoutineCore& routine) : routine_(routine) {}
    ~Config() override;

    /// The settings XML. A later change reaches only the elements that may change during a class.
    void OnConfigUpdate(const std::string& xml, bool updateAfter);
    /// What the application keeps of a launch.
    void SaveLaunchSettings();

    /// The address with my id and name and the class's id in its query; empty for an empty one.
    std::string AppendUserQuery(const std::string& url) const;

    LaunchData launch;
    ConferenceSettings settings;
    std::optional<ConfigOverride> overrides;

private:
    using Getter = CSmartPointerT<IHttpGetFile>;

    void ReadClass(const TiXmlElement& conf);
    void ReadDocuments(const TiXmlElement& doc);
    void ReadAudio(const TiXmlElement& audio);
    void ReadVideo(const TiXmlElement& video);
    void ReadRecording(const TiXmlElement& record);
    void ReadModules(const TiXmlElement& conf);
    void ReadLiveOnDemand(const TiXmlElement& conf, bool updateAfter);
    void ReadSharing(const TiXmlElement& conf);
    void ReadExtras(const TiXmlElement& conf);

    void Download(Getter& getter, const std::string& url);
    void OnDownloadResult(int result, IHttpGetFile* getter) override;

    RoutineCore& routine_;
    Getter musicList_;
    Getter logo_;
    Getter cobrowseList_;
};
