#pragma once

#include <cstdint>
#include <string>

enum class UploadStatus { Failed = -1, Running = 1, Finished = 2 };

class IUploadServiceSink {
public:
    virtual ~IUploadServiceSink() = default;

    /// Every file that isn't cancelled ends with Failed (0 %) or Finished (100 %).
    virtual void OnUploadStatus(const std::string& path, UploadStatus status, uint32_t percent) = 0;
};

/// Hands local files to the upload node of the service, one after the other.
class IUploadService {
public:
    virtual ~IUploadService() = default;

    virtual int Upload(const std::string& path, uint32_t uploadType, bool urgent,
                       const std::string& description) = 0;
    /// Stops the running upload of the file, or takes it off the queue. The sink isn't told.
    virtual int Cancel(const std::string& path) = 0;
};
