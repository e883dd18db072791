#pragma once

#include "kit/conference/messages/ConferenceMessages.h"

// What a client reads and drops. Only the servers know what the fields mean.

struct CVmSvrBindDataChannRqstEx : Dropped<121, uint32_t, std::string, uint8_t> {
    static constexpr int failure = RESULT_WRONG_STATE;
};
using CVmSvrMcuClientSystemInfoReport = Dropped<122, std::string>;
using CVmSvrMcuClientBandwidthReport = Dropped<123, uint32_t, uint32_t, uint32_t, uint32_t>;
using CVmSvrMcuJoinConfRqst = Dropped<134, std::string, uint32_t>;
using CVmSvrMcuJoinConfRspn =
    RoutedDropped<135, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, ResourceList>;
using CVmSvrMcuJoinRoomRqst = RoutedNotice<136>;
using CVmSvrMcuJoinRoomRspn = RoutedDropped<137, uint32_t, uint32_t, ResourceList>;
using CVmSvrMcuJoinSessionRqst = RoutedNotice<138>;
using CVmSvrMcuJoinSessionRspn = RoutedDropped<139, uint32_t, ResourceList>;
using CVmSvrMcuRosterDuplicateNotify = RoutedDropped<140, uint32_t>;
struct CVmSvrConfCloseNotifyConfirm : RoutedDropped<141, std::string, uint32_t> {
    static constexpr int failure = RESULT_WRONG_STATE;
};

// Sessions and their files.

using CVmSvrSendFirstCacheDataRqst = Dropped<1026, uint32_t, uint32_t, uint32_t>;
using CVmSvrCacheDataQueryRspn = Dropped<1033, uint32_t, uint32_t, uint32_t, uint32_t>;
using CVmSvrSessAudioDataPush = RoutedData<1210>;
using CVmSvrSessRootUserAudioDataPush = RoutedDropped<1211, uint32_t, uint32_t, CDataPackage>;
using CVmSvrSessVideoDataPush = RoutedData<1220>;

// What the servers of a conference say to each other.

using CVmMcuConnectRqst =
    Dropped<20011, std::string, std::string, std::string, uint64_t, std::string, std::string,
            std::string, uint16_t, uint32_t, uint8_t>;
using CVmMcuConnectRspn =
    Dropped<20012, std::string, std::string, uint32_t, std::string, uint32_t, uint16_t, uint8_t>;
using CVmMcuBindDataRqst = Dropped<20013, std::string, uint32_t>;
struct CVmMcuBindDataRspn {
    static constexpr uint16_t type = 20014;
    std::string text{};
    uint32_t value1 = 0;
    uint32_t channel = 0;
    uint32_t value2 = 0;
};
using CVmMcuIndexNotify = Dropped<20015, uint8_t, uint8_t>;
using CVmMcuUserNumNotify = RoutedValue<20017>;
using CVmMcuLicenseUpdateNotify = RoutedValues<20018>;
using CVmMcuConnectRqstEx =
    Dropped<20019, std::string, std::string, std::string, uint64_t, std::string, std::string,
            std::string, uint16_t, uint32_t, uint8_t, uint32_t, uint8_t, uint8_t>;
using CVmSvrMcuNodeDetachRqst = RoutedDropped<20020, uint32_t, uint8_t>;
using CVmSvrMcuNodeDetachRspn = RoutedValue<20021>;
using CVmSvrMcuConfStatusAn = RoutedDropped<20023, std::string, uint32_t>;
using CVmSvrMcuRoomSessQuery = RoutedNotice<20024>;
using CVmSvrMcuRoomSessQueryRspn = RoutedValue<20025>;
using CVmSvrMcurRoomSessQueryUserIdRqst = RoutedDropped<20026, uint32_t, uint32_t, uint16_t>;
using CVmSvrMcuRoomSessOwnerIdNotify = RoutedDropped<20027, uint32_t, uint16_t>;
using CVmMcuBindDataRqstEx = Dropped<20028, std::string, uint32_t, uint8_t>;
struct CVmMcuConfInfoSync : RoutedDropped<20029, uint32_t, uint32_t, uint32_t, uint32_t> {
    ResourceList resources1{};
    ResourceList resources2{};

    static void fields(auto& m, auto&& io) {
        RoutedDropped::fields(m, io);
        io(counted<uint32_t>(m.resources1), counted<uint32_t>(m.resources2));
    }
};
using CVmSvrMcuConfStatusRq = RoutedDropped<20030, std::string>;
using CVmMcuConnectRspnEx = Dropped<20031, std::string, std::string, uint32_t, std::string,
                                    uint32_t, uint16_t, uint16_t, uint8_t>;
using CVmSvrMcuNodeJLChannNotify = Dropped<20214, uint32_t, uint32_t, uint8_t>;
using CVmSvrMcuConfStatusNotify = Dropped<20216, std::string, uint32_t>;
struct CVmSvrMcuVideoSubChangNotify {
    static constexpr uint16_t type = 20217;
    uint32_t channel = 0;
    uint16_t value = 0;
};
using CVmSvrMcuSpeakerChannUserNumNotify = Dropped<20219, uint16_t>;
using CVmSvrMcuConfReOpenNotify = RoutedValue<20220>;
using CVmSvrMcuDummyKeepAliveNotify = Dropped<20221, uint32_t>;
using CVmSvrMcuDummyKeepAliveNotifyRspn = Dropped<20222, uint32_t>;
using CVmSvrMcuIPDISABLENotify = RoutedDropped<20223, std::string>;
using CVmSvrMcuJoinChannRqstEx = Dropped<20224, uint32_t, uint32_t, uint32_t>;
