/*
 * Turns the modules of an index, and the contents of annotation and chat files, into items on the
 * time line. ParseModule picks the elements and their required attributes by the module's name and
 * hands them to a parser; names it doesn't know go to ParseCommModule, which wraps single commands
 * as small modules of their own. Pages look up slides that ParseAnimation has stored, so the order
 * of the modules matters. Annotation strokes may be put together from several elements, with
 * pendingAnnotation_ holding the open one.
 */
#include <algorithm>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/core/TimeValue.h"
#include "kit/replay/index/CXmlReader.h"
#include "kit/replay/index/XmlScan.h"

namespace {

using enum ElementEnd;
using Names = std::initializer_list<std::string_view>;

constexpr auto none = std::string_view::npos;
const std::string declaration = R"(<?xml version="1.0" encoding="UTF-8" ?>)";

bool hasAll(Attributes element, Names required) {
    const auto* missing = std::ranges::find_if_not(
        required, [&](std::string_view name) { return element.Has(name); });
    if (missing != required.end()) logError("CXmlReader, element without ", *missing);
    return missing == required.end();
}

/// Passes over the elements that lack one of the required attributes.
void forEach(std::string_view content, std::string_view name, ElementEnd end, Names required,
             auto&& visit) {
    size_t position = 0;
    while (const auto element = FindElement(content, position, name, end))
        if (hasAll({*element}, required)) visit(Attributes{*element});
}

std::string_view startTag(std::string_view element) {
    return element.substr(0, element.find('>') + 1);
}

std::optional<std::string_view> child(std::string_view element, std::string_view name,
                                      ElementEnd end) {
    size_t position = 0;
    return FindElement(element, position, name, end);
}

std::vector<VideoKey> keysOf(std::string_view content, std::string_view name) {
    std::vector<VideoKey> keys;
    forEach(content, name, SelfClosed, {"timestamp", "filepos"}, [&](Attributes key) {
        keys.push_back({key.MediaTime("timestamp"), key.Integer("filepos"),
                        static_cast<uint8_t>(key.Integer("isconfig", 2))});
    });
    return keys;
}

std::string moduleStart(const std::string& name) {
    return (name == "chat" ? "" : declaration) + "<module name=\"" + name + "\">";
}

std::optional<DataKind> kindOfCommands(const std::string& module) {
    if (module == "annotation") return DataKind::Annotation;
    if (module == "vote") return DataKind::Vote;
    if (module == "survey") return DataKind::Survey;
    if (module == "document action") return DataKind::Action;
    if (module == "chat") return DataKind::Chat;
    return {};
}

/// The start tag of a command without its flag; nothing when the flag stands elsewhere.
std::optional<std::string> withoutFlag(std::string_view command) {
    std::string tag(startTag(command));
    const size_t name = tag.find(" flag");
    // A missing flag gives npos, the search for a quote from there gives npos too, and the one
    // test below covers these cases.
    const size_t open = tag.find_first_of("\"'", name);
    const size_t close = open == none ? none : tag.find(tag[open], open + 1);
    if (close == none) return {};
    // The blank before the flag stays. With it at 8 and the closing quote at 20, the twelve
    // characters from 9 to 20 go.
    return tag.erase(name + 1, close - name);
}

} // namespace

int CXmlReader::ParseModule(const std::string& name, std::string_view content) {
    if (name == "document") {
        forEach(content, "document", Closed, {}, [&](Attributes one) { ParseDocument(one.tag); });
    } else if (name == "animationsetting") {
        forEach(content, "docpage", Closed, {"docid", "pageid"},
                [&](Attributes one) { ParseAnimation(one.tag); });
    } else if (name == "as") {
        forEach(content, "screen", SelfClosed, {"width", "height", "fps", "timestamp", "stop"},
                [&](Attributes one) { ParseScreen(one); });
    } else if (name == "photo") {
        forEach(content, "photo", SelfClosed, {"file", "width", "height", "starttime", "stoptime"},
                [&](Attributes one) { ParsePhoto(one); });
    } else if (name == "lottery") {
        forEach(content, "lottery", SelfClosed, {"timestamp", "cmd"}, [&](Attributes one) {
            Add({.kind = DataKind::Lottery,
                 .start = one.Time("timestamp"),
                 .id = one.Integer("cmd"),
                 .text = one.Text("info")});
        });
    } else if (name == "layout") {
        forEach(content, "layout", SelfClosed, {"timestamp"}, [&](Attributes one) {
            Add({.kind = DataKind::Layout,
                 .start = one.Time("timestamp"),
                 .type = one.Integer("type")});
        });
    } else if (name == "multirecord") {
        forEach(content, "multirecord", Either, {"starttimestamp", "stoptimestamp", "multimedia"},
                [&](Attributes one) { ParseSubRecord(one.tag); });
        // The parts of this module join those already there, so all are sorted again; parts with
        // the same start keep their order.
        std::ranges::stable_sort(subRecords_, {}, &CSubRecord::start);
    } else if (name == "browser") {
        forEach(content, "url", Closed, {"timestamp"},
                [&](Attributes one) { ParseBrowser(one.tag); });
    } else if (name == "videokey") {
        std::ranges::copy(keysOf(content, "videokey"), std::back_inserter(keys_));
    } else if (name == "videoparam") {
        ParseVideoParams(content);
    } else if (name != "recordpause") {
        // Names not handled above, except recordpause, come here. One that ParseCommModule doesn't
        // know passes as long as it holds no command, and otherwise ends the loading of the index.
        return ParseCommModule(name, content);
    }
    return RESULT_OK;
}

void CXmlReader::ParseDocument(std::string_view element) {
    const Attributes document{startTag(element)};
    uint32_t id = document.Integer("id");
    // Documents without an id get one from the clock. Two in the same tick still differ: at tick
    // 5000 the first gets 5000 and the second max(5000, 5001) = 5001.
    if (id == 0) id = lastMadeId_ = std::max(GetTickCount(), lastMadeId_ + 1);
    // Added ahead of its pages, so that it comes before a page with the same start.
    Add({.kind = DataKind::Document,
         .start = document.Time("timestamp"),
         .id = id,
         .type = static_cast<uint16_t>(document.Integer("type")),
         .text = document.Text("name")});

    forEach(element.substr(document.tag.size()), "page", SelfClosed, {}, [&](Attributes page) {
        const uint32_t pageId = page.Integer("id");
        // Finds only what an animationsetting module earlier in the index has stored; for a page
        // without an entry the animation stays empty.
        const auto slide = animations_.find({id, pageId});
        Add({.kind = DataKind::Page,
             .start = page.Time("starttimestamp"),
             .end = page.Time("stoptimestamp"),
             .id = pageId,
             .documentId = id,
             .text = page.Text(pageContent_ ? "content" : "hls"),
             .details = PageInfo{
                 .title = page.Text("title"),
                 .thumb = page.Text("thumb"),
                 .url = page.Text("url"),
                 .animation = slide == animations_.end() ? "" : declaration + slide->second,
                 .width = page.Integer("width"),
                 .height = page.Integer("height"),
                 .step = static_cast<uint16_t>(page.Integer("step")),
                 .speedUp = page.Value("speedup") == "true"}});
        if (!page.Value("text").empty()) texts_.insert(page.Text("text"));
    });
}

void CXmlReader::ParseAnimation(std::string_view element) {
    const Attributes page{element};
    // The first slide of a page is kept, and later entries for the same document and page are
    // ignored. The map holds its own copy, as the text of the index is gone after Init.
    if (const auto slide = child(element, "slide", Either))
        animations_.try_emplace({page.Integer("docid"), page.Integer("pageid")}, *slide);
}

void CXmlReader::ParseScreen(Attributes screen) {
    // The end is the last moment inside the range: a stop at 5000 gives 4999, which puts the stop
    // item before a screen that starts at 5000. A stop of 0 is raised to 1 first, so that it gives
    // 0 and doesn't wrap.
    const ScreenRange range{screen.Time("timestamp"), std::max(screen.Time("stop"), 1u) - 1,
                            screen.Integer("width"), screen.Integer("height")};
    Add({.kind = DataKind::ScreenStart,
         .start = range.start,
         .details = PictureInfo{range.width, range.height, screen.Integer("fps")}});
    Add({.kind = DataKind::ScreenStop, .start = range.end});
    screens_.push_back(range);
}

void CXmlReader::ParsePhoto(Attributes photo) {
    photos_.push_back(
        Add({.kind = DataKind::Photo,
             .start = photo.Time("starttime"),
             .end = photo.Time("stoptime"),
             .text = photo.Text("file"),
             .details = PictureInfo{static_cast<uint16_t>(photo.Integer("width")),
                                    static_cast<uint16_t>(photo.Integer("height"))}}));
}

void CXmlReader::ParseVideoParams(std::string_view content) {
    const auto add = [this](uint32_t time, uint16_t width, uint16_t height, uint16_t fps) {
        videoParams_.push_back(Add({.kind = DataKind::VideoParam,
                                    .start = time,
                                    .details = PictureInfo{width, height, fps}}));
    };
    // The size from the header is set at time 0, with an fps of 15, and elements may give others
    // later; if either side is 0 there is no such item.
    if (header_.videoWidth && header_.videoHeight)
        add(0, header_.videoWidth, header_.videoHeight, 15);
    forEach(content, "videoparam", SelfClosed, {"timestamp", "width", "height"},
            [&](Attributes one) {
                add(one.Time("timestamp"), one.Integer("width"), one.Integer("height"),
                    one.Integer("fps", 20));
            });
}

void CXmlReader::ParseSubRecord(std::string_view element) {
    const Attributes part{element};
    if (part.Has("duration") && decimalOf(part.Value("duration")) < 1) return;
    CSubRecord record{part.Time("starttimestamp"), part.Time("stoptimestamp"),
                      part.Text("multimedia")};
    // The videokeys element marks the part as having video, even when it holds no keys. An audio
    // index fills the same list but leaves hasVideo false, and is looked for only when there are
    // no videokeys.
    if (const auto keys = child(element, "videokeys", Closed)) {
        record.hasVideo = true;
        record.keys = keysOf(*keys, "videokey");
    } else if (const auto index = child(element, "audioindexs", Closed)) {
        record.keys = keysOf(*index, "audioindex");
    }
    subRecords_.push_back(std::move(record));
}

void CXmlReader::ParseBrowser(std::string_view element) {
    constexpr std::string_view opening = "<![CDATA[";
    const size_t start = element.find(opening);
    const size_t end = element.find("]]>", start);
    // Covers a missing opening as well, since a search from npos finds nothing.
    if (end == none) return;
    const size_t address = start + opening.size();
    Add({.kind = DataKind::Browser,
         .start = Attributes{element}.Time("timestamp"),
         .text = std::string(element.substr(address, end - address))});
}

int CXmlReader::ParseCommModule(const std::string& name, std::string_view content) {
    logInfo("CXmlReader::ParseCommModule, modulename=", name);
    const auto kind = kindOfCommands(name);
    const auto tag = kind == DataKind::Chat ? "chat" : "command";
    const auto end = kind == DataKind::Action ? SelfClosed : Closed;
    // Votes and surveys that aren't wanted are still gone through, so a missing timestamp fails
    // there too.
    const bool wanted = withVotes_ || (kind != DataKind::Vote && kind != DataKind::Survey);
    const std::string opening = moduleStart(name);

    size_t position = 0;
    while (const auto command = FindElement(content, position, tag, end)) {
        const Attributes attributes{*command};
        // One command without a time ends the module; those before it stay on the time line.
        if (!attributes.Has("timestamp")) return RESULT_FAILURE;
        if (!kind) {
            logWarn("CXmlReader::CreateCommPdu, don't support module=", name);
            return RESULT_FAILURE;
        }
        const uint32_t time = attributes.Time("timestamp");
        if (kind == DataKind::Annotation) ParseAnnotationCommand(*command, time);
        else if (wanted)
            Add({.kind = *kind,
                 .start = time,
                 .text = opening + std::string(*command) + "</module>"});
    }
    return RESULT_OK;
}

/// A stroke is recorded in pieces while it is drawn, and shown whole when it ends.
void CXmlReader::ParseAnnotationCommand(std::string_view command, uint32_t time) {
    static const std::string opening = moduleStart("annotation");
    std::string flag;
    if (GetXmlValue(command, "flag", flag) != RESULT_OK || flag.empty()) {
        Add({.kind = DataKind::Annotation,
             .start = time,
             .text = opening + std::string(command) + "</module>"});
        return;
    }

    const size_t first = command.find("<p>");
    const size_t last = command.rfind("</p>");
    // Without an opening p element first is npos, which is above last, so the second test covers
    // that case too.
    if (last == none || last < first) return;
    // A stroke begun at 1000, continued at 1200 and ended at 1500 becomes one item at 1500 with
    // the points of all three pieces.
    if (flag == "begin") {
        const auto tag = withoutFlag(command);
        if (!tag) return;
        // A stroke whose end never came is shown when the next one begins.
        ClosePendingAnnotation(time);
        pendingAnnotation_ = opening + *tag;
    }
    if (pendingAnnotation_.empty()) return;
    // Takes all from the first opening to the end of the last closing tag: with first at 40 and
    // last at 60, 60 + 4 - 40 = 24 characters.
    pendingAnnotation_ += command.substr(first, last + std::string_view("</p>").size() - first);
    if (flag == "end") ClosePendingAnnotation(time);
}

// Does nothing without an open stroke, so callers needn't ask. The text in pendingAnnotation_
// still has its command and module open, and both are closed here.
void CXmlReader::ClosePendingAnnotation(uint32_t time) {
    if (pendingAnnotation_.empty()) return;
    Add({.kind = DataKind::Annotation,
         .start = time,
         .text = pendingAnnotation_ + "</command></module>"});
    pendingAnnotation_.clear();
}
