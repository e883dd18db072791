#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kit/base/core/CReferenceControlT.h"
#include "kit/conference/messages/Ids.h"

/// A red packet: money that participants, or one of them, may grab.
struct HongbaoInfo {
    std::string id{};
    int type = 0;
    UserId userId{};
    std::string userName{};
    UserId toUserId{};
    std::string toUserName{};
    std::string comment{};
};

struct HongbaoGrabInfo {
    UserId userId{};
    std::string userName{};
};

class IHongBaoSink {
public:
    virtual ~IHongBaoSink() = default;

    virtual void OnQueryBalance(int result, uint32_t balance) = 0;
    virtual void OnCreateHongbaoResult(int result, const std::string& id) = 0;
    virtual void OnGrabHongbao(int result, const std::string& id, uint32_t amount) = 0;
    // A request for a list that fails isn't reported: an empty list would be an answer.
    virtual void OnQueryHongbaoList(const std::vector<HongbaoInfo>& list) = 0;
    virtual void OnQueryHongbaoGrabLog(const std::string& id,
                                       const std::vector<HongbaoGrabInfo>& list) = 0;
    virtual void OnQuerySelfGrabList(const std::vector<HongbaoGrabInfo>& list) = 0;
};

/// The red-packet web service. One request at a time: RESULT_NOT_INITIALIZED while one is pending.
class IHongBao : public IReferenceControl {
public:
    virtual int QueryBalance() = 0;
    virtual int CreateHongbao(uint32_t sum, uint32_t count, uint32_t timeLimit, bool type,
                              const std::string& comment, std::string& id) = 0;
    virtual int CreateHongbaoToUser(uint32_t sum, uint32_t timeLimit, UserId toUser,
                                    const std::string& toUserName, const std::string& comment,
                                    std::string& id) = 0;
    virtual int GrabHongbao(const std::string& id) = 0;
    virtual int QueryHongbaoGrabLog(const std::string& id) = 0;
    virtual int QueryHongbaoList() = 0;
    virtual int QuerySelfGrabList() = 0;
};
