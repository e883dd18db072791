#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct HongbaoGrabInfo;
struct HongbaoInfo;

/// Hears the answers about red packets, and what others do with them.
class IHongbaoEvent {
public:
    virtual ~IHongbaoEvent() = default;

    virtual void OnCreateHongbaoResult(bool /*ok*/, const std::string& /*id*/) {}
    virtual void OnGrabHongbao(bool /*ok*/, const std::string& /*id*/, uint32_t /*amount*/) {}
    virtual void OnQueryHongbaoList(const std::vector<HongbaoInfo>&) {}
    virtual void OnQueryHongbaoGrabLog(const std::string& /*id*/,
                                       const std::vector<HongbaoGrabInfo>&) {}
    virtual void OnQuerySelfGrabList(const std::vector<HongbaoGrabInfo>&) {}
    virtual void OnQueryBalance(bool /*ok*/, uint32_t /*balance*/) {}

    virtual void OnHongbaoCreated(const HongbaoInfo&) {}
    virtual void OnHongbaoGrabbed(const std::string& /*id*/, const HongbaoGrabInfo&) {}
};
