/*
 * Declares the client of the red-packet service, a counted object that is its own HTTP sink. Ask
 * and OnRequestEnd are the two ends of a request and share request_, pending_ and id_, which have
 * room for one request at a time.
 */
#pragma once

#include "kit/base/http/IHttpRequest.h"
#include "kit/conference/hongbao/IHongBao.h"

/// Who asks the red-packet service, and in which class.
struct HongbaoIdentity {
    std::string confId{};
    uint64_t siteId = 0;
    UserId userId{};
    // This and albAddress are sent just with the creation of a packet.
    uint32_t serviceType = 0;
    std::string albAddress{};
    std::string userName{};
};

class CHongbaoImp final : public CReferenceControlT<IHongBao>, private IHttpRequestSink {
public:
    CHongbaoImp(std::string baseUrl, HongbaoIdentity identity, IHongBaoSink* sink);

    /// The sink hears nothing more, whoever still holds this.
    void Detach() { sink_ = nullptr; }

    int QueryBalance() override;
    int CreateHongbao(uint32_t sum, uint32_t count, uint32_t timeLimit, bool type,
                      const std::string& comment, std::string& id) override;
    int CreateHongbaoToUser(uint32_t sum, uint32_t timeLimit, UserId toUser,
                            const std::string& toUserName, const std::string& comment,
                            std::string& id) override;
    int GrabHongbao(const std::string& id) override;
    int QueryHongbaoGrabLog(const std::string& id) override;
    int QueryHongbaoList() override;
    int QuerySelfGrabList() override;

private:
    // None means free to ask; the other values tell OnRequestEnd which callback the answer belongs
    // to.
    enum class Request { None, Balance, Create, Grab, GrabLog, List, OwnGrabs };

    int Create(const std::string& terms, const std::string& comment, std::string& id);
    int Ask(Request request, const std::string& query, const std::string& id = {});
    std::string ConfFields() const;
    std::string UserFields() const;

    void OnRequestEnd(int result, IHttpRequest* request, CDataPackage& data) override;

    std::string baseUrl_;
    const HongbaoIdentity me_;
    // Not owned. It is null after Detach, and an answer that arrives then still frees pending_.
    IHongBaoSink* sink_;
    // Kept after the answer, until the next Ask replaces it.
    CSmartPointerT<IHttpRequest> request_;
    Request pending_ = Request::None;
    std::string id_; // of the red packet that the pending request is about
};
