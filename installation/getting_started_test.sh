#!/usr/bin/env bash
# getting_started_test.sh PAGE PROGRAMS WINDOWS: runs the `sh` blocks of the page as they stand, in one shell. A block with
# a `text` block behind it must print just that. WINDOWS is 1 when the programs have them.
set -eu
page=$1 programs=$2 windows=$3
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

# A screen, and somebody who closes the window when it shows.
start_screen() {
  mkfifo "$scratch/display"
  Xvfb -displayfd 5 -nolisten tcp -noreset -screen 0 1024x768x24 5>"$scratch/display" 2>/dev/null &
  read -r number <"$scratch/display"
  export DISPLAY=:$number QT_QPA_PLATFORM=xcb LC_ALL=C.UTF-8 DBUS_SESSION_BUS_ADDRESS=disabled:
  export XDG_CONFIG_HOME=$scratch XDG_RUNTIME_DIR=$scratch TSAN_OPTIONS=ignore_noninstrumented_modules=1
  xdotool search --sync --onlyvisible --name '^UnitLoader V' windowfocus --sync mousemove 400 577 click 1 key --window 0 Escape &
}

# Whoever asks after the service has ended is told so, also when it runs again, and his shell lives on.
ask_ended_service() {
  kill $service; wait $service
  for _ in first second; do ask '{"id":8,"do":"open"}' || true; done 2>"$scratch/told"
  QelVorn SERVICE:Vorn &
  service=$!
  until nc -zU run/Vorn.sock 2>/dev/null; do sleep 0.1; done
  ask '{"id":9,"do":"open"}' 2>>"$scratch/told" || true
  [ "$(grep -c "The service has ended" "$scratch/told")" = 3 ]
}

paste_blocks() {
  trap 'kill $(jobs -p) 2>/dev/null || true; wait' EXIT
  export TMPDIR=$scratch/tmp
  for block in $(seq "$blocks"); do
    cat "$scratch/block-$block"
    if grep -q SHOW_USER_INTERFACE "$scratch/block-$block"; then
      [ "$windows" = 1 ] || continue
      start_screen
    fi
    ! grep -q '^kill $service' "$scratch/block-$block" || ask_ended_service
    # shellcheck disable=SC1090
    . "$scratch/block-$block" >"$scratch/printed"
    [ ! -f "$scratch/told-$block" ] || diff "$scratch/told-$block" "$scratch/printed"
  done
}
(paste_blocks)
rmdir tmp # the page leaves nothing behind
