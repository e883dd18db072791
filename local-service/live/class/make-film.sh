#!/bin/sh
# make-film.sh DRAWING LAST FILTER FILE: the pictures 0 to LAST of a drawing, raw and one behind the
# other. A line with data-from="N" is in picture N and the later ones.
set -eu
for picture in $(seq 0 "$2"); do
    grep -v "data-from=\"[$((picture + 1))-9]\"" "$1" | rsvg-convert
done | ffmpeg -v error -y -f image2pipe -c:v png -i - -vf "$3" -f rawvideo "$4"
