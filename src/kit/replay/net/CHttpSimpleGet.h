#pragma once

#include <string>

#include "kit/base/core/CReferenceControlT.h"

class CHttpSimpleGet;

/// Whether the service has said that there is no such file. A server that is busy, or one on the
/// way that can't reach it, says nothing of that.
bool isRefusal(int httpStatus);

/// Every call may use the getter anew or destroy it.
class IHttpSimpleGetSink {
public:
    virtual ~IHttpSimpleGetSink() = default;
    /// Data follows, or the request has ended without any. Comes again when the data that follows
    /// is of a changed resource.
    virtual void OnInit(int result, CHttpSimpleGet& getter) = 0;
    /// The whole body is in the file, or never will be.
    virtual void OnEnd(int result, CHttpSimpleGet& getter) = 0;
};

/// Brings one resource after the other into a file, and goes on where a connection broke or fell
/// silent, from the start if the resource was changed meanwhile. The work is done on the network
/// thread; the sink is called on the one that called Init.
class CHttpSimpleGet {
public:
    CHttpSimpleGet();
    ~CHttpSimpleGet();

    /// When forced, a server that can't be reached is tried without end. With `append` the bytes
    /// that the file holds are taken for the start of the resource.
    [[nodiscard]] int Init(const std::string& url, const std::string& saveFile,
                           IHttpSimpleGetSink* sink, bool force, bool append);
    /// Ends a request without a call. The file doesn't change any more when this returns.
    void Destroy();

    bool IsBusy() const { return bool(transfer_); }
    const std::string& GetSaveFile() const { return m_strSaveFile; }
    /// Of the last answer, in a call of the sink.
    int GetStatus() const { return m_nStatus; }
    /// The same: whether what the file had held was of an older version.
    bool HasChanged() const { return changed_; }
    /// Of the whole resource; 0 while its length is unknown.
    int GetPercent() const;

private:
    class CTransfer;

    CSmartPointerT<CTransfer> transfer_;
    IHttpSimpleGetSink* m_pSink = nullptr;
    std::string m_strSaveFile;
    int m_nStatus = 0;
    bool changed_ = false;
};
