/*
 * Opens and closes my camera and ties its capture to a video channel. OpenCamera only asks for a
 * channel; StartCamera takes the one that comes and runs the engine on it, and SendVideoData then
 * passes the engine's output there. request_ tells what has become of the question, and myChannel_
 * is nonzero while the camera holds a channel. CloseCamera may come before the answer, during the
 * engine's start or after it.
 */
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/video/ModuleVideo.h"

namespace {

constexpr const char* widthKey = "save.video.width";
constexpr const char* heightKey = "save.video.height";
constexpr const char* frameRateKey = "save.video.fps";

} // namespace

bool ModuleVideo::OpenCamera() {
    logInfo("ModuleVideo::OpenCamera this=", this);
    if (!IsReady()) {
        logInfo("ModuleVideo::OpenCamera, session not ready, wait for session join this=", this);
        openAfterRegister_ = true;
        return true;
    }
    if (!cameraAvailable_) {
        logInfo("ModuleVideo::OpenCamera, no camera, return false this=", this);
        return false;
    }
    if (request_ == Request::Opening || myChannel_ != 0) return false;

    const UserId me = routine_.Me().id;
    // A withdrawn request is still unanswered, so opening again takes the withdrawal back instead
    // of asking for a second channel.
    const bool asked =
        request_ == Request::Withdrawn || AddChannel("VIDEO_" + std::to_string(toNumber(me)), me);
    if (asked) request_ = Request::Opening;
    return asked;
}

bool ModuleVideo::CloseCamera() {
    logInfo("ModuleVideo::CloseCamera this=", this);
    openAfterRegister_ = cameraInterrupted_ = false;
    if (request_ == Request::Resuming) request_ = Request::None;
    // The channel may still come, so the request is only marked, and StartCamera removes the
    // channel on arrival.
    if (request_ == Request::Opening) request_ = Request::Withdrawn;
    if (myChannel_ != 0) RemoveChannel(myChannel_);
    StopCamera();
    return true;
}

bool ModuleVideo::StartCamera(uint32_t channel) {
    const Request request = std::exchange(request_, Request::None);
    if (request == Request::Withdrawn) {
        RemoveChannel(channel);
        return false;
    }

    uint32_t width = 320;
    uint32_t height = 240;
    uint32_t frameRate = 15;
    routine_.SettingQueryNumber(widthKey, width);
    routine_.SettingQueryNumber(heightKey, height);
    routine_.SettingQueryNumber(frameRateKey, frameRate);
    // A stored width of 352 goes past both limits, with its height. Otherwise each side is cut on
    // its own: 640 x 480 under limits of 320 and 480 becomes 320 x 480.
    if (width != 352) { // the smallest size that a phone's camera has
        width = std::min<uint32_t>(width, feature_.maxWidth);
        height = std::min<uint32_t>(height, feature_.maxHeight);
    }
    frameRate = std::min<uint32_t>(frameRate, feature_.maxFps);

    myChannel_ = channel;
    starting_ = true;
    const bool started = engine_.StartCapture(static_cast<int>(width), static_cast<int>(height),
                                              static_cast<int>(frameRate), feature_.algorithm);
    starting_ = false;
    if (started && myChannel_ != 0) return true;
    if (started) engine_.StopCapture(); // a sink has closed it meanwhile
    // A channel that is still mine means that the start has failed. If it is 0, CloseCamera or
    // CAMERA_STOPPED has removed it already.
    const bool isKept = std::exchange(myChannel_, 0) != 0;
    if (isKept) RemoveChannel(channel);
    return false;
}

void ModuleVideo::StopCamera() {
    // Cleared before the stop, so that a CAMERA_STOPPED coming out of StopCapture finds no channel
    // to remove again. During the start only this is done, and StartCamera stops the capture
    // afterwards.
    const bool wasOpen = std::exchange(myChannel_, 0) != 0;
    if (wasOpen && !starting_) engine_.StopCapture();
}

int ModuleVideo::SendVideoData(uint8_t type, std::string_view bytes) {
    return myChannel_ == 0 ? RESULT_OK : SendData(myChannel_, SendFlags{type}, bytes);
}

void ModuleVideo::WhenCameraStatus(uint16_t status) {
    switch (status) {
        case CAMERA_AVAILABLE:
            cameraAvailable_ = true;
            return routine_.OnCameraAvailable(true);
        case CAMERA_NONE:
            cameraAvailable_ = false;
            if (IsReady()) CloseCamera();
            routine_.OnCameraInactivated();
            return routine_.OnCameraAvailable(false);
        case CAMERA_STARTED:
            return routine_.OnCameraActivated();
        case CAMERA_STOPPED:
            if (myChannel_ != 0) RemoveChannel(std::exchange(myChannel_, 0));
            return routine_.OnCameraInactivated();
        default:
            return;
    }
}

void ModuleVideo::SaveCaptureParam(int width, int height, int frameRate) {
    routine_.SettingSaveNumber(widthKey, width);
    routine_.SettingSaveNumber(heightKey, height);
    routine_.SettingSaveNumber(frameRateKey, frameRate);
}

void ModuleVideo::SetLogo(const std::string& png) {
    logo_ = png;
    routine_.SettingSave("video.logo.data.png", png);
    if (IsReady()) engine_.SetLogo(logo_);
}

void ModuleVideo::OnChannelSubscribe(bool noSubscriber, uint32_t channel) {
    // A new subscriber can't decode the stream before a key frame and its parameter sets.
    if (!noSubscriber && channel == myChannel_) RequestKeyFrame(true);
}
