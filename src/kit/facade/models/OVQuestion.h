/*
 * Holds a question and its answers as plain copied values, which convertFromQuestion fills from
 * the room's record.
 */
#pragma once

#include <QList>
#include <QString>

struct OVAnswer {
    QString answerID;
    qint64 ownerID = 0;
    QString ownerName;
    quint64 answerTime = 0; // seconds since 1970
    QString answerContent;
};

struct OVQuestion {
    // Null, like the other texts here, when the record's bytes weren't UTF-8.
    QString questionID;
    QString questionContent;
    qint64 ownerID = 0;
    QString ownerName;
    quint64 questionTime = 0; // seconds since 1970
    QList<OVAnswer> answers;
    bool isPublished = false;
    bool isAssignedToPanelist = false;
    bool isNowReplyingByVoice = false;
    bool isRepliedByVoice = false;
};

/// Why a question is reported.
enum class OVQuestionStatus {
    New,
    Answered,
    Published,
    Unpublished,
    PushedToPanelists,
    AssignedToPanelist,
    AudioTagChanged,
    VoiceReplyChanged,
    ReplyingByText
};
