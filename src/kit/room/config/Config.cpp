/*
 * Reads the XML of the class into settings and launch, saves part of it through the routine and
 * hands some of it to modules. OnConfigUpdate is the way in and passes the root element to one
 * reader after another. Where the application has set overrides, they replace the site's values
 * before these are saved or handed on. Some elements hold the address of a file, which is fetched
 * in the background and arrives in OnDownloadResult.
 */
#include "kit/room/config/Config.h"

#include "kit/base/core/TextUtil.h"
#include "kit/base/core/Xml.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/video/ModuleVideo.h"

namespace {

using AutoRecord = ConferenceSettings::AutoRecord;

// These two spellings alone count as yes: 1, True or a missing attribute mean no.
bool isYes(const xml::Element* element, const char* name = "enable") {
    const std::string value = xml::attribute(element, name);
    return value == "true" || value == "TRUE";
}

// readNumber and readText leave the field as it is when there is nothing to read.

template <class Number>
void readNumber(const xml::Element* element, const char* name, Number& field) {
    // The present value is passed as the default, which is how a missing attribute keeps it.
    field = static_cast<Number>(xml::number<int64_t>(element, name, field));
}

// Returns whether the element is there, even if it is empty. Callers use this to save or download
// just what this XML has brought.
bool readText(const xml::Element* parent, const char* name, std::string& field) {
    const xml::Element* element = xml::child(parent, name);
    if (element) field = xml::text(element);
    return element;
}

// Code 40 gives 640 by 480. A code that is not listed, such as 45, falls to 176 by 144.
std::pair<uint16_t, uint16_t> videoSizeOf(int code) {
    switch (code) {
        case 20:
            return {320, 240};
        case 30:
            return {352, 288};
        case 40:
            return {640, 480};
        case 50:
            return {720, 576};
        case 60:
            return {1280, 720};
        case 70:
            return {1920, 1080};
        default:
            return {176, 144};
    }
}

} // namespace

// A getter has this object as its sink, so a running download must be stopped before the object
// goes, or its result would reach a dead one.
Config::~Config() {
    for (const Getter& getter : {musicList_, logo_, cobrowseList_})
        if (getter) getter->Stop();
}

void Config::SaveLaunchSettings() {
    const LaunchData saved = launch; // a sink may launch again
    routine_.SettingSaveNumber("site.id", static_cast<int>(saved.meeting.siteId));
    routine_.SettingSaveNumber("site.branding", 0);
    routine_.SettingSave("training.class.name", saved.meeting.confName);
    routine_.SettingSave("training.class.id", saved.meeting.confId);
    routine_.SettingSaveNumber("training.class.type", saved.classType);
    routine_.SettingSave("training.user.my.name", saved.me.name);
    routine_.SettingSave("training.user.my.id", std::to_string(toNumber(saved.me.userId)));
    routine_.SettingSave("class.info.web.url", saved.eventUrl);
    routine_.SettingSave("web.api.url", saved.webApiUrl);
    routine_.SettingSave("diagnose.upload.url", saved.diagnoseUploadUrl);
    routine_.SettingSave("lod.plugin.url", saved.lodPluginUrl);
    routine_.SettingSaveNumber("training.user.my.role", static_cast<int>(saved.me.role));
    routine_.SettingSaveNumber("chat.disable.attendee.private",
                               settings.chat.disableAttendeePrivate);
    // ReadExtras saves the address under the same key as it stands in the XML. Here the user's
    // query is added, which needs launch to be filled.
    if (!settings.leavingAction.empty())
        routine_.SettingSave("url.popup.before.leaving", AppendUserQuery(settings.leavingAction));
    routine_.SettingSaveNumber("record.mode", static_cast<int>(settings.record.autoMode));
}

// An address with a question mark is continued, so page?a=1 becomes page?a=1&userid=7 and so on,
// while page becomes page?userid=7. The names are encoded because an ampersand in one would split
// the query. An empty address stays empty, so callers can still tell that there is none.
std::string Config::AppendUserQuery(const std::string& url) const {
    if (url.empty()) return {};
    return url + (url.find('?') == url.npos ? "?" : "&") +
           "userid=" + std::to_string(toNumber(launch.me.userId)) +
           "&username=" + percentEncode(launch.me.name) +
           "&eventid=" + percentEncode(launch.meeting.confId);
}

// A text that does not parse or has another root changes nothing. The update flag marks XML that
// comes after the first.
void Config::OnConfigUpdate(const std::string& text, bool updateAfter) {
    const auto conf = xml::parse(text);
    if (!conf) return logWarn("Config::OnConfigUpdate: parse error! this=", this);
    if (conf->ValueStr() != "conf")
        return logWarn("Config::OnConfigUpdate: have no `conf` Element! this=", this);

    readText(conf.get(), "icon", settings.chatIcon);
    if (const auto* music = xml::child(conf.get(), "music")) {
        settings.music.enable = isYes(music);
        // The presence of the element starts the download, so an update that repeats the address
        // fetches the list again.
        if (readText(music, "mediaUrl", settings.music.mediaUrl))
            Download(musicList_, settings.music.mediaUrl);
    }
    // A later update leaves these two parts as they were first read. The icon, the music and the
    // readers below are gone through each time.
    if (!updateAfter) {
        ReadClass(*conf);
        ReadModules(*conf);
    }
    ReadLiveOnDemand(*conf, updateAfter);
    ReadSharing(*conf);
    ReadExtras(*conf);
}

void Config::ReadClass(const TiXmlElement& conf) {
    settings.fakeUser = xml::attribute(&conf, "enablefakeuser") == "true";
    if (readText(&conf, "name", launch.meeting.confName))
        routine_.SettingSave("training.class.name", launch.meeting.confName);
    if (readText(&conf, "hostpassword", launch.hostPassword))
        routine_.SettingSave("host.password", launch.hostPassword);
    // The four times are replaced together: unlike with readNumber, an attribute that is missing
    // does not keep its former value.
    if (const auto* time = xml::child(&conf, "time"))
        settings.time = {xml::number(time, "begin"), xml::number(time, "end"),
                         xml::number(time, "endAlertTimes"), xml::number(time, "endAlertInterval")};
    if (readText(&conf, "infoTabUrl", launch.eventUrl))
        routine_.SettingSave("event.url", launch.eventUrl);
    if (const auto* ipad = xml::child(&conf, "ipad")) {
        settings.ipad.enable = isYes(ipad);
        readNumber(ipad, "delay", settings.ipad.delay);
    }

    // There is no test for a missing element, as readText then leaves the three fields alone.
    const xml::Element* meeting = xml::child(&conf, "meeting");
    readText(meeting, "number", settings.telMeeting.number);
    readText(meeting, "password", settings.telMeeting.password);
    readText(meeting, "url", settings.telMeeting.url);
    const xml::Element* telephone = xml::child(&conf, "telmeeting");
    // The presence of the element turns this on, not an attribute. An override can just forbid it:
    // false wins over the element, but true does not help without one.
    settings.telMeeting.enable = telephone && (!overrides || overrides->telMeeting);
    // Kept even if an override has turned the feature off.
    if (telephone) settings.telMeeting.xml = xml::print(*telephone);

    if (const auto* privileges = xml::child(&conf, "globalpriviledge"))
        routine_.LoadPrivilege(xml::print(*privileges));
}

void Config::ReadModules(const TiXmlElement& conf) {
    if (const auto* doc = xml::child(&conf, "doc")) ReadDocuments(*doc);
    if (const auto* audio = xml::child(&conf, "audio")) ReadAudio(*audio);
    if (const auto* video = xml::child(&conf, "video")) ReadVideo(*video);
    if (const auto* qa = xml::child(&conf, "qa")) {
        settings.qa.enable = isYes(qa);
        readNumber(qa, "mininterval", settings.qa.minInterval);
        readText(qa, "pushUrl", settings.qa.pushUrl);
    }
    if (const auto* vote = xml::child(&conf, "vote")) {
        // The whole struct is replaced, so that templates of an earlier reading do not pile up.
        settings.vote = {.enable = isYes(vote), .templates = {}};
        for (const xml::Element* record : xml::children(vote, "record"))
            settings.vote.templates.push_back(xml::text(record));
    }
    if (const auto* record = xml::child(&conf, "record")) ReadRecording(*record);
    if (const auto* broadcast = xml::child(&conf, "broadcast")) {
        auto& into = settings.broadcast;
        into.enable = isYes(broadcast);
        readNumber(broadcast, "longDelay", into.longDelay);
        // The present value goes in as 0 or 1, so a missing attribute keeps it. Of the numbers
        // only 1 turns it on; 2 turns it off.
        into.startOnJoin = xml::number<int>(broadcast, "automode", into.startOnJoin) == 1;
        if (const auto* textcast = xml::child(broadcast, "textcast"))
            into.immediateTextcast = isYes(textcast, "immediate");
    }

    const xml::Element* chat = xml::child(&conf, "chat");
    // Set even without a chat element, in which case both values become false and the saved one is
    // overwritten too.
    settings.chat = {isYes(chat), isYes(chat, "disableAttendeePrivate")};
    routine_.SettingSaveNumber("chat.disable.attendee.private",
                               settings.chat.disableAttendeePrivate);
}

void Config::ReadDocuments(const TiXmlElement& doc) {
    settings.doc.enable = isYes(&doc);
    readNumber(&doc, "maxcount", settings.doc.maxCount);
    logInfo("Config::OnConfigUpdate DocServerSaved.clear() this=", this);
    // The list is replaced, not merged. Of two records with the same id the later one stays.
    settings.doc.saved.clear();
    for (const xml::Element* record : xml::children(&doc, "record")) {
        const std::string id = xml::attribute(record, "id");
        if (id.empty()) continue;
        settings.doc.saved[id] = xml::text(record);
        logInfo("Config::OnConfigUpdate DocServerSaved[id] = val; id = ", id,
                " val = ", xml::text(record), " this=", this);
    }
}

void Config::ReadAudio(const TiXmlElement& audio) {
    settings.audio.enable = isYes(&audio);
    // ModuleAudio takes this number in SetFeature and gives it to its engine at registration, so
    // it has to be read before that.
    readNumber(&audio, "codec", settings.audio.codec);
    // Saved as the text that the site wrote, not as the number, and just when the attribute is
    // there.
    if (const std::string codec = xml::attribute(&audio, "codec"); !codec.empty())
        routine_.SettingSave("save.audio.codec", codec);
}

void Config::ReadVideo(const TiXmlElement& video) {
    ConferenceSettings::Video& into = settings.video;
    into.enable = isYes(&video);
    // A missing count goes back to 4, which is also the field's default, instead of keeping the
    // value it had.
    into.maxCount = xml::number(&video, "maxcount", 4);
    readNumber(&video, "algorithm", into.algorithm);
    readNumber(&video, "maxfps", into.maxFps);
    into.autoFps = static_cast<uint8_t>(xml::number(&video, "autofps"));
    std::tie(into.maxWidth, into.maxHeight) = videoSizeOf(xml::number(&video, "maxsize"));
    // The four values are replaced as a group, and a 0 counts as a value. So an application that
    // sets overrides has to fill in each of them.
    if (overrides) {
        into.maxWidth = static_cast<uint16_t>(overrides->videoMaxWidth);
        into.maxHeight = static_cast<uint16_t>(overrides->videoMaxHeight);
        into.maxFps = static_cast<uint16_t>(overrides->videoMaxFps);
        into.autoFps = overrides->videoAutoFps;
    }
    // Saved after the overrides, so that the saved values are those in force.
    routine_.SettingSaveNumber("max.video.width", into.maxWidth);
    routine_.SettingSaveNumber("max.video.height", into.maxHeight);
    routine_.SettingSaveNumber("max.video.fps", into.maxFps);
    routine_.SettingSaveNumber("auto.video.fps", into.autoFps);

    const xml::Element* logo = xml::child(&video, "logo");
    readNumber(logo, "width", into.logoWidth);
    readNumber(logo, "height", into.logoHeight);
    // One element carries the size in its attributes and the address in its text. The address is
    // read just while none is known, so the logo is not fetched again for a repeated element.
    if (into.logoUrl.empty() && readText(&video, "logo", into.logoUrl))
        Download(logo_, into.logoUrl);
}

void Config::ReadRecording(const TiXmlElement& record) {
    auto& into = settings.record;
    into.enable = isYes(&record);
    // The enum's values match the numbers of the attribute, 0 to 2, so the present mode can serve
    // as the default.
    const int mode = xml::number(&record, "automode", static_cast<int>(into.autoMode));
    // An override takes the place of the site's mode 1. If it is false, mode 1 ends as Off while
    // mode 2 still gives OnPublish; if it is true, the result is OnJoin even for mode 2.
    const bool onJoin = overrides ? overrides->recordAutoMode1 : mode == 1;
    into.autoMode = mode == 2 ? AutoRecord::OnPublish : AutoRecord::Off;
    if (onJoin) into.autoMode = AutoRecord::OnJoin;
    routine_.SettingSaveNumber("record.mode", static_cast<int>(into.autoMode));
    // A missing element turns the action off but leaves its text.
    into.stopActionEnable = isYes(xml::child(&record, "stopAction"));
    readText(&record, "stopAction", into.stopAction);
}

void Config::ReadLiveOnDemand(const TiXmlElement& conf, bool updateAfter) {
    auto& into = settings.lod;
    const xml::Element* lod = xml::child(&conf, "lod");
    // A list is cleared just when its element is there, so an update without it keeps the earlier
    // records. Both elements set the same enable flag; where both are present, the relay's counts,
    // being read last.
    if (lod) {
        into.enable = isYes(lod);
        into.sources.clear();
    }
    for (const xml::Element* record : xml::children(lod, "record")) {
        into.sources.push_back({xml::childText(record, "url"), xml::childText(record, "name"),
                                xml::childText(record, "desc"), xml::number(record, "codecType")});
        logInfo("Config::OnConfigUpdate:LiveOD.Records: codec=", into.sources.back().codecType,
                ", url=", into.sources.back().url, " this=", this);
    }

    const xml::Element* relay = xml::child(&conf, "relay");
    if (relay) {
        into.enable = isYes(relay);
        into.relays.clear();
    }
    for (const xml::Element* record : xml::children(relay, "record")) {
        into.relays.push_back({xml::childText(record, "id"), xml::childText(record, "siteid"),
                               xml::childText(record, "name"),
                               xml::childText(record, "servicetype"),
                               xml::number(record, "codecType")});
        const RelaySource& added = into.relays.back();
        logInfo("Config::OnConfigUpdate:Relay.Records: codec=", added.codecType,
                ", confid=", added.confId, ", siteid=", added.siteId,
                ", servicetype=", added.serviceType, " this=", this);
    }

    // In the first pass the settings are merely filled; only a later update tells the module from
    // here, and only if one of the two lists was sent.
    if (updateAfter && (lod || relay)) routine_.GetModule(SESSION_LOD)->SetFeature(settings);
}

void Config::ReadSharing(const TiXmlElement& conf) {
    if (const auto* as = xml::child(&conf, "as")) {
        // Replaced as a whole: a missing maxfps means 3, not the former value.
        settings.as = {isYes(as), isYes(as, "doublestream"), xml::number(as, "maxfps", 3),
                       isYes(as, "autoscale")};
        routine_.SettingSaveNumber("as.enable.doublestream", settings.as.doubleStream);
        routine_.GetModule(SESSION_AS)->SetFeature(settings);
    }
    if (const auto* ft = xml::child(&conf, "ft")) {
        settings.ft.enable = isYes(ft);
        readNumber(ft, "maxcount", settings.ft.maxCount);
        readNumber(ft, "maxsize", settings.ft.maxSize);
        // Applied before SetFeature, so that the module gets the final limits.
        if (overrides) {
            settings.ft.maxCount = static_cast<uint16_t>(overrides->ftMaxCount);
            settings.ft.maxSize = overrides->ftMaxSize;
        }
        routine_.GetModule(SESSION_FT)->SetFeature(settings);
    }
}

void Config::ReadExtras(const TiXmlElement& conf) {
    int index = 0;
    // Numbered from 0 in each pass: three records fill phrase.item.0 to phrase.item.2.
    for (const xml::Element* record : xml::children(xml::child(&conf, "phrase"), "record"))
        routine_.SettingSave("phrase.item." + std::to_string(index++), xml::text(record));
    if (const auto* cobrowse = xml::child(&conf, "cobrowse")) {
        settings.cobrowse.enable = isYes(cobrowse);
        if (readText(cobrowse, "urllistapi", settings.cobrowse.urlListApi))
            Download(cobrowseList_, settings.cobrowse.urlListApi);
    }
    if (readText(&conf, "leavingAction", settings.leavingAction))
        routine_.SettingSave("url.popup.before.leaving", settings.leavingAction);
    if (const auto* hongbao = xml::child(&conf, "hongbao")) {
        settings.hongbao.enable = isYes(hongbao);
        readText(hongbao, "api", settings.hongbao.api);
    }
}

void Config::Download(Getter& getter, const std::string& url) {
    if (url.empty()) return;
    // Each file has a getter of its own, made at the first download and used again for later ones.
    // OnDownloadResult tells the files apart by it, so two files must not share one.
    if (!getter) getter = CreateHttpGetFile();
    std::ignore = getter->Download(url, this, "", false, false); // the class does without the file
}

void Config::OnDownloadResult(int result, IHttpGetFile* getter) {
    // After a failure, what was saved or set earlier stays in place.
    if (result != RESULT_OK) return;
    const std::string body = getter->GetMemoryData()->FlattenPackage();
    if (musicList_ == getter) routine_.SettingSave("music.list.json", body);
    if (logo_ == getter) routine_.GetModule<ModuleVideo>().SetLogo(body);
    if (cobrowseList_ == getter) routine_.SettingSave("json.of.cobrowse.fav.urls", body);
}
