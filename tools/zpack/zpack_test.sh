# Usage: zpack_test.sh ZPACK. What a user does with the program; stops at the first thing that is wrong.
set -eu
zpack=$1
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"

fails() {
    if "$@" 2>message; then
        echo "should have failed: $*" >&2
        exit 1
    fi
    # A message, not the end of a crash.
    grep -q '^zpack: ' message
}

mkdir -p "in/Größe/.hidden" in/empty
echo hello >"in/Größe/a b.txt"
seq 100000 >in/Größe/.hidden/numbers
: >in/nothing
"$zpack" create in out.pkgm
"$zpack" extract out.pkgm copy
diff -r in copy
"$zpack" list out.pkgm | grep -q ' 6  Größe/a b.txt$'

cat >tree.xml <<'END'
<?xml version="1.0" encoding="utf-8"?>
<settings zoom="2" name="&lt;ä&gt;">
	<path>
		a value
	</path>
</settings>
END
"$zpack" convert tree.xml tree.zbx
[ "$(head -c 4 tree.zbx | od -An -tx1)" = " 00 5a 42 58" ]
"$zpack" convert tree.zbx back.xml
cmp tree.xml back.xml

head -c 1000 out.pkgm >cut.pkgm
fails "$zpack" extract cut.pkgm copy
fails "$zpack" list tree.xml
fails "$zpack" list out.pkgm >/dev/full
head -n 4 tree.xml >cut.xml
fails "$zpack" convert cut.xml back.xml
fails "$zpack" convert out.pkgm back.xml
printf '\0ZBXXtwo words\0~' >odd.zbx
fails "$zpack" convert odd.zbx back.xml
printf '\0ZBXXa\0Vs two  blanks\0~' >odd.zbx
"$zpack" convert odd.zbx odd.xml 2>&1 | grep -q Warning
fails "$zpack" create missing out.pkgm
# Neither a failure nor a full disk costs the old file.
cmp tree.xml back.xml
seq -f '<value>%g</value>' 100000 | sed -e '1i <a>' -e '$a </a>' >large.xml
(ulimit -f 1; fails "$zpack" convert large.xml back.xml; grep -q 'File too large' message)
cmp tree.xml back.xml

# What would not come out as it went in.
ln -s . in/loop
ln -s . in/loop2
fails "$zpack" create in bad.pkgm
rm in/loop in/loop2
for name in "$(printf 'bad\377name')" 'a\b' 'c: d'; do
    touch "in/$name"
    fails "$zpack" create in bad.pkgm
    rm "in/$name"
done
[ ! -e bad.pkgm ]

"$zpack" library all.zrf --tree=tree.xml tree.xml logo=in/nothing
fails "$zpack" library all.zrf tree.xml TREE.XML=tree.xml
