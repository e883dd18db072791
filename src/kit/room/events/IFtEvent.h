#pragma once

#include <cstdint>
#include <string>

#include "kit/conference/messages/Ids.h"

/// Hears about the files that are offered in the room. Parts run from 0 to 1.
class IFtEvent {
public:
    virtual ~IFtEvent() = default;

    virtual void OnFtJoinConfirm(bool /*ready*/) {}
    virtual void OnFtFeature(uint16_t /*maxCount*/, uint32_t /*maxSize*/) {}
    virtual void OnFtFile(uint32_t /*handle*/, const std::string& /*name*/, uint32_t /*size*/,
                          UserId /*owner*/) {}
    virtual void OnFtFileRemoved(uint32_t /*handle*/) {}
    virtual void OnFtSendProgress(uint32_t /*handle*/, float /*part*/) {}
    virtual void OnFtReceiveProgress(uint32_t /*handle*/, float /*part*/, float /*blocks*/) {}
};
