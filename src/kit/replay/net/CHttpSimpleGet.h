#pragma once

#include <string>

#include "kit/base/core/CReferenceControlT.h"
#include "kit/base/core/TimeValue.h"

class CHttpSimpleGet;

struct RemoteFile {
    std::string url;
    std::string path;     // where it is kept; empty for a name that can't be a file's
    bool isPlain = false; // the file may be any text, not only a record's
};

/// What has become of a request.
enum class Fetched {
    Whole,   // the file is complete
    Part,    // more of it is there than before
    Nothing, // the connection is broken
    Unfit,   // a busy server has answered, or a network that wants a login first
    Empty,   // the file has nothing in it, as only a plain text may
    Refused, // access is denied, to this user or to all who haven't logged in to the network
    Missing, // the service itself says that there is no such file
    Changed, // what the file held was of an older version, and is gone
    NoRoom   // on the disk
};

/// The file is not to be had.
constexpr bool isLost(Fetched what) { return what == Fetched::Missing || what == Fetched::Refused; }

class IHttpSimpleGetSink {
public:
    virtual ~IHttpSimpleGetSink() = default;
    /// May use the getter anew or destroy it.
    virtual void OnEnd(Fetched what, CHttpSimpleGet& getter) = 0;
};

/// Brings one resource after the other into a file, each with one request for what the file doesn't
/// hold yet. The work is done on the network thread; the sink is called on the one that called
/// Init.
class CHttpSimpleGet {
public:
    CHttpSimpleGet();
    ~CHttpSimpleGet();

    /// Starts a request, in place of one that is under way.
    void Init(const RemoteFile& file, IHttpSimpleGetSink* sink);
    /// Ends a request without a call, and says whether it has brought anything. The file doesn't
    /// change any more when this returns.
    bool Destroy();

    bool IsBusy() const { return bool(transfer_); }
    const std::string& GetSaveFile() const { return m_strSaveFile; }
    /// For how long nothing has come.
    CTimeValueWrapper GetSilence() const;

private:
    class CTransfer;

    CSmartPointerT<CTransfer> transfer_;
    IHttpSimpleGetSink* m_pSink = nullptr;
    std::string m_strSaveFile;
};

/// Removes the file, and what is noted beside one that isn't whole.
void removeFetched(const std::string& saveFile);

/// How much is here of a file that isn't whole yet; 0 while its length is unknown.
int percentOfFile(const std::string& saveFile);
