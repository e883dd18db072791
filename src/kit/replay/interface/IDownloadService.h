#pragma once

#include <string>

/// Hears about a download every five seconds, on the main thread. Every call may stop or destroy
/// the download.
class IDownloadSink {
public:
    enum Status { Started = 1, Finished = 2, Failed = 3 };

    virtual ~IDownloadSink() = default;
    virtual void OnStatus(const std::string& recordId, int status) = 0;
    virtual void OnProcess(const std::string& recordId, int percent) = 0;
};

/// Brings one record after the other to the disk.
class IDownloadService {
public:
    virtual ~IDownloadService() = default;

    /// The record goes into the folder of the save file, which is its index and is there only when
    /// all is. What an earlier download has left in the folder is continued.
    virtual int Downlod(const std::string& url, const std::string& saveFile,
                        const std::string& recordId, IDownloadSink* sink) = 0;
    virtual int Stop() = 0;
};
