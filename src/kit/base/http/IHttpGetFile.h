#pragma once

#include <string>

#include "kit/base/core/CDataPackage.h"
#include "kit/base/core/CReferenceControlT.h"

class IHttpGetFile;

class IHttpGetFileSink {
public:
    virtual ~IHttpGetFileSink() = default;

    /// Told once for each download. RESULT_OK: all of it is there.
    virtual void OnDownloadResult(int result, IHttpGetFile* getter) = 0;
    virtual void OnDownloadProgress(int /*percent*/, IHttpGetFile* /*getter*/) {}
};

/// Downloads one address after the other, on the thread that starts it.
class IHttpGetFile : public IReferenceControl {
public:
    /// Goes on where an earlier download into the file has stopped. Without a file the data stays
    /// in memory. While another download runs, this one waits for it.
    /// `keepRetrying`: a server that can't be reached is tried again every second;
    /// `restartOn404`: so is one that doesn't have the file yet.
    [[gnu::warn_unused_result]] virtual int Download(const std::string& url, IHttpGetFileSink* sink,
                                                     const std::string& saveFile, bool keepRetrying,
                                                     bool restartOn404) = 0;

    /// Prefers the second address and takes the first when that one can't be reached.
    [[gnu::warn_unused_result]] virtual int DownloadViaProxy(
        const std::string& url, const std::string& proxyUrl, IHttpGetFileSink* sink,
        const std::string& saveFile, bool keepRetrying, bool restartOn404) = 0;

    virtual int GetProgress() const = 0; // percent
    /// Ends the present download without a word and deletes what came of it.
    virtual int Stop() = 0;

    virtual CDataPackage* GetMemoryData() = 0; // null when there is a file
    virtual std::string GetUrlText(bool whole) const = 0;
    virtual std::string GetSaveFile() const = 0;
};

CSmartPointerT<IHttpGetFile> CreateHttpGetFile();
