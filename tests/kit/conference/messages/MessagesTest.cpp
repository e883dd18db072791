/*
 * Pins down the wire form of six message families: conference, room module, audio and video, live
 * on demand, upload and ping. Round trips and total lengths are checked over many types at once;
 * the Spell tests compare encoded messages with bytes written out in the test, and the remaining
 * tests decode input that is cut short, unknown or unusual. For both directions bytesOf turns a
 * spelling of hex digits and quoted text into bytes, and channelA, joe and start supply the parts
 * that recur. Numbers are little-endian, so type 110 is spelled 6E00.
 */
#include "kit/conference/messages/AlbMessages.h"
#include "kit/conference/messages/AvModuleMessages.h"
#include "kit/conference/messages/CVmPduBase.h"
#include "kit/conference/messages/LiveOnDemandMessages.h"
#include "kit/conference/messages/ModuleMessage.h"
#include "kit/conference/messages/RoomModuleMessages.h"
#include "kit/conference/messages/UploadMessages.h"
#include "support/kit/WireSamples.h"

// Client and local server share these field lists, so they would agree on a wrong one. The bytes
// here are worked out by hand.

namespace {

const ResourceItem channelA{.type = 0, .owner = NodeId{1}, .description = "A", .value = 5};
// Two bytes of type, four of owner, a text with its length in two bytes before it, and four of
// value.
const std::string channelABytes = " 00 00  01 00 00 00  01 00 'A'  05 00 00 00 ";

const MeetingUserInfo joe{.nodeId = NodeId{1},
                          .userId = UserId{2},
                          .role = 3,
                          .privilege = 4,
                          .status = 5,
                          .clientType = 7,
                          .keptValue = 8,
                          .name = "joe",
                          .info = "i"};
// Fields that joe leaves unset still take their place: four zero bytes after the status and eight
// after the kept value.
const std::string joeBytes =
    " 01000000 0200000000000000 03 0400000000000000 05000000 00000000 07000000"
    " 0800000000000000 0000000000000000 0300'joe' 0100'i' ";

constexpr NodeId me{1};
const std::string start = " 01000000 02000000 "; // from me, on channel 2

template <class Pdu>
int decodeResult(const std::string& spelling) {
    CDataPackage package = CDataPackage::Copy(bytesOf(spelling));
    Pdu pdu;
    const int result = Pdu::DecodePdu(package, pdu);
    EXPECT_FALSE(pdu) << spelling;
    return result;
}

template <class Pdu = CVmPduBase>
void expectBytes(const auto& message, const std::string& spelling) {
    // The plus turns a one-byte type into an int, which prints as a number and not as a character.
    EXPECT_EQ(encoded<Pdu>(message), bytesOf(spelling)) << "type " << +message.type;
}

/// Of the messages whose texts and lists are all empty.
template <class Family>
void expectLengths(std::initializer_list<std::pair<uint16_t, uint32_t>> lengths) {
    for (const auto& [type, length] : lengths) {
        const WireKind& kind = *WirePdu<Family>::GetKinds().Find(type);
        // Some structs, such as CAlbUserPingCreateRequest, hold their type as a value, so make is
        // told which one to create. It returns a void*, so the same kind has to destroy the
        // message.
        void* message = kind.make(type);
        // An empty text or list still counts with its length field. Type 119 is 8 bytes: 2 for the
        // type, 4 for the node id and 2 for the length of the empty confId.
        EXPECT_EQ(sizeof(typename Family::Header) + wireLength({message, kind.walk}), length)
            << type;
        kind.destroy(message);
    }
}

TEST(ConferenceMessages, AllComeBackAsTheyWentAndFailWhereverTheyAreCut) {
    // The count catches a type that falls out of the table, which a loop over the table would not
    // notice.
    EXPECT_EQ(CVmPduBase::GetKinds().GetTypes().size(), 140u);
    // The roster is excepted because a cut one can still decode, as
    // ARosterKeepsTheEntriesThatItBrings shows.
    expectSoundFamily<ConferenceFamily>({CVmRosterNotifyRoom::type});
    expectSoundFamily<RoomModuleFamily>();
    expectSoundFamily<AvModuleFamily>();
    expectSoundFamily<LiveOnDemandFamily>();
    expectSoundFamily<UploadFamily>();
    expectSoundFamily<AlbFamily>();
}

TEST(ConferenceMessages, HaveTheLengthsThatThePeersExpect) {
    expectLengths<ConferenceFamily>(
        {{110, 62},  {111, 32},  {112, 15},  {113, 23},   {114, 16},   {115, 28},  {116, 22},
         {117, 22},  {119, 8},   {120, 16},  {124, 31},   {125, 10},   {210, 71},  {211, 24},
         {212, 18},  {214, 15},  {215, 19},  {216, 22},   {217, 22},   {218, 18},  {219, 18},
         {220, 12},  {222, 11},  {224, 14},  {226, 12},   {227, 14},   {228, 30},  {229, 16},
         {230, 20},  {231, 12},  {233, 10},  {234, 22},   {238, 22},   {239, 18},  {250, 18},
         {252, 14},  {254, 22},  {257, 14},  {310, 22},   {313, 20},   {1011, 14}, {1012, 30},
         {1013, 18}, {1014, 18}, {1015, 12}, {1016, 12},  {1018, 14},  {1020, 14}, {1021, 18},
         {1022, 22}, {1023, 10}, {1024, 23}, {1025, 14},  {1030, 11},  {1032, 18}, {1035, 24},
         {1040, 22}, {1043, 14}, {3010, 10}, {20210, 10}, {20211, 14}, {20212, 14}});
    expectLengths<RoomModuleFamily>(
        {{11, 6}, {30, 10}, {34, 27}, {35, 8}, {36, 6}, {37, 10}, {40, 12}, {46, 19}, {51, 10}});
    expectLengths<AvModuleFamily>({{13, 13}, {15, 7}, {17, 1}});
    expectLengths<LiveOnDemandFamily>({{2005, 14}, {2007, 8}, {2021, 8}, {2022, 14}});
    expectLengths<UploadFamily>(
        {{33, 24}, {34, 7}, {35, 1}, {36, 26}, {37, 9}, {38, 8}, {39, 7}, {40, 36}, {41, 36}});
    expectLengths<AlbFamily>(
        {{13569, 30}, {13570, 45}, {13571, 10}, {13572, 14}, {13577, 16}, {13578, 20}, {13573, 4}});
}

TEST(ConferenceMessages, SpellTheJoin) {
    // Unset members show up too: 64000000 after the flags comes from the message's own defaults,
    // and an empty ResourceItem has type 255 and all bits set in owner and value. The flags show
    // the byte order, 0x80000010 becoming 10000080.
    expectBytes(CVmSvrJoinConfRqst{.confId = "c",
                                   .confName = "n",
                                   .confPassword = "p",
                                   .siteId = 1,
                                   .confSeats = 2,
                                   .panelistSeats = 3,
                                   .userId = UserId{4},
                                   .ipOwner = 5,
                                   .serviceType = 6,
                                   .topServer = "t",
                                   .connectServer = "s",
                                   .startTime = 7,
                                   .endTime = 8,
                                   .confFlags = 0x80000010,
                                   .confResources = {channelA},
                                   .roomResources = {ResourceItem{}},
                                   .user = joe},
                "6E00 01 0100'c' 0100'n' 0100'p' 0100000000000000 02000000 03000000"
                "0400000000000000 05 06 0100't' 0100's' 07000000 08000000 10000080 64000000 0100"
                "0100" +
                    channelABytes + "0100 FF00 FFFFFFFF 0000 FFFFFFFF 0000  01" + joeBytes);
    // The counts of the two resource lists stand apart from their items: 0100 comes before the
    // room id and 0200 after the room channel, while the items follow the servers.
    expectBytes(CVmSvrJoinConfRspn{.result = 9,
                                   .nodeId = me,
                                   .leaveChannel = 2,
                                   .roomControlChannel = 3,
                                   .roomId = 4,
                                   .roomChannel = 5,
                                   .servers = {"h:1"},
                                   .confResources = {channelA},
                                   .roomResources = {channelA, channelA}},
                "6F00 09000000 01000000 02000000 03000000 0100 04000000 05000000 0200"
                "0100 0300'h:1'" +
                    channelABytes + channelABytes + channelABytes);
    expectBytes(CVmSvrBindDataChannRqst{.nodeId = me, .confId = "c"}, "7700 01000000 0100'c'");
    expectBytes(
        CVmSvrLeaveConfRspn{
            .srcId = me, .channel = 2, .value = 3, .result = 4, .flag = 5, .nodeId = NodeId{6}},
        "7100" + start + "03000000 04000000 05 06000000");
    expectBytes(CVmSvrMcuJoinChannRspn{.joinedChannel = 5, .channel = 7, .result = 1},
                "F34E 05000000 07000000 01000000");
}

TEST(ConferenceMessages, SpellRoomsAndSessions) {
    // The list has a count of two bytes, then for each entry one byte of action, 02 for Modify,
    // and the user.
    expectBytes(CVmRosterNotifyRoom{me, 2, {{UpdateAction::Modify, joe}}},
                "E700" + start + "0100 02" + joeBytes);
    expectBytes(
        CVmSvrRoomCreateSessNotify{
            me, 2, {{.svrId = 3, .rootSvrId = 4, .value = 5, .sessionType = 6}}},
        "E800" + start + "0100 03000000 04000000 05000000 0600");
    // The flag setOrRemove takes four bytes on the wire, and the last four bytes are a field that
    // is not set here.
    expectBytes(CVmSvrRoomToken_Rspn{.srcId = me,
                                     .channel = 2,
                                     .tokenName = "t",
                                     .desc = "d",
                                     .setOrRemove = true,
                                     .result = 3,
                                     .ownerId = NodeId{4}},
                "FF00" + start + "0100't' 0100'd' 01000000 03000000 04000000 00000000");
    expectBytes(
        CVmSvrRoomInviteTeleUser{
            .srcId = me, .channel = 2, .userId = UserId{3}, .userName = "n", .phoneNumber = "12"},
        "3601" + start + "0300000000000000 0100'n' 0200'12'");
    expectBytes(CVmSvrSessRegisterRspn{.srcId = me,
                                       .channel = 2,
                                       .userId = NodeId{3},
                                       .groupId = 4,
                                       .sessionType = 5,
                                       .result = 9,
                                       .resources = {channelA}},
                "F403" + start + "03000000 04000000 00000000 0500 09000000 0100" + channelABytes);
    // The data has no length before it and runs to the end of the package. The flags combine to
    // 0x4006, spelled 0640.
    expectBytes(CVmSvrSessAppData{me, 2, SendFlags::ModuleData | SendFlags::Xml,
                                  CDataPackage::Copy("<a/>")},
                "F703" + start + "0640 '<a/>'");
    expectBytes(CVmSvrSessSendCacheData{.userId = me,
                                        .fileHandle = 2,
                                        .blockId = 3,
                                        .offset = 4,
                                        .blockLength = 5,
                                        .data = CDataPackage::Copy("x")},
                "FE03 01000000 02000000 03000000 04000000 05000000 'x'");
    // With result 1 the x is not written; the message ends in the single byte 02 instead.
    expectBytes(CVmSvrRequestCacheDataRspn{.srcId = me,
                                           .channel = 2,
                                           .fileHandle = 3,
                                           .blockId = 4,
                                           .position = 5,
                                           .blockLength = 6,
                                           .result = 1,
                                           .data = CDataPackage::Copy("x")},
                "0404" + start + "03000000 04000000 05000000 06000000 01000000 02");
}

TEST(ConferenceMessages, SpellTheOtherFamilies) {
    expectBytes<CVmRoomModulePduBase>(
        CVmRoomModuleSequencePublish{
            .index = 1,
            .value1 = 2,
            .value2 = 3,
            .current = SequenceItem{.userId = me, .itemKey = "k", .itemData = "d", .itemType = 4}},
        "2000 01000000 02000000 03000000 0000 01000000 01000000 FFFFFFFF 0100'k' 0100'd' 04");
    // The count of this list takes four bytes, where the conference lists above use two, and the
    // flag at the end takes four as well.
    expectBytes<CVmRoomModulePduBase>(CVmRoomModuleCreateSequenceRqst{{{1, 2, 3, 4, true}}},
                                      "0B00 01000000 01000000 02000000 03000000 04000000 01000000");
    // The type is a single byte in this family. Width and height take two each: 640 is 0x0280 and
    // so 8002, 480 is 0x01E0 and so E001.
    expectBytes<CVmAvModulePduBase>(
        CVmAvModuleVideoParamForce{.channelId = 1, .width = 640, .height = 480, .packed = 0x20F},
        "0D 01000000 8002 E001 0F020000");
    expectBytes<CVmLiveOnDemandBase>(
        CVmLiveOnDemandLiveFile_extension{
            .operation = LodOperation::Stop, .timeStamp = 3, .url = "u"},
        "E607 0200 03000000 0100'u' 01000000");
    expectBytes<CVmLiveOnDemandBase>(
        CVmLiveOnDemandLiveFileRspnEx1{.totalTimeStamp = 1, .extension = 2, .startTimeStamp = 3},
        "DA07 00000000 FF00 01000000 02000000 03000000 0000");
    expectBytes<CUpLoadPduBase>(
        CUpLoadRequestExPdu{.siteId = 1,
                            .userId = UserId{2},
                            .fileName = "f",
                            .fileSize = 3,
                            .confId = "c",
                            .albAddress = "a",
                            .typed = true,
                            .uploadType = 0x8001,
                            .description = "d"},
        "28 0100000000000000 0200000000000000 0100'f' 03000000 0100'c' 0000 0100'a' 01 01800000"
        "0100'd'");
    expectBytes<CAlbPingBase>(
        CAlbUserPingCreateRequest{
            {1, "c", "n", "p", 2, UserId{3}, "i", 4, true}, 13575, "m", 5, 6, 7, false},
        "0735 0100000000000000 0100'c' 0100'n' 0100'p' 0200 0300000000000000 0100'i' 04 01"
        "0100'm' 05000000 06000000 07000000 00");
    expectBytes<CAlbPingBase>(CAlbPingResponseEx{{0, "c", "t"}, 13578, 1, "i", "s", "h", "o"},
                              "0A35 00000000 0100'c' 0100't' 0100 0100'i' 0100's' 0100'h' 0100'o'");
    // A result other than 0 ends the message here: 81 is 0x51, and the texts c and t are left out,
    // while result 0 in the message before is followed by them.
    expectBytes<CAlbPingBase>(CAlbPingResponse{81, "c", "t"}, "0335 51000000");

    using DocumentPdu = ModulePdu<pdu_file_handle, pdu_open_by_name>;
    // One byte, then the type in two: 0502 is 0x0205, that is 517, and 520 below becomes 0802.
    expectBytes<DocumentPdu>(pdu_file_handle{}, "01 0502 00000000");
    expectBytes<DocumentPdu>(pdu_open_by_name{520, UserId{1}, "u", "d"},
                             "01 0802 0100000000000000 0100'u' 0100'd'");
    // The first byte does not choose the message: 09 is read like the 01 that is written.
    EXPECT_TRUE(decoded<DocumentPdu>(bytesOf("09 0502 00000000")).As<pdu_file_handle>());
}

TEST(ConferenceMessages, FailWithTheCodesOfTheirFactories) {
    EXPECT_EQ(decodeResult<CVmPduBase>(""), 10011);
    EXPECT_EQ(decodeResult<CVmPduBase>("ED00" + start), 10011);
    EXPECT_EQ(decodeResult<CVmPduBase>("6E"), 10009);
    EXPECT_EQ(decodeResult<CVmPduBase>("7C00" + start), 10009);
    // What a cut message reports depends on its type: 124 above gives 10009, 111 gives 10001.
    EXPECT_EQ(decodeResult<CVmPduBase>("6F00"), 10001);
    EXPECT_EQ(decodeResult<CVmPduBase>("3D4E" + start + start + start + "FFFFFFFF"), 10001);
    // This gives code 0 and yet no message, as does an empty live on demand package below, so a
    // caller has to test the pdu as well as the code.
    EXPECT_EQ(decodeResult<CVmRoomModulePduBase>("0A00"), 0);
    // The count claims 0x7FFFFFFF entries and none follow, so decoding has to fail.
    EXPECT_EQ(decodeResult<CVmRoomModulePduBase>("0C00 FFFFFF7F"), 10009);
    EXPECT_EQ(decodeResult<CVmAvModulePduBase>("08"), 10011);
    EXPECT_EQ(decodeResult<CVmLiveOnDemandBase>(""), 0);
    EXPECT_EQ(decodeResult<CVmLiveOnDemandBase>("E607"), 10009);
    EXPECT_EQ(decodeResult<CVmLiveOnDemandBase>("D707"), 10001);
}

TEST(ConferenceMessages, ARosterKeepsTheEntriesThatItBrings) {
    const std::string three = "E700" + start + "0300";
    // Three entries are announced and two are whole. The third is missing altogether or breaks off
    // after its action and node id; in both cases the first two are kept.
    for (const char* rest : {"", "00 01000000"}) {
        const auto pdu =
            decoded<CVmPduBase>(bytesOf(three + "00" + joeBytes + "01" + joeBytes + rest));
        ASSERT_TRUE(pdu);
        EXPECT_THAT(pdu.As<CVmRosterNotifyRoom>()->entries,
                    testing::ElementsAre(RosterUpdateItem{UpdateAction::Add, joe},
                                         RosterUpdateItem{UpdateAction::Remove, joe}));
        // Without a single whole entry the same message fails.
        EXPECT_EQ(decodeResult<CVmPduBase>(three + rest), 10001);
    }
}

TEST(ConferenceMessages, ReadEachFlagByItsOwnRule) {
    // The flag holds 2 here and reads as false, while the same 2 in the token list below reads as
    // true, so one common rule for flags would break one of them.
    const auto answer =
        decoded<CVmPduBase>(bytesOf("FF00" + start + "0000 0000 02000000 00000000" + start));
    EXPECT_FALSE(answer.As<CVmSvrRoomToken_Rspn>()->setOrRemove);
    const auto list =
        decoded<CVmPduBase>(bytesOf("0001" + start + "0100 0000 0000 02000000 00000000"));
    EXPECT_TRUE(list.As<CVmSvrRoomTokenListNotify>()->tokens.at(0).set);
    // A flag with just its top bit set, 0x80000000, reads as false.
    const auto sequences =
        decoded<CVmRoomModulePduBase>(bytesOf("0C00 01000000" + start + start + "00000080"));
    EXPECT_FALSE(sequences.As<CVmRoomModuleCreateSequencenotify>()->infos.at(0).enabled);
    // The 32 zero bytes fill the fields before the flag, which is then the single byte 2.
    const auto connect = decoded<CVmPduBase>(bytesOf("334E") + std::string(32, '\0') + '\2');
    EXPECT_FALSE(connect.As<CVmMcuConnectRqstEx>()->flag);
}

TEST(ConferenceMessages, AJoinCutsALongNameBetweenCharacters) {
    CVmSvrJoinConfRqst join;
    join.SetUser({.name = std::string(2000, 'x')});
    EXPECT_EQ(join.user->name.size(), 1024u);
    // The limit is 1024 bytes. Each of the two characters takes three in UTF-8, so 1022 + 3 = 1025
    // would pass the limit and the name ends at 1022, not inside the character.
    join.SetUser({.name = std::string(1022, 'x') + "学生"});
    EXPECT_EQ(join.user->name, std::string(1022, 'x'));
}

} // namespace
