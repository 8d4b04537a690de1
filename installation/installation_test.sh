#!/usr/bin/env bash
# installation_test.sh CMAKE BUILD BINDIR DOCDIR COMPILER...: installs a terminal without windows into a folder of its
# own. There a user without privileges makes a root, pays out and downloads. Of the build only the simulator is taken
# along. COMPILER, with the flags of the build, makes a program that uses the installed libraries.
set -eu
cmake=$1 build=$2 bin=$3 doc=$4
shift 4
compiler=("$@")
scratch=$(mktemp -d)
trap 'rm -rf "$scratch"' EXIT
fail() { echo "$*"; exit 1; }

prefix="/opt/cash modules"
DESTDIR=$scratch/staged "$cmake" --install "$build" --prefix "$prefix" --component terminal >/dev/null
mv "$scratch/staged$prefix" "$scratch/moved"
[ -z "$(find "$scratch/staged" ! -type d)" ] || fail "something was written outside the prefix"
cp "$build/bin/simulator" "$scratch/moved/$bin"
cp "$(dirname "$0")/getting_started_test.sh" "$scratch"
mkdir "$scratch/sources"
ln -s "$(dirname "$0")"/../* "$scratch/sources"
cp "$(dirname "$0")/testing/own_program.cpp" "$scratch/sources/own.cpp"
cd "$scratch"
grep -qxF "ExecStart=\"$prefix/$bin/QelVorn\" SERVICE:%i" moved/lib/systemd/system/qelvorn@.service ||
  fail "the unit doesn't start the installed program"

unprivileged=()
if [ "$(id -u)" = 0 ]; then
  chown nobody "$scratch"
  unprivileged=(setpriv --reuid nobody --regid nogroup --clear-groups)
fi
as_user() { TMPDIR=$scratch "${unprivileged[@]}" "$@"; }
contents() { find root -printf '%p %m %T@\n' -type f -exec sha256sum {} \; | sort; }

# Whoever switches the terminal off then finds all of it: nothing has changed since it was flushed. UnitLoader flushes
# its list by itself.
mkdir watched
cat >watched/sync <<'END'
#!/bin/sh
/bin/sync "$@" && find "$@" -maxdepth 0 -printf '%i %T@\n' >>"$TMPDIR/flushed"
END
chmod +x watched/sync
as_user touch flushed
PATH=$scratch/watched:$PATH as_user "moved/$bin/qel-make-root" --simulated root
! find root -name lock -prune -o ! -name UnitLoader.dat -printf '%i %T@ %p\n' | grep -vFf flushed ||
  fail "a power cut could take these"

[ -z "$(find root/keys root/settings.ini -perm /077)" ] || fail "others can read the keys"
echo '; what the site has added' | as_user tee -a root/settings.ini root/Config/Config.ini >/dev/null
before=$(contents)
as_user "moved/$bin/qel-make-root" --simulated root
as_user "moved/$bin/qel-make-root" root
diff <(echo "$before") <(contents)

as_user mkdir other
as_user touch other/file
! as_user "moved/$bin/qel-make-root" other 2>refusal || fail "a folder of something else was filled"
grep -q "neither empty nor an installation root" refusal
[ "$(ls -A other)" = file ]

as_user bash getting_started_test.sh "$scratch/moved/$doc/getting-started.md" "$scratch/moved/$bin" 0

# As the page says it, but for the compiler and the place.
libraries=$(dirname "$(readlink -f "moved/$bin/UnitLoader")")
command=$(sed -n '/^g++ /,/^```$/{/^```$/!p}' "moved/$doc/installation.md")
g++() { "${compiler[@]}" "$@"; }
(cd sources && eval "${command//\/usr\/local\/lib\/qel/$libraries}")
QEL_ROOT=$scratch/root as_user sources/own
