/*
 * Turns the reader's packages into calls of the sink. OnPackage_i goes through a list in order and
 * gives each package to the handler of its type. Sound is decoded on the spot; frames go to
 * video_, whose pictures ShowPicture passes on, or are converted and sent undecoded, depending on
 * the raw type. Since a sink call may stop, seek or play anew, the loops compare run_ before they
 * go on. lacksPage_ and lacksPicture_ carry over from one package to the next.
 */
#include <cstdlib>
#include <filesystem>

#include "kit/base/core/Xml.h"
#include "kit/base/files/DirectoryTree.h"
#include "kit/base/files/WholeFile.h"
#include "kit/replay/player/COfflinePlay.h"

namespace {

constexpr int undecoded = 255; // a video raw type

} // namespace

bool COfflinePlay::OnPackage_i(PackageList packages, bool show) {
    const unsigned run = run_;
    // An empty list means that the reader has run dry. Lists of 0, 0, 3 and 2 packages lead to
    // OnBuffer(true), OnBuffer(true), OnBuffer(false) and no call.
    const bool wasBuffering = std::exchange(buffering_, packages.empty());
    if (buffering_ || wasBuffering) sink_->OnBuffer(buffering_);

    // Of the pictures that come together, the last belongs to the moment.
    const auto lastFrame = std::ranges::find_if(packages.rbegin(), packages.rend(),
                                                [](const auto& one) { return one.IsFrame(); });
    for (auto package = packages.begin(); package != packages.end() && run == run_; ++package) {
        if (package->type == MediaPackage::Data) {
            if (show && package->item) HandleData(std::move(*package));
        } else if (package->type == MediaPackage::Audio) {
            // The old picture is cleared only when sound comes in a list without frames, as a
            // frame in it would settle the matter itself.
            if (lacksPicture_ && lastFrame == packages.rend()) ClearPicture();
            if (show && run == run_) HandleAudio(*package);
        } else {
            // base() points one behind the frame that was found: with the last frame at index 2 it
            // is index 3, so only package 2 is shown. Without frames it is begin(), which package
            // + 1 never equals.
            HandleVideo(std::move(*package), package + 1 == lastFrame.base());
        }
    }
    return run == run_;
}

/// The parts of a record may overlap. Times that only waver are no overlap.
bool COfflinePlay::WasHeard(uint32_t timestamp) {
    constexpr uint32_t wavering = 100;
    // With heard_ at 5000, 4950 still plays, as 5050 is not below it, but 4800 is a repeat. From
    // then on the tolerance is gone: 4960 is dropped too, and sound returns at 5000.
    repeats_ = timestamp + (repeats_ ? 0 : wavering) < heard_;
    heard_ = std::max(heard_, timestamp);
    return repeats_;
}

void COfflinePlay::HandleAudio(const MediaPackage& package) {
    if (WasHeard(package.timestamp)) return;
    const auto decoder = audioDecoder_;
    const auto tempo = tempo_;
    // Sound that wavers back within the tolerance is reported at the highest time so far.
    position_ = std::max(position_, package.timestamp);
    const uint32_t time = position_;
    DecodedSound sound;
    if (decoder->Decode(asBytes(package.data), sound) != RESULT_OK || sound.pcm.empty()) return;
    if (!tempo) return sink_->OnAudio(time, sound.pcm, sound.level);

    tempo->Put(sound.pcm);
    const unsigned run = run_;
    // One package may yield several pieces or none; each gets the time and level of the package
    // just put in.
    for (Bytes pcm; run == run_ && !(pcm = tempo->Take()).empty();)
        sink_->OnAudio(time, pcm, sound.level);
}

void COfflinePlay::HandleVideo(MediaPackage package, bool show) {
    const bool raw = environment_.videoRawType == undecoded;
    const bool key = package.type == MediaPackage::KeyFrame;
    position_ = std::max(position_, package.timestamp);
    if (package.IsFrame()) lacksPicture_ = package.IsNoPicture();
    // Taken even while the video is closed, so that the cached frames can be decoded when it opens
    // again.
    if (package.type == MediaPackage::AvcConfiguration) {
        if (raw) HandleRawVideo(CFlvToH264::Configuration, package.data);
        else video_.Configure(std::move(package.data));
    } else if (m_bNoVideo) {
        // What follows a key frame doesn't need the frames before it, so the cache restarts there
        // and stays as short as one group.
        if (key) frameCache_.clear();
        frameCache_.push_back(std::move(package));
    } else if (package.IsNoPicture()) {
        return;
    } else if (raw) {
        HandleRawVideo(key ? CFlvToH264::FrameWithParameters : CFlvToH264::FrameAlone,
                       package.data);
    } else {
        video_.Decode(std::move(package.data), key, show);
    }
}

void COfflinePlay::HandleRawVideo(CFlvToH264::Mode mode, const std::string& data) {
    // A copy, as a seek from inside the call converts further frames.
    const std::string units(asText(startCodes_.Convert(mode, asBytes(data))));
    if (!units.empty()) sink_->OnVideo(position_, asBytes(units));
}

void COfflinePlay::ShowPicture() {
    const CSmartPointerT self(this);
    if (!video_.Take(spare_)) return;
    // Moved to a local, since a nested call would take the next picture into spare_ while the sink
    // still reads these bytes. Moving it back afterwards lets the buffer be used again.
    auto picture = std::move(spare_);
    const unsigned run = run_;
    if (picture.sizeChanged)
        sink_->OnVideoParam(position_, picture.size.height, picture.size.width, true);
    if (run == run_) sink_->OnVideo(position_, picture.bytes);
    spare_ = std::move(picture);
}

void COfflinePlay::ClearPicture() {
    lacksPicture_ = false;
    video_.ForgetSize();
    sink_->OnVideoParam(position_, 0, 0, true);
}

int COfflinePlay::CloseVideo(bool bClose) {
    logInfo("COfflinePlay::CloseVideo bClose=", bClose, " m_bNoVideo=", m_bNoVideo);
    const bool wasClosed = std::exchange(m_bNoVideo, bClose);
    if (bClose || !wasClosed) return RESULT_OK;

    const CSmartPointerT self(this);
    video_.DropPictures(); // from before the video was closed
    video_.ForgetSize();
    // Taken out of the member first, as the sink may close the video from inside the loop, and a
    // new cache then starts to fill.
    PackageList cached = std::exchange(frameCache_, {});
    const unsigned run = run_;
    // The cache may begin in the middle of a group. Marked as a key frame, its first frame is
    // converted with the parameters, as after any other start.
    if (!cached.empty() && environment_.videoRawType == undecoded)
        cached.front().type = MediaPackage::KeyFrame;
    for (auto frame = cached.begin(); frame != cached.end() && run == run_; ++frame)
        HandleVideo(std::move(*frame), frame + 1 == cached.end());
    return RESULT_OK;
}

void COfflinePlay::HandleData(MediaPackage package) {
    DataItem& item = *package.item;
    if (item.kind == DataKind::Document) {
        m_dwLastDocID = item.id;
    } else if (item.kind == DataKind::PageContent) {
        // A second entry for the same document and page is ignored: emplace keeps the first.
        pageTable_.emplace(std::pair(item.documentId, item.id), std::move(item.text));
    } else if (item.kind == DataKind::Page) {
        ShowPage(std::move(package));
    } else if (item.kind == DataKind::Annotation) {
        // What is drawn belongs to the page below it, so it is dropped until a page with content
        // comes.
        if (!lacksPage_) sink_->OnAnnotation(package.timestamp, item.text);
    } else if (item.kind == DataKind::Action) {
        if (!lacksPage_) HandleAction(item.text);
    } else if (item.kind == DataKind::Chat && package.timestamp >= lastSeek_) {
        sink_->OnChat(item.text);
    }
}

void COfflinePlay::ShowPage(MediaPackage package) {
    DataItem& item = *package.item;
    // A page that names no document belongs to the last one announced; with neither, it is left
    // out and lacksPage_ keeps its value.
    const uint32_t document = item.documentId ? item.documentId : m_dwLastDocID;
    if (document == 0) return;
    // For a record on disk the table gives the path, and playFlag_ decides whether the file's
    // bytes are passed on instead. Online readers have filled data or text already.
    if (m_strFileURL.empty()) {
        const auto file = pageTable_.find({document, item.id});
        item.text = file == pageTable_.end() ? "" : file->second;
        if (playFlag_) item.text = readWholeFile(item.text).value_or("");
    }

    const std::string& content = package.data.empty() ? item.text : package.data;
    lacksPage_ = content.empty();
    if (lacksPage_) return logWarn("COfflinePlay, no file of the page=", item.id);
    const PageInfo& page = item.Page();
    sink_->OnPageWithAnimations(package.timestamp, asBytes(content), page.width, page.height,
                                WriteAnimationFile(page.animation));
}

void COfflinePlay::HandleAction(const std::string& text) {
    const auto module = xml::parse(text);
    const auto* command = xml::child(module.get(), "command");
    int step = 0;
    if (command && command->Attribute("frameIdx", &step)) sink_->OnAnimationStep(step);
    else logError("COfflinePlay::HandleData, wrong DATA_ACTION ", text);
}

/// Empty when it can't be written: the page is shown without its steps then.
std::string COfflinePlay::WriteAnimationFile(const std::string& xml) {
    if (animationFolder_.empty()) {
        std::error_code error;
        std::string folder = std::filesystem::temp_directory_path(error) / "replay-XXXXXX";
        // mkdtemp replaces the X's right in the string's buffer, so folder holds the real path
        // afterwards.
        if (error || !mkdtemp(folder.data())) return {};
        animationFolder_ = folder;
    }
    // The count never goes back, so a path given to the sink earlier isn't overwritten by a later
    // page.
    const std::string path = animationFolder_ + "/" + std::to_string(++animationCount_) + ".xml";
    return writeWholeFile(path, xml) ? path : "";
}

void COfflinePlay::RemoveAnimationFiles() {
    // The name is cleared at once, so the next page that needs a file makes a new folder.
    if (!animationFolder_.empty()) RemoveDirectoryTree(std::exchange(animationFolder_, {}), true);
}
