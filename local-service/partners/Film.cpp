#include "local-service/partners/Film.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "local-service/world/Pictures.h"

namespace local {
namespace {

constexpr QSize pageSize(960, 540);
constexpr double bytesOfASecond = 2 * 22050; // as espeak-ng writes it

void run(const QString& folder, const QString& program, const QStringList& arguments) {
    QProcess process;
    process.setWorkingDirectory(folder);
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start(program, arguments);
    process.waitForFinished(-1);
}

/// Draws the pages, and shows each for as long as its text takes in a voice of that length.
void writePages(const Script& script, const QString& folder, double seconds) {
    qsizetype letters = 0;
    for (const auto& scene : script.scenes) letters += scene.said.size();
    QFile list(folder + "/pages.txt");
    if (!list.open(QIODevice::WriteOnly)) return;
    QString name;
    for (int number = 0; const auto& scene : script.scenes) {
        name = QString("page%1.bmp").arg(++number);
        const QStringList text{script.teacher, scene.heading, scene.lines.join('\n')};
        drawing("page", text.join('\n'), pageSize).save(folder + "/" + name);
        const double length = seconds * double(scene.said.size()) / double(letters);
        list.write(QString("file %1\nduration %2\n").arg(name).arg(length).toLatin1());
    }
    list.write("file " + name.toLatin1()); // or FFmpeg would end the last page at once
}

} // namespace

QMap<QString, QByteArray> film(const Script& script, const QString& file) {
    const QTemporaryDir folder;
    QString said;
    for (const auto& scene : script.scenes) said += scene.said;
    const QString voice = script.teacher.contains("|long") ? "f3" : "m3";
    run(folder.path(), "espeak-ng",
        {"-v", "cmn-latn-pinyin+" + voice, "-s", "170", "-w", "voice.wav", "--", said});
    const auto length = QFile(folder.filePath("voice.wav")).size();
    writePages(script, folder.path(), double(length) / bytesOfASecond);

    // Below the teacher's name the voice is seen.
    const QString filter =
        "[0]format=yuv420p,fps=5,tpad=stop=-1:stop_mode=clone[pages];[1]asplit[voice][shown];"
        "[shown]showwaves=s=180x60:r=5:mode=cline:scale=cbrt:colors=white[waves];"
        "[pages][waves]overlay=755:410:shortest=1";
    const QString format = file.endsWith(".mp4")
                               ? "-movflags +faststart "
                               : "-s 320x180 -hls_time 10 -hls_playlist_type vod ";
    const QString command =
        "-nostdin -v error -f concat -i pages.txt -i voice.wav "
        "-filter_complex " +
        filter +
        " -map [voice] -c:v libx264 -preset ultrafast -g 25 "
        "-c:a aac -aac_coder fast " +
        format + file;
    run(folder.path(), "ffmpeg", command.split(' '));

    QMap<QString, QByteArray> files;
    for (const auto& made : QDir(folder.path()).entryInfoList({"*.mp4", "*.m3u8", "*.ts"})) {
        QFile content(made.filePath());
        if (content.open(QIODevice::ReadOnly)) files[made.fileName()] = content.readAll();
    }
    return files;
}

} // namespace local
