# Turns lesson.txt into the modules of a record's index, and writes anno.xml and chat.xml.
# Takes: seconds (of one page), slides (their folder).

function annotate(time, rest) {
    printf "<command id=\"%d\" documentid=\"1\" pageid=\"%d\" timestamp=\"%g\" %s</command>\n",
        NR, $1, time, rest > "anno.xml"
}

function wordsFrom(first,    words, i) {
    words = $first
    for (i = first + 1; i <= NF; i++) words = words " " $i
    return words
}

function slideOf(page,    file, line, text) {
    file = slides "/page" page ".xml"
    while ((getline line < file) > 0) text = text line "\n"
    sub(/<\?xml[^>]*>/, "", text)
    return text
}

BEGIN {
    declaration = "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>"
    print declaration "<module name=\"annotation\">" > "anno.xml"
    print declaration "<module name=\"chat\">" > "chat.xml"
}

{ time = ($1 - 1 + $2 / 100) * seconds }

$3 == "page" {
    animations = animations "<docpage docid=\"1\" pageid=\"" $1 "\">" slideOf($1) "</docpage>\n"
    pages = pages sprintf("<page id=\"%d\" title=\"%s\" content=\"page%d.swf\" hls=\"hls/page%d.png\" " \
        "width=\"960\" height=\"720\" starttimestamp=\"%g\" stoptimestamp=\"%g\"/>\n",
        $1, $4, $1, $1, time, time + seconds)
}
$3 == "step" { steps = steps sprintf("<command timestamp=\"%g\" frameIdx=\"%d\"/>\n", time, $4) }
$3 == "draw" { annotate(time, wordsFrom(4)) }
$3 == "stroke" {
    for (point = 4; point <= NF; point++) {
        flag = point == 4 ? "begin" : point == NF ? "end" : "add"
        annotate(time, "type=\"2\" color=\"#e53935,1\" linesize=\"4\" flag=\"" flag "\"><p>" $point "</p>")
    }
}
$3 == "chat" {
    printf "<chat timestamp=\"%g\"><ems type=\"chat\" group=\"1\" sender=\"%s\" senderId=\"%d\">" \
        "<![CDATA[%s]]></ems></chat>\n", time, $4, NR, wordsFrom(5) > "chat.xml"
}

END {
    print "</module>" > "anno.xml"
    print "</module>" > "chat.xml"
    print "<module name=\"animationsetting\">\n" animations "</module>"
    print "<module name=\"document\"><document id=\"1\" name=\"求极限的方法.pptx\" type=\"1\" timestamp=\"0\">"
    print pages "</document></module>"
    print "<module name=\"document action\">\n" steps "</module>"
}
