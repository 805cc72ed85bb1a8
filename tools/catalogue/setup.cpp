#include "tools/catalogue/setup.h"
#include "data/file/file_stream.h"

// The ZHarborkeep that starts the setup still holds its instance lock for a moment. The script's last line marks the
// program's beginning.
static constexpr std::string_view Script = R"sh(#!/bin/sh
# Installs ZHarborkeep, whose bytes follow this script. With /run it is started afterwards.
folder=$HOME/.local/opt/Corvinta
lock=${XDG_CONFIG_HOME:-$HOME/.config}/Corvinta/Downloader/.instance
new=$folder/.ZHarborkeep.$$
fail() { rm -f "$new"; echo "ZHarborkeep has not been installed: $1" >&2; exit 1; }
[ ! -e "$lock" ] || flock -w 60 "$lock" true || fail "it is still running."
start=$(grep -anm1 '^exit 0$' "$0" | cut -d: -f1)
mkdir -p "$folder" && tail -n +$((start + 1)) "$0" >"$new" && chmod +x "$new" && sync "$new" || fail "can't write to $folder."
said=$("$new" /silent /help 2>&1)
[ $? = 3 ] || fail "it doesn't run on this machine. $said"
mv -f "$new" "$folder/ZHarborkeep" || fail "can't write to $folder."
echo "ZHarborkeep is installed as $folder/ZHarborkeep"
case " $* " in *" /run "*) exec "$folder/ZHarborkeep" ;; esac
exit 0
)sh";

void WriteSetup(const ZString& programPath, ZStream& setup)
{
    setup.Write(Script.data(), int64_t(Script.size()));
    ZFileStream(programPath).CopyTo(setup);
}
