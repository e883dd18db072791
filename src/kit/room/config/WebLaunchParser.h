#pragma once

#include "kit/base/http/IHttpGetFile.h"
#include "kit/room/web/CWebServiceAccess.h"

class RoutineCore;

/// Turns a launch text, or the code that leads to one, into launch data. A launch ends in the
/// routine's OnWebLaunch or, when this version of the application isn't served, in NotifyUpgrade.
class WebLaunchParser final : IWebServiceAccessSink, IHttpGetFileSink {
public:
    explicit WebLaunchParser(RoutineCore& routine) : routine_(routine) {}
    ~WebLaunchParser() override { StopDownload(); }

    /// False, and nothing follows, when the code lacks a field or the request can't be made.
    bool ParseWithLaunchCode(const std::string& code);
    void ParseWithINI(const std::string& launchText);

private:
    void OnPostMessageResult(int result, const std::string& tag,
                             const std::string& answer) override;
    void OnDownloadResult(int result, IHttpGetFile* getter) override;

    void Fail(const std::string& reason = "Error!");
    void StopDownload();
    bool IsOnPhone();

    RoutineCore& routine_;
    CWebServiceAccess service_;
    CSmartPointerT<IHttpGetFile> getter_; // of the upgrade description
    std::string launchText_;              // while the description is on its way
};
