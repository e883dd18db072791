#pragma once

#include <QString>
#include <functional>

/// Collects the output and the crashes of the application in the folder "Diagnosis", and sends
/// them to the site of a class that asks for them.
class OVDiagnosisInfo {
public:
    static OVDiagnosisInfo& shareInstance();

    /// Archives what earlier runs left in the folder, and from now on writes standard output,
    /// standard error and crashes into it. Only the first call counts.
    void redirectNSlogToDocumentFolder();
    bool isLogOpened() const { return isLogOpened_; }

    /// Packs the files of the last three days in the background, uploads them, and then tells the
    /// site whose they are.
    void ReportDiagonse() { packAndUpload(true); }
    void activeGetLog() { packAndUpload(false); } // with the device information that is there
    void uploadDiagnosisInfo();                   // the archive that was packed last, if any
    /// Called at the end of each upload, with whether it arrived.
    std::function<void(bool)> upLoadResult;

private:
    void packAndUpload(bool withFreshDeviceInfo);
    void upload(const QString& fileName, const QByteArray& fileData);
    void postXmlInforToWebApiUrl(const QString& fileName);

    bool isLogOpened_ = false;
};
