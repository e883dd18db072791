/*
 * Merges a record's main media file, sound from a second file and the items of the index into one
 * sequence of packages. Init opens them, notes the key frames and resets to the start. After that
 * NextPackage takes from the queue that a skip left, or else, as a rule, the earliest among a
 * package read ahead from each stream and one waiting item. Page contents take a path of their
 * own, so that they can go out before their pages.
 */
#include "kit/replay/local/CLocalPlayback.h"

#include <cstdio>

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/replay/RecordPaths.h"
#include "kit/replay/reader/IDFlvReader.h"

int CLocalPlayback::Stream::ReadHeader() {
    FlvHeader header;
    const int result = file->ReadHeader(header);
    dataStart = file->Tell();
    return result;
}

void CLocalPlayback::Stream::MoveTo(uint64_t position) {
    // What was read ahead belongs to the old place. A stream without a file, or one that can't
    // seek, counts as ended, so Peek gives null for it.
    next.reset();
    ended = !file || file->Seek(static_cast<int64_t>(position), SEEK_SET) != RESULT_OK;
}

int CLocalPlayback::Init(const std::string& indexPath, const Options& options) {
    options_ = options;
    folder_ = folderOf(indexPath);
    if (folder_.empty()) {
        logInfo("CLocalPlayback::Init, wrong file name=", indexPath);
        return RESULT_NOT_INITIALIZED;
    }
    const bool withVotes = options.vod || options.onlyGetData;
    int result = index_.Init(indexPath, withVotes, options.pageSource, options.chat);
    if (result == RESULT_OK) result = OpenMedia();
    if (result != RESULT_OK) {
        logWarn("CLocalPlayback::Init, init error, strXMLFile=", indexPath, ", rv=", result);
        return result;
    }
    BuildAVIndex();
    // Needed before the first Peek of the sound: it marks a stream without a file as ended, where
    // Peek would otherwise go through a null pointer.
    Reset(true);
    return RESULT_OK;
}

int CLocalPlayback::OpenMedia() {
    const RecordHeader& header = index_.Header();
    const bool plain = header.HasPlainFlv();
    int result = RESULT_OK;
    if (index_.SubRecords().empty()) {
        main_.file = std::make_unique<CFlvReader>();
        result = main_.file->Open(recordFile(folder_, header.flv), plain, true);
    } else {
        auto parts = std::make_unique<CFlvMultiReader>();
        result = parts->Open(folder_, plain, header.version != 4 && header.version != 5);
        for (const auto& part : index_.SubRecords()) parts->AddFlv(part.file, part.start);
        parts_ = parts.get();
        main_.file = std::move(parts);
    }
    if (result == RESULT_OK) result = main_.ReadHeader();
    main_.timeOffset = header.flvStart;
    if (result != RESULT_OK || header.subFlv.empty()) return result;

    // Sound that can't be opened is given up and the record plays from the main file alone, so the
    // result stays RESULT_OK.
    audio_.file = std::make_unique<CFlvReader>();
    audio_.timeOffset = header.subFlvStart;
    if (audio_.file->Open(recordFile(folder_, header.subFlv), plain, true) != RESULT_OK ||
        audio_.ReadHeader() != RESULT_OK)
        audio_.file.reset();
    return RESULT_OK;
}

// Key frames and configurations found so far are kept, as they belong to the file and not to the
// place in it.
void CLocalPlayback::Reset(bool aacWanted) {
    for (Stream* stream : {&main_, &audio_}) {
        stream->maker.SetAac(aacWanted && index_.Header().audioCodec == FLV_AUDIO_AAC);
        stream->MoveTo(stream->dataStart);
    }
    mainTime_ = 0;
    item_ = index_.SetDataItemTimeStamp(0);
    afterSkip_.clear();
    direct_ = options_.vod;
    const auto pages = index_.GetPageList(0);
    pagesAhead_.assign(pages.begin(), pages.end());
}

// Reads until a package is there or the stream has ended. The package stays in next, so repeated
// calls give the same one until it is taken or reset; tags from which the maker makes nothing are
// passed over.
const MediaPackage* CLocalPlayback::Peek(Stream& stream) {
    std::optional<CVMFlvTag> tag;
    while (!stream.next && !stream.ended) {
        if (stream.file->GetNextTag(tag) != RESULT_OK || !tag) {
            stream.ended = stream.file->IsEof() || !stream.file->PassDamage();
            if (!stream.ended) stream.maker.AfterDamage();
            continue;
        }
        stream.nextPosition = tag->position;
        // Puts the tag on the clock of the record: with an offset of 2000, a tag at 500 gets 2500.
        tag->timestamp += stream.timeOffset;
        if (tag->type == CVMFlvTag::Script && options_.vod)
            stream.next = {tag->timestamp, MediaPackage::Data, std::move(tag->body)};
        else stream.next = stream.maker.Assign(std::move(*tag));
        if (!stream.next || &stream != &main_) continue;

        mainTime_ = stream.next->timestamp;
        if (stream.next->type == MediaPackage::AvcConfiguration)
            configurations_[mainTime_] = stream.next->data;
        if (stream.next->type == MediaPackage::KeyFrame && !keyFramesKnown_)
            keyFrames_.emplace(mainTime_, stream.nextPosition);
    }
    return stream.next ? &*stream.next : nullptr;
}

/// That which has the next of the media, if any are left.
CLocalPlayback::Stream& CLocalPlayback::EarlierStream() {
    const MediaPackage* main = Peek(main_);
    const MediaPackage* audio = Peek(audio_);
    // At equal times the main file goes first. When both have ended this is main_, whose empty
    // next tells the callers so.
    return audio && (!main || audio->timestamp < main->timestamp) ? audio_ : main_;
}

std::optional<MediaPackage> CLocalPlayback::NextPackage() {
    if (!afterSkip_.empty()) {
        MediaPackage first = std::move(afterSkip_.front());
        afterSkip_.pop_front();
        return first;
    }
    const MediaPackage* main = Peek(main_);
    // In VOD the main file goes out alone up to and including its next key frame; without video
    // this ends after one package.
    if (direct_ && main) {
        direct_ = main->type != MediaPackage::KeyFrame && index_.HasVideo();
        return std::exchange(main_.next, {});
    }

    Stream& earlier = EarlierStream();
    if (!item_)
        item_ = index_.GetNextDataItem(
            [this](const std::string& name) { return fileSize(DownloadedFile(name)) == 0; });
    // Who watches doesn't wait for what was written after the class.
    const bool watches = !options_.vod && !options_.onlyGetData;
    // With a duration of 60000 and the media over, an item at 65000 ends playback for a viewer,
    // while VOD and onlyGetData still get it.
    if (watches && item_ && !earlier.next && item_->start > index_.GetDuration()) return {};
    // An item goes before media of the same time.
    if (item_ && (!earlier.next || item_->start <= earlier.next->timestamp))
        return ItemPackage(*std::exchange(item_, nullptr));
    return std::exchange(earlier.next, {});
}

uint32_t CLocalPlayback::GetNextEventTime(uint32_t time) {
    const auto& next = EarlierStream().next;
    return index_.GetNextEventTime(time, next ? next->timestamp : index_.GetDuration());
}

// Takes back packages of the main file only: a skip finds items and sound that is kept apart anew.
void CLocalPlayback::PutBack(MediaPackage package) {
    // There is room for one package. Separate sound is turned away too: when it is handed out,
    // main_.next is filled or the main file has ended.
    if (package.item || main_.next || main_.ended) return;
    main_.next = std::move(package);
}

MediaPackage CLocalPlayback::ItemPackage(const DataItem& item) const {
    auto package = MediaPackage::Of(item);
    if (item.kind != DataKind::Photo && (item.kind != DataKind::Page || !options_.onlyGetData))
        return package;
    const std::string downloaded = DownloadedFile(item.text);
    if (!readPageFiles_) {
        package.item->text = downloaded;
        return package;
    }
    // The name from the index is tried before the downloaded one. If neither can be read, the
    // package still goes out.
    auto bytes = readWholeFile(recordFile(folder_, item.text));
    if (!bytes) bytes = readWholeFile(downloaded);
    if (bytes) package.data = std::move(*bytes);
    else logInfo("CLocalPlayback::GetPageData, can't find the swf file=", item.text);
    return package;
}

void CLocalPlayback::AppendPageContent(const DataItem& page, PackageList& packages) const {
    const std::string path = DownloadedFile(page.text);
    // Without reading, the path itself is the content, whether or not the file is there.
    auto content = readPageFiles_ ? readWholeFile(path) : path;
    if (!content) return logWarn("CLocalPlayback::GetNextPagePackage, can't find the file=", path);
    packages.push_back({page.start,
                        MediaPackage::Data,
                        {},
                        DataItem{.kind = DataKind::PageContent,
                                 .start = page.start,
                                 .id = page.id,
                                 .documentId = page.documentId,
                                 .text = std::move(*content)}});
}

std::string CLocalPlayback::DownloadedFile(const std::string& name) const {
    return recordFile(folder_, downloadedName(name));
}

PackageList CLocalPlayback::AllPageContents() const {
    PackageList packages;
    for (const auto& document : index_.BuildDocuments())
        for (const auto& [id, page] : document.pages) AppendPageContent(*page, packages);
    return packages;
}

// Hands out each page once: with pages at 0, 30000 and 90000, 40000 gives the first two and a
// later 60000 nothing. Only Reset fills the queue again.
PackageList CLocalPlayback::TakePageContents(uint32_t until) {
    PackageList packages;
    for (; !pagesAhead_.empty() && pagesAhead_.front()->start <= until; pagesAhead_.pop_front())
        AppendPageContent(*pagesAhead_.front(), packages);
    return packages;
}

PackageList CLocalPlayback::GetPageAndAnnotations(uint32_t time) const {
    PackageList packages;
    for (const DataItem* item : index_.GetPageAndAnnotations(time)) {
        if (item->kind == DataKind::Page) AppendPageContent(*item, packages);
        packages.push_back(MediaPackage::Of(*item));
    }
    return packages;
}
