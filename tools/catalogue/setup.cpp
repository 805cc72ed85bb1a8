/*
 * Builds a setup as one file: the text of a shell script, with the program's bytes directly behind
 * it. When it runs, the script looks for its first line that is exactly "exit 0", copies all that
 * follows into a temporary file in the target folder, starts that once as a trial and only then
 * moves it over the installed program. So no earlier line of the script may consist of just those
 * words, and nothing may come between script and program.
 */
#include "tools/catalogue/setup.h"
#include "data/file/file_stream.h"

// The former program stays until the new one is known to run. A ZHarborkeep that was started before may go on with its
// file replaced; only /run has to wait for its end. The script's last line marks the program's beginning.
static constexpr std::string_view Script = R"sh(#!/bin/sh
# Installs ZHarborkeep, whose bytes follow this script. With /run it is started afterwards.

# ZHarborkeep and all plug-ins would be there for root alone. In a container a person is root from the start: there is
# no account with the number of the login.
if [ "$(id -u)" = 0 ] && [ -z "$CI" ]; then
    login=$({ id -un "$(cat /proc/self/loginuid)" || echo root; } 2>/dev/null)
    if [ "${SUDO_USER-root}" != root ] || [ "$login" != root ]; then
        echo "Start this as yourself, not as root." >&2
        exit 1
    fi
fi

folder=$HOME/.local/opt/Corvinta
lock=${XDG_CONFIG_HOME:-$HOME/.config}/Corvinta/Downloader/.instance
new=$folder/.ZHarborkeep.$$
fail() { echo "ZHarborkeep has not been installed: $1" >&2; exit 1; }
start=$(grep -anm1 '^exit 0$' "$0" | cut -d: -f1)
trap 'rm -f "$new"' EXIT
trap 'exit 1' HUP INT TERM
# What a killed setup has left goes, too.
mkdir -p "$folder" && rm -f "$folder"/.ZHarborkeep.* || fail "can't write to $folder."
tail -n +$((start + 1)) "$0" >"$new" && chmod +x "$new" && sync "$new" || fail "can't write to $folder."
said=$("$new" /silent /help 2>&1)
if [ $? != 3 ]; then
    # Debian names a package after its library: libcurl.so.4 is in libcurl4, libX11.so.6 in libx11-6.
    packages=$(ldd "$new" 2>/dev/null | sed -n 's/^\s*\(lib.*\) => not found$/\1/; T
        s/\([0-9]\)\.so\./\1-/; s/\.so\.//; s/^libjpeg62$/&-turbo/; s/.*/ \L&/p' | tr -d '\n')
    if [ -n "$packages" ] && command -v apt-get >/dev/null; then
        case " $(id -nG) " in
        *" sudo "*) install="sudo apt-get install$packages" ;;
        *) install="su -c \"apt-get install$packages\"" ;;
        esac
        said="$said
Start the setup again after this command, which installs what is missing:
    $install"
    fi
    fail "it doesn't run on this machine. $said"
fi
mv -fT "$new" "$folder/ZHarborkeep" || fail "can't write to $folder."
echo "ZHarborkeep is installed as $folder/ZHarborkeep"
# An entry that its user has changed stays. When the program is deleted, the desktop no longer shows the entry.
entry=${XDG_DATA_HOME:-$HOME/.local/share}/applications/ZHarborkeep.desktop
if ! grep -qsF "$folder/ZHarborkeep" "$entry"; then
    mkdir -p "${entry%/*}" && cat >"$entry" <<END || echo "The desktop's menu doesn't show it: can't write $entry." >&2
[Desktop Entry]
Type=Application
Name=ZHarborkeep
Comment=Installs and updates audio plug-ins
Exec="$folder/ZHarborkeep"
TryExec=$folder/ZHarborkeep
Icon=system-software-install
Categories=AudioVideo;Audio;
END
fi
case " $* " in *" /run "*)
    [ ! -e "$lock" ] || flock -w 60 "$lock" true
    exec "$folder/ZHarborkeep" ;;
esac
exit 0
)sh";

// The script is written before the program is opened. When the program can't be read, the stream
// already holds the script, so a caller that catches the exception has an incomplete setup to
// discard.
void WriteSetup(const ZString& programPath, ZStream& setup)
{
    // The view's length leaves out the terminating zero, which would otherwise become the
    // program's first byte. The literal ends with the line feed after "exit 0", so the program
    // starts on a new line, just where "tail -n +$((start + 1))" begins to copy.
    setup.Write(Script.data(), int64_t(Script.size()));
    ZFileStream(programPath).CopyTo(setup);
}
