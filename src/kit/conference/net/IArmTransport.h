#pragma once

#include <string>

#include "kit/base/core/CDataPackage.h"
#include "kit/base/net/CNetAddress.h"
#include "kit/conference/messages/Ids.h"

/// Forced data is queued like a command when it can't be sent.
constexpr bool isForced(SendFlags flags) {
    return hasAny(flags, SendFlags::Xml | SendFlags::Exempt);
}

/// One of the two connections of a conference. It reports to the CArmNet that made it.
class IArmTransport : public IReferenceControl {
public:
    /// With another address, UDP to that one is tried first.
    virtual int Connect(const CNetAddress& server, const std::string& otherAddress) = 0;
    /// Ends the connection. The owner hears nothing more.
    virtual void Close() = 0;

    virtual int SendData(CDataPackage& package, SendFlags flags) = 0;
    virtual bool IsWritable() const = 0;
    virtual bool HasQueued(bool commands) const = 0; // otherwise: voice
    virtual void ClearSaved() = 0;

    virtual int QueryOption(bool second, uint32_t& value) = 0; // TP option 1019, or 1020
    virtual int SetBW(uint32_t bandwidth) = 0;
    virtual uint32_t GetRtt() = 0; // ms; 0 when unknown
    /// Whether voice over UDP is sent again however late it gets.
    virtual void SetVoiceUnlimited(bool unlimited) = 0;
    /// The bytes that left since the last call.
    virtual uint32_t TakeSentBytes() = 0;
};
