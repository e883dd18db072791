#include "kit/media/video/CVmVideoCaptureMgr.h"

#include "kit/base/core/CLogWrapper.h"

bool CVmVideoCaptureMgr::StartCapture(const CDevice* camera, IVideoDataSink* sink,
                                      const VideoCaptureParam& param, int cropMode) {
    if (!camera || camera->GetGuid().empty() || camera->GetType() != AV_DEVICE_TYPE_CAMERA)
        return false;
    logInfo(" CVmVideoCaptureMgr::StartCapture(", camera->GetGuid(), ",", param.Width, ",",
            param.Height, ")");

    std::unique_ptr<CaptureSink>& capture = cameras_[camera];
    const bool isNew = !capture;
    if (isNew) capture = std::make_unique<CaptureSink>(camera->GetGuid(), makeOperate_(), cropMode);
    capture->AddExternalSink(sink);
    const bool changed = capture->UpdateParam(param);
    if ((!isNew && !changed) || capture->StartCamera()) return true;

    logError(" CVmVideoCaptureMgr::StartCapture(", camera->GetGuid(),
             isNew ? " ) failed(222)." : " ) failed(111).");
    cameras_.erase(camera);
    return false;
}

void CVmVideoCaptureMgr::Stop(const CDevice* camera, IVideoDataSink* sink) {
    const auto found = cameras_.find(camera);
    if (found == cameras_.end()) return;
    logInfo(" CVmVideoCaptureMgr::Stop(", camera->GetGuid(), ")");
    if (found->second->RemoveExternalSink(sink) == 0) cameras_.erase(found);
}

void CVmVideoCaptureMgr::SetCropMode(const CDevice* camera, int mode) {
    if (const auto found = cameras_.find(camera); found != cameras_.end())
        found->second->SetCropMode(mode);
}
