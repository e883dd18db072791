#pragma once

#include "kit/conference/messages/Ids.h"
#include "kit/conference/messages/LiveOnDemandMessages.h"

/// Hears the server's answers. Files are named by their item ids; a result of 0 is success.
class ILivedemandSink {
public:
    virtual ~ILivedemandSink() = default;

    virtual void OnStartLiveOnDemandConfirm(int result, const std::string& url, uint32_t total,
                                            uint32_t loopCount, uint32_t start) = 0;
    virtual void OnStopLiveOnDemandConfirm(int result, const std::string& url, uint32_t played,
                                           uint32_t total) = 0;
    virtual void OnSkipLiveOnDemandConfirm(int result, const std::string& url, uint32_t time) = 0;
    virtual void OnPauseLiveOnDemandConfirm(int /*result*/, const std::string& /*url*/,
                                            uint64_t /*position*/, bool /*flag*/) {}
    virtual void OnFileInit(int result, const std::string& url, uint32_t total) = 0;
    virtual void OnLiveOnDemandStatus(const std::string& url, uint32_t position) = 0;

    virtual int SendLiveOnDemandData(const CDataPackage& package, SendFlags flags) = 0;
};

/// Speaks with the server about the one file that is played to the room.
class CVmLiveOnDemand {
public:
    explicit CVmLiveOnDemand(ILivedemandSink& sink) : sink_(sink) {}

    /// Refused while another file plays. Sends nothing when this one plays already.
    int StartLiveOnDemand(const std::string& url, uint32_t time, bool local, uint32_t loopCount);
    int StopLiveOnDemand(const std::string& url, uint32_t time, bool local);
    int SkipLiveOnDemand(const std::string& url, uint32_t time, bool local);
    int PauseLiveOnDemand(const std::string& url, uint32_t time, bool withoutUrl, bool flag);

    // For whoever plays a local file.
    int SendLiveStatus(uint32_t status, bool silent);
    int SendLocalFileData(const CDataPackage& data, SendFlags flags, uint32_t value);

    int ReceivedData(std::string_view bytes);

private:
    int OptLiveOnDemand(LodOperation operation, const std::string& url, uint32_t time, bool local,
                        uint32_t loopCount = 1);
    template <class Message>
    int Send(const Message& message, SendFlags flags = SendFlags::Command);

    void OnAnswer(const CVmLiveOnDemandLiveFileRspn& answer);
    void OnAnswerEx(const CVmLiveOnDemandLiveFileRspnEx& answer);
    void OnAnswerEx1(const CVmLiveOnDemandLiveFileRspnEx1& answer);
    void OnStatus(const CVmLiveOnDemandtypeLiveStatus& status);
    void Started(int result, const std::string& url, uint32_t total, uint32_t loopCount,
                 uint32_t start);
    void Stopped(int result, const std::string& url, uint32_t played, uint32_t total);

    ILivedemandSink& sink_;
    std::string current_; // empty while nothing plays
};
