/*
 * A conference client for tests: calls go out through `meeting` and its sessions, and what the
 * sink callbacks bring is kept in public members for the test to read. When a session is
 * announced, it is stored under its type and registered with a Session object as both of its
 * sinks, which from then on fills from its own callbacks. Nothing here locks, so a test has to
 * read the members on the thread that delivers the callbacks.
 */
#pragma once

#include <functional>
#include <map>

#include "kit/conference/meeting/IMeeting.h"

/// Somebody's conference client, which takes part in every session and keeps what it hears.
class Participant : private IMeetingSink {
public:
    static constexpr const char* confId = "class 1";
    static constexpr uint32_t organizer = 1, attendee = 8;

    struct Session : IMeetingSessionSink, IFileBlockSink {
        // When the participant goes, this runs after DestroyMeeting, because members are destroyed
        // after the destructor's body. An entry that was only looked up and never announced has no
        // session to detach.
        ~Session() override {
            if (session) session->Detach();
        }

        // Answers 0 for a name that isn't among the resources, which is so for every name until
        // the registration is confirmed.
        uint32_t channel(std::string_view name = "GEN_SESS_DEF_CHANN_A") const {
            const auto found = resources.find(std::string(name));
            return found == resources.end() ? 0 : found->second.value;
        }
        int sendToAll(std::string_view bytes, bool toMeToo = false) {
            return session->SendData(channel(), SendFlags::Command, bytes, toMeToo);
        }
        // Goes to the root server's group and not to a channel, so it needs no resource to be
        // known.
        int ask(std::string_view bytes) {
            return session->SendToGroup(IMeetingSession::Group::RootServer, SendFlags::Command,
                                        bytes, false);
        }
        // Leaves `resources` as it is; the change shows there only when OnUpdateResource reports
        // it.
        int update(UpdateAction action, const MeetingResource& resource) {
            return session->UpdateResource({{action, resource}});
        }

        void OnRegisterConfirm(int, const std::vector<MeetingResource>& list,
                               IFileBlock* files) override {
            // The list is complete, so it replaces what an earlier registration left. The result
            // isn't looked at: `fileBlock` alone tells whether the session counts as registered.
            resources.clear();
            for (const MeetingResource& each : list) resources[each.description] = each;
            fileBlock = files;
        }
        void OnUnRegister(int) override { fileBlock = nullptr; }
        void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) override {
            // Every action but Remove adds or overwrites. After an update of "A" with the value 5,
            // channel("A") gives 5, and after its removal 0.
            for (const auto& [action, resource] : updates) {
                if (action == UpdateAction::Remove) resources.erase(resource.description);
                else resources[resource.description] = resource;
            }
        }
        void OnSessionData(SendFlags, UserId, std::string_view bytes) override {
            forMe.emplace_back(bytes);
        }
        void OnUserData(SendFlags, UserId sender, uint32_t, std::string_view bytes) override {
            // Set before the callback, so that `onData` can already read who sent the bytes.
            lastSender = sender;
            if (onData) onData();
            else heard.emplace_back(bytes);
        }
        void OnSetUserData(const std::string& key, const std::string& value) override {
            data[key] = value;
        }
        void OnSetUserData(const std::string&, int64_t) override {}
        void OnTokenResponse(int result, const MeetingToken&) override {
            tokenResults.push_back(result);
        }
        void OnTokenListNotify(UserId owner, const MeetingToken& token) override {
            // A token that was given up keeps its entry with an empty owner, and so differs from
            // one that was never reported, which has none.
            tokenOwners[token.name] = token.set ? owner : UserId{};
        }
        void OnChannelSubscribe(bool noSubscriber, uint32_t) override {
            // The flag is turned round: true in the list means that somebody subscribes.
            watched.push_back(!noSubscriber);
        }
        // Keeps the start of the range only; its second number is dropped.
        void OnAllocFileHandle(uint32_t first, uint32_t) override { fileHandle = first; }
        void OnSendCacheData(FileBlockId, int) override {}
        void OnRequestCacheData(FileBlockId block, const SharedBytes& bytes) override {
            // Copies the bytes, so they stay readable after the callback. A block that comes again
            // replaces the earlier one.
            blocks[block] = *bytes;
        }

        CSmartPointerT<IMeetingSession> session;
        IFileBlock* fileBlock = nullptr; // while registered
        std::map<std::string, MeetingResource> resources;
        std::vector<std::string> heard, forMe;
        std::function<void()> onData; // in place of keeping it
        UserId lastSender{};
        std::map<std::string, std::string> data;
        std::vector<int> tokenResults;
        std::map<std::string, UserId> tokenOwners;
        std::vector<bool> watched;
        uint32_t fileHandle = 0;
        std::map<FileBlockId, std::string> blocks;
    };

    /// Without the ping, the address is the conference server's.
    Participant(uint64_t user, uint32_t ownRole, const std::string& address, bool ping = true)
        : id{user}, role(ownRole), meeting(CreateMeeting(false, ping)) {
        // Hands out `this` in the constructor's body, when all members are built, so a callback
        // during Init would already find them.
        meeting->Init({.confId = confId, .userId = id, .albAddress = address}, {},
                      {.userId = id, .name = "user " + std::to_string(user)}, this);
    }
    ~Participant() override { DestroyMeeting(meeting); }

    int join(bool invisible = false) { return meeting->Join(role, invisible); }
    // The lookup creates the entry if there is none, with a null `fileBlock`, so the answer is
    // false before the announcement. It turns false again when that session is unregistered.
    bool isIn() { return sessions[20].fileBlock; } // the last one to be announced
    Session& operator[](uint16_t type) { return sessions[type]; }

    const UserId id;
    const uint32_t role;
    IMeeting* const meeting;
    // A map keeps its elements in place when others are added, and the sessions hold pointers to
    // them as their sinks. A container that moves its elements would break that.
    std::map<uint16_t, Session> sessions;
    std::vector<int> joins, leaves; // their results
    std::map<UserId, MeetingUserInfo> roster;
    std::map<std::string, std::string> data;
    std::vector<std::string> heard; // in the room itself
    std::string settings;
    uint32_t published = 0;
    bool ejected = false;

private:
    void OnJoinConfirm(int result, const std::vector<MeetingResource>&) override {
        joins.push_back(result);
    }
    // Leaving by one's own wish and being told to leave end up in the same list, so `leaves`
    // doesn't tell them apart.
    void OnLeaveConfirm(int reason) override { OnLeaveIndication(reason); }
    void OnLeaveIndication(int reason) override {
        leaves.push_back(reason);
        // Only the roster starts afresh; sessions, data and what was heard stay for the test to
        // look at.
        roster.clear();
    }
    bool HasSay(UserId, UserId) const override { return true; }
    void OnRoster(const std::vector<RosterUpdateItem>& changes) override {
        // Items that aren't removals replace the user's whole record, including a role or status
        // that was set on its own before.
        for (const auto& [action, user] : changes) {
            if (action == UpdateAction::Remove) roster.erase(user.userId);
            else roster[user.userId] = user;
        }
    }
    void OnSessionIndication(uint16_t type, IMeetingSession* session, bool) override {
        // Stored before Register, so a callback that came from within it could already use the
        // session. A type that is announced again goes on with the same record, and what it heard
        // before is still there.
        sessions[type].session = session;
        session->Register(&sessions[type], &sessions[type]);
    }
    void OnUserRole(UserChange<UserId> change, uint32_t role) override {
        // A user who isn't in the roster yet gets an entry with nothing but the role, and so
        // counts in its size. OnStatus does the same.
        roster[change.user].role = role;
    }
    void OnStatus(UserChange<UserId> change, uint32_t status) override {
        roster[change.user].status = status;
    }
    // Once true it stays so. For a participant with id 8, the ejection of user 1 changes nothing
    // and that of user 8 sets it.
    void OnEjectUser(UserChange<UserId> change) override { ejected |= change.user == id; }
    void OnPublish(uint32_t state, UserId) override { published = state; }
    void OnSetUserData(const std::string& key, const std::string& value) override {
        data[key] = value;
    }
    void OnUnicast(SendFlags, UserId, std::string_view bytes) override {
        // Shares one list with broadcasts, in the order of arrival and without the sender.
        heard.emplace_back(bytes);
    }
    void OnBroadcastData(SendFlags, UserId, uint32_t, std::string_view bytes) override {
        heard.emplace_back(bytes);
    }
    // Only the latest text is kept.
    void OnBroadConfig(const std::string& text, bool) override { settings = text; }

    // From here on the notices leave no trace in the members, so a test that needs one has to have
    // it stored first.
    void OnUpdateRoomData(const std::vector<MeetingResourceUpdate>&) override {}
    void OnUserPriviledge(UserChange<UserId>, uint64_t) override {}
    void OnOrder(UserChange<UserId>, uint64_t) override {}
    void OnEjectUserEx(UserChange<UserId>, uint32_t) override {}
    void OnRoomLock(UserId, bool) override {}
    void OnRecord(uint32_t, UserId, const std::string&, const std::string&) override {}
    void OnSetUserData(const std::string&, int64_t) override {}
    void OnTokenResponse(int, const MeetingToken&) override {}
    void OnTokenListNotify(UserId, const MeetingToken&) override {}
    void OnBroadMsgEx(const std::string&) override {}
    void OnNetworkReport(int) override {}
    void OnTelSysStatus(bool) override {}
    void OnTelCallStatus(const std::string&, uint32_t, uint32_t) override {}
};
