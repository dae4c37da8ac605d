#!/usr/bin/env bash
# Renders the drawings of the system's pictures, four pixels for each of the design.
#
#   pictures.sh FOLDER TO      FOLDER: library/pictures
#
# NAME.svg becomes the picture NAME, NAME-2.svg its form under the mouse, and NAME-3.svg that of the current
# prompt. Arrows come in the eight sizes that scroll bars ask for, arrw_l0 to arrw_l7.
set -eu
rm -rf "$2"
mkdir -p "$2"
for drawing in "$1"/*.svg; do
  name=$(basename "$drawing" .svg)
  if [[ $name != arrw_? ]]; then
    rsvg-convert --zoom 4 "$drawing" -o "$2/$name.png"
    continue
  fi
  size=0
  for half in 2 3 4 6 8 11 15 19; do
    along=$((4 * (half + 1))) across=$((4 * (2 * half + 1)))
    [[ $name == arrw_[lr] ]] && extent="-w $along -h $across" || extent="-w $across -h $along"
    # shellcheck disable=SC2086
    rsvg-convert $extent "$drawing" -o "$2/$name$size.png"
    size=$((size + 1))
  done
done
