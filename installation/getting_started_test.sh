#!/usr/bin/env bash
# getting_started_test.sh PAGE PROGRAMS: runs the `sh` blocks of the page as they stand, in one shell. A block with a
# `text` block behind it must print just that.
set -eu
page=$1 programs=$2
scratch=$(mktemp -d)
trap 'rm -rf "$scratch"' EXIT
cd "$scratch"

# The top folder of sources that are built already.
mkdir -p .ci build/release tmp
ln -s "$programs" build/release/bin
ln -s /bin/true .ci/build

awk '
  /^```sh$/   { file = "block-" ++blocks; next }
  /^```text$/ { file = "told-" blocks; next }
  /^```$/     { file = "" }
  file        { print > file }' "$page"
blocks=$(grep -c '^```sh$' "$page")

paste_blocks() {
  trap 'kill $(jobs -p) 2>/dev/null || true; wait' EXIT
  export TMPDIR=$scratch/tmp
  for block in $(seq "$blocks"); do
    cat "$scratch/block-$block"
    # shellcheck disable=SC1090
    . "$scratch/block-$block" >"$scratch/printed"
    [ ! -f "$scratch/told-$block" ] || diff "$scratch/told-$block" "$scratch/printed"
  done
}
(paste_blocks)
rmdir tmp # the page leaves nothing behind
