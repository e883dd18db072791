#!/bin/sh
# make-records.sh KIND SLIDES FOLDER: sample records, each in a folder of its name. Those "shown":
#   lecture   two minutes to watch; a play list, and one FLV file for downloads
#   pictures  the same as that FLV file, with pictures for pages
# Those "tested", which are made from them:
#   segments  the same class in 12 seconds, as a play list
#   parts     in three FLV files
#   speex     in one FLV file with Speex
# Beside them lies their voice: voice.raw for the class on air, voice.wav for the recorded lesson.
set -eu
here=$(cd "$(dirname "$0")" && pwd)
kind=$1
slides=$2
folder=$3

code() { ffmpeg -nostdin -v error -y "$@"; }
video="-c:v libx264 -threads 1 -preset veryfast -profile:v baseline -pix_fmt yuv420p -slices 3 -g 20 -sc_threshold 0"
aac="-c:a aac -aac_coder fast -b:a 32k"
pattern="testsrc2=size=160x120:rate=10"
# The teacher on air, who speaks as long as a page has words; on her board is the time.
teacher="movie=../silent.png,loop=-1:1,setpts=N/10/TB,fps=10[silent];movie=../speaking.png[speaking]"
teacher="$teacher;[silent][speaking]overlay=enable='lt(mod(t,20),8)*lt(mod(t,0.4),0.2)'"
teacher="$teacher,drawtext=font=Noto Sans CJK SC:fontcolor=white:fontsize=13:x=26:y=152:text='%{pts\:hms}'"

# begin NAME
begin() {
    rm -rf "${folder:?}/$1"
    mkdir -p "$folder/$1/hls"
    cd "$folder/$1"
    cp "$slides"/page?.swf .
    cp "$slides"/page?.png hls
}

# keys FILE: the configuration, which follows the first tag, and the key frames
keys() {
    od -An -tu1 -j14 -N3 "$1" | awk '{
        printf "<videokey timestamp=\"0\" filepos=\"%d\" isconfig=\"1\"/>\n", 28 + $1 * 65536 + $2 * 256 + $3 }'
    ffprobe -v error -select_streams v -show_entries packet=dts_time,pos,flags -of csv=p=0 "$1" |
        awk -F, '$3 ~ /K/ { print "<videokey timestamp=\"" $1 "\" filepos=\"" $2 "\" isconfig=\"0\"/>" }'
}

# index SECONDS ATTRIBUTES MODULE: the module's content comes from the standard input
index() {
    content=$(cat)
    {
        echo '<?xml version="1.0" encoding="UTF-8" ?>'
        echo "<conf duration=\"$1\" starttime=\"2026-03-05 19:00:00\"" \
            "endtime=\"$(date -d "2026-03-05 19:00:00 $1 seconds" '+%F %T')\"" \
            "storage=\"$(cat ./*.flv ./*.swf | wc -c)\" annofile=\"anno.xml\" chatfile=\"chat.xml\" $2>"
        echo "<module name=\"$3\">$content</module>"
        awk -v seconds=$(($1 / 6)) -v slides="$slides" -f "$here/timeline.awk" "$here/lesson.txt"
        echo '</conf>'
    } >record.xml
}

# streamed SECONDS SEGMENT_SECONDS PICTURE: the service begins its streams at one second
streamed() {
    code -f lavfi -i "$3" -i ../voice.wav -t "$1" $video $aac media.flv
    list="-c copy -muxdelay 0 -output_ts_offset 1 -hls_time $2 -hls_playlist_type vod"
    code -i media.flv $list hls/record.m3u8 -vn $list hls/sound.m3u8
    keys media.flv | index "$1" \
        'ver="1" flv="media.flv" audiocodec="10" hls="hls/record.m3u8" hlsaudioonly="hls/sound.m3u8"' videokey
}

shown() {
    rm -rf "$folder"
    mkdir -p "$folder"
    cd "$folder"
    awk '$3 == "say" { print $1, $4 }' "$here/lesson.txt" | while read -r page words; do
        espeak-ng -v cmn-latn-pinyin+f3 -s 170 -w "said$page.wav" "$words"
    done
    code $(printf -- '-i %s ' said?.wav) -filter_complex \
        "$(for n in 0 1 2 3 4 5 6; do printf '[%d]apad,atrim=0:20[p%d];' $n $n; done)[p0][p1][p2][p3][p4][p5][p6]concat=7:0:1,volume=0.7" \
        -ar 32000 voice.wav
    rm said?.wav
    code -i voice.wav -af apad -t 140 -f s16le -ar 16000 voice.raw

    grep -v data-from "$here/../live/class/teacher.svg" | rsvg-convert -o silent.png
    rsvg-convert "$here/../live/class/teacher.svg" -o speaking.png
    begin lecture
    streamed 120 10 "$teacher"
    rm ../silent.png ../speaking.png

    mkdir ../pictures
    cp media.flv anno.xml chat.xml "$slides"/page?.jpg ../pictures
    sed -E 's/ hls(audioonly)?="[^"]*"//g; s/(page[0-9])\.swf/\1.jpg/' record.xml >../pictures/record.xml
}

tested() {
    begin segments
    streamed 12 4 "$pattern"

    begin parts
    for start in 0 4 8; do
        code -f lavfi -i "$pattern,trim=$start,setpts=PTS-STARTPTS" -ss $start -i ../voice.wav -t 4 $video $aac "part$start.flv"
        echo "<multirecord starttimestamp=\"$start\" stoptimestamp=\"$((start + 4))\" duration=\"4\"" \
            "multimedia=\"part$start.flv\"><videokeys>$(keys "part$start.flv")</videokeys></multirecord>"
    done | index 12 'ver="2" audiocodec="10" videowidth="160" videoheight="120"' multirecord

    begin speex
    code -f lavfi -i "$pattern" -i ../voice.wav -t 12 $video -c:a libspeex -ar 16000 -frames_per_packet 2 media.flv
    index 12 'flv="media.flv" audiocodec="11"' videokey </dev/null
}

$kind
touch "$folder/$kind.made"
