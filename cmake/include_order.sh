# include_order.sh FOLDERS...: names every source that lies in none of the folders, and every include of a folder that
# stands later in the list than the including file's. Tests may include from tools/. The plug-ins include nothing of
# the other folders.
set -euo pipefail
grep -rnE '^#include "' --include='*.h' --include='*.cpp' --include='*.inl' --exclude-dir='build*' --exclude-dir='.?*' . |
    awk -F'"' -v list="$*" '
    # The position of the innermost folder of the list that holds the path, or 0.
    function rank(path,    best, i) {
        best = 0
        for (i = 1; i <= count; i++)
            if (index(path, folders[i] "/") == 1 && length(folders[i]) > length(folders[best]))
                best = i
        return best
    }
    function fail(text) {
        print place[1] ":" place[2] ": error: " text
        failed = 1
    }
    BEGIN { count = split(list, folders, " ") }
    {
        split(substr($1, 3), place, ":")
        from = rank(place[1])
        to = rank($2)
        isTest = place[1] ~ /(_test\.(cpp|h)|Test\.cpp)$|\/testing\//
        if (!from)
            fail("this folder is not among the folders in CMakeLists.txt")
        else if (!to || from == to || (isTest && folders[to] == "tools"))
            next
        else if (to > from || folders[from] == "plugins")
            fail(folders[from] " may not include from " folders[to])
    }
    END { exit failed }'
