/*
 * Shows one question through an AnswerThread and supplies the picture for an answer. A tap on the
 * camera opens the image picker with this controller as its receiver; the chosen image is
 * uploaded, and the resulting address goes back to the thread.
 */
#include "course/questions/LXAskDetailViewController.h"

#include "api/misc/LXUploadPicCommand.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "course/questions/AnswerThread.h"
#include "platform/core/Text.h"

void LXAskDetailViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("答疑详情");
    thread_ = view()->add<AnswerThread>(view(), aid_);
    thread_->onPickPicture = [this] {
        LXImagePickerManager::defaultManager().setMyViewController(this);
        LXImagePickerManager::defaultManager().showInView();
    };
}

// Needs viewDidLoad() to have run, since thread_ is null before it.
void LXAskDetailViewController::load() { thread_->getAskDetail(); }

/// The student waits for the upload, so no answer is sent without its picture.
void LXAskDetailViewController::selectWithImage(const ui::Image& image) {
    // Holding the page keeps this and thread_ valid until the reply arrives. The answer is taken
    // now, so the picture reaches the one it was picked for.
    const auto uploaded = [this, page = shared_from_this(), image, answer = thread_->answer()](
                              auto* output, bool failed) {
        if (failed) return toastFailure(output);
        const auto url = output->res["url"].toString();
        // A reply without an address counts as a failed upload, and the answer stays as it was.
        if (platform::isBlank(url)) ui::toast("图片上传失败");
        else thread_->updateContent(image, url, answer);
    };
    LXUploadPicCommand().startPostUploadPictureWith(image.jpeg(1), "2",
                                                    {forStudent(uploaded), busy(this)});
}
