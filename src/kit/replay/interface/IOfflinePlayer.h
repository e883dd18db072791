#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Times are milliseconds from the start of the record.

struct CPageTimeInfo {
    uint32_t timestamp = 0; // when the page is shown
    std::string title;
};

/// One change of page, with the document that it belongs to.
struct CDocumentPageInfo {
    std::string docName;
    int32_t type = 0;
    uint32_t docId = 0;
    std::vector<CPageTimeInfo> pages;
};

// What OnInit reports beside the result codes of the kits.
inline constexpr int RESULT_INDEX_NOT_FETCHED = 12;
inline constexpr int RESULT_INDEX_NOT_READ = 13;

/// Hears what a replay shows, on the main thread. Bytes are there for the length of the call. Every
/// call may play, stop, seek or destroy the player.
class IOfflinePlayerSink {
public:
    virtual ~IOfflinePlayerSink() = default;

    /// With `pageSource` pages are the documents' own files, otherwise pictures of them. A second
    /// call reports a failure when the record is open, but the service has none of its media.
    virtual void OnInit(int result, bool bHaveVideo, uint32_t dwTotalLength,
                        std::span<const CDocumentPageInfo> pages, bool pageSource) = 0;

    /// Interleaved 16-bit samples, already at the play speed. The level is 0 to 90.
    virtual void OnAudio(uint32_t timestamp, std::span<const uint8_t> data, uint16_t nLevel) = 0;

    /// A picture of the last OnVideoParam's size, rows without gaps. A size of 0 means that the
    /// last picture is from elsewhere: at the place of a seek the class had shown none yet.
    virtual void OnVideo(uint32_t timestamp, std::span<const uint8_t> data) = 0;
    virtual void OnVideoParam(uint32_t timestamp, uint32_t dwHeight, uint32_t dwWidth,
                              bool bRealSize) = 0;

    /// The data is the page's file, or its path for a play without the play flag. strAnimations is
    /// the path of a file with the page's animation steps, which is there until the play ends.
    virtual void OnPageWithAnimations(uint32_t timestamp, std::span<const uint8_t> data,
                                      uint32_t dwPageW, uint32_t dwPageH,
                                      const std::string& strAnimations) = 0;
    virtual void OnAnimationStep(int step) = 0;
    virtual void OnAnnotation(uint32_t timestamp, const std::string& strAnnoXML) = 0;
    virtual void OnChat(const std::string& xml) = 0;

    /// Playback goes on from here.
    virtual void OnSeek(uint32_t timestamp) = 0;
    /// True comes again and again while the player waits for data, false once when it has some.
    virtual void OnBuffer(bool bBuffering) = 0;
    virtual void OnStop() = 0;
};

/// Plays one record after the other, on the main thread.
class IOfflinePlayer {
public:
    virtual ~IOfflinePlayer() = default;

    /// Takes the address of a record's index, or its path on disk: then OnInit comes before this
    /// returns. With the play flag pages arrive as bytes. The record id is what the chat history is
    /// asked for. The record that plays already goes on as it is.
    virtual int Play(const std::string& fileName, IOfflinePlayerSink* sink, bool playFlag,
                     const std::string& recordId, const std::string& id) = 0;
    /// Works while the record is being opened, too.
    virtual int Pause() = 0;
    virtual int Resume() = 0;
    /// The sink hears nothing afterwards.
    virtual int Stop() = 0;
    /// Ends a pause, too.
    virtual int Seek1(uint32_t position) = 0;
    /// 0 to 8 stand for 1, 1.25, 1.5, 1.75, 2, 2.5, 3, 3.5 and 4 times.
    virtual int SpeedPlay(int index) = 0;
    virtual int CloseVideo(bool bClose) = 0;
    /// While held, nothing is brought from the service, in later plays too. What is here goes on
    /// playing. A pause alone doesn't stop the loading.
    virtual void HoldLoading(bool hold) = 0;
};
