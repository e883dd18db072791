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
    const bool wasBuffering = std::exchange(buffering_, packages.empty());
    if (buffering_ || wasBuffering) sink_->OnBuffer(buffering_);

    int frames = 0;
    for (auto& package : packages) {
        if (run != run_) break;
        if (package.type == MediaPackage::Data) {
            if (show && package.item) HandleData(std::move(package));
        } else if (package.type == MediaPackage::Audio) {
            HandleAudio(package, show);
        } else {
            // On the way to the landing of a seek, few pictures are worth their conversion.
            const bool mayBeShown = show || (package.IsFrame() && ++frames % 10 == 0);
            HandleVideo(std::move(package), show, mayBeShown);
        }
    }
    return run == run_;
}

void COfflinePlay::HandleAudio(const MediaPackage& package, bool show) {
    const auto decoder = audioDecoder_;
    const auto tempo = tempo_;
    DecodedSound sound;
    if (decoder->Decode(asBytes(package.data), sound) != RESULT_OK || sound.pcm.empty() || !show)
        return;
    if (!tempo) return sink_->OnAudio(package.timestamp, sound.pcm, sound.level);

    tempo->Put(sound.pcm);
    const unsigned run = run_;
    for (Bytes pcm; run == run_ && !(pcm = tempo->Take()).empty();)
        sink_->OnAudio(package.timestamp, pcm, sound.level);
}

void COfflinePlay::HandleVideo(MediaPackage package, bool show, bool mayBeShown) {
    const bool raw = environment_.videoRawType == undecoded;
    const bool key = package.type == MediaPackage::KeyFrame;
    if (package.type == MediaPackage::AvcConfiguration) {
        if (raw) HandleRawVideo(CFlvToH264::Configuration, package.timestamp, package.data);
        else video_.Configure(std::move(package.data));
    } else if (m_bNoVideo) {
        if (key) frameCache_.clear();
        frameCache_.push_back(std::move(package));
    } else if (raw) {
        HandleRawVideo(key ? CFlvToH264::FrameWithParameters : CFlvToH264::FrameAlone,
                       package.timestamp, package.data);
    } else {
        video_.Decode(std::move(package.data), key, package.timestamp, mayBeShown);
        if (show) ShowPicture(package.timestamp);
    }
}

void COfflinePlay::HandleRawVideo(CFlvToH264::Mode mode, uint32_t timestamp,
                                  const std::string& data) {
    // A copy, as a seek from inside the call converts further frames.
    const std::string units(asText(startCodes_.Convert(mode, asBytes(data))));
    if (!units.empty()) sink_->OnVideo(timestamp, asBytes(units));
}

void COfflinePlay::ShowPicture(uint32_t timestamp) {
    if (!video_.Take(spare_)) return;
    auto picture = std::move(spare_);
    const unsigned run = run_;
    if (picture.sizeChanged)
        sink_->OnVideoParam(picture.timestamp, picture.size.height, picture.size.width, true);
    if (run == run_) sink_->OnVideo(timestamp, picture.bytes);
    spare_ = std::move(picture);
}

int COfflinePlay::CloseVideo(bool bClose) {
    logInfo("COfflinePlay::CloseVideo bClose=", bClose, " m_bNoVideo=", m_bNoVideo);
    const bool wasClosed = std::exchange(m_bNoVideo, bClose);
    if (bClose || !wasClosed) return RESULT_OK;

    const CSmartPointerT self(this);
    PackageList cached = std::exchange(frameCache_, {});
    const unsigned run = run_;
    const uint32_t newest = cached.empty() ? 0 : cached.back().timestamp;
    if (!cached.empty() && environment_.videoRawType == undecoded)
        cached.front().type = MediaPackage::KeyFrame;
    for (auto frame = cached.begin(); frame != cached.end() && run == run_; ++frame) {
        frame->timestamp = newest;
        HandleVideo(std::move(*frame), false, false);
    }
    // The cached frames only bring the decoder up to date, and a picture that still waits is from
    // before the video was closed.
    video_.DropPictures();
    video_.ForgetSize();
    return RESULT_OK;
}

void COfflinePlay::HandleData(MediaPackage package) {
    DataItem& item = *package.item;
    if (item.kind == DataKind::Document) {
        m_dwLastDocID = item.id;
    } else if (item.kind == DataKind::PageContent) {
        pageTable_.emplace(std::pair(item.documentId, item.id), std::move(item.text));
    } else if (item.kind == DataKind::Page) {
        ShowPage(std::move(package));
    } else if (item.kind == DataKind::Annotation) {
        if (!lacksPage_) sink_->OnAnnotation(package.timestamp, item.text);
    } else if (item.kind == DataKind::Action) {
        if (!lacksPage_) HandleAction(item.text);
    } else if (item.kind == DataKind::Chat && package.timestamp >= lastSeek_) {
        sink_->OnChat(item.text);
    }
}

void COfflinePlay::ShowPage(MediaPackage package) {
    DataItem& item = *package.item;
    const uint32_t document = item.documentId ? item.documentId : m_dwLastDocID;
    if (document == 0) return;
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
        if (error || !mkdtemp(folder.data())) return {};
        animationFolder_ = folder;
    }
    const std::string path = animationFolder_ + "/" + std::to_string(++animationCount_) + ".xml";
    return writeWholeFile(path, xml) ? path : "";
}

void COfflinePlay::RemoveAnimationFiles() {
    if (!animationFolder_.empty()) RemoveDirectoryTree(std::exchange(animationFolder_, {}), true);
}
