#pragma once

#include <QString>

/// A replay that its site has let the user into: what it takes to play or download it.
struct downItem {
    enum State { Waiting, Downloading, Stopped, Finished, Failed };

    QString strDownloadID = ""; // the record's id: the key in the store, and the name of its folder
    QString strURL{};           // of the record's index
    int state = Waiting;
    QString name{};
    QString tid = "";
    QString fileSize = "0";
    QString downLoadedSize = ""; // per cent
    qint64 llSiteID = 0;
    qint64 llUserID = 0;
    QString strUserName = "";
    QString strAlbAddress = "";
    int nServiceType = 0;
    int downFlag = 0; // 1: wanted as a download, 0: only played online
    QString mDomain = "";
    QString endtime = "";
    QString starttime = "";
    qint64 sc = 0; // the channel of its history

    /// Where its chat and its questions are asked for.
    QString channelUrl() const {
        return "http://" + mDomain + "/clientapi/apichannel?sc=" + QString::number(sc);
    }

    bool operator==(const downItem&) const = default;
};
