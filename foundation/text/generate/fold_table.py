#!/usr/bin/env python3
"""Writes foundation/text/fold_table.cpp: accented characters and their base characters."""
import unicodedata
from pathlib import Path

# Letters of their own, although Unicode composes them from two characters.
KEPT = {0x0344, 0x1B06, 0x1B08, 0x1B0A, 0x1B0C, 0x1B0E, 0x1B12, 0x1B3B, 0x1B3D, 0x1B40, 0x1B41, 0x1B43}


def canonical(code):
    mapping = unicodedata.decomposition(chr(code))
    return [] if mapping.startswith("<") else [int(part, 16) for part in mapping.split()]


def base(code):
    while mapping := canonical(code):
        code = mapping[0]
    return code


codes = [c for c in range(0xC0, 0x10000) if not 0xAC00 <= c <= 0xD7A3 and c not in KEPT and len(canonical(c)) == 2]
pages = sorted({c >> 8 for c in codes})
assert len(codes) == 988, len(codes)

pairs = [f"{{0x{c:04X}, 0x{base(c):04X}}}," for c in codes]
lines = ["    " + " ".join(pairs[i:i + 6]) for i in range(0, len(pairs), 6)]
(Path(__file__).resolve().parents[1] / "fold_table.cpp").write_text(
    "// Written by foundation/text/generate/fold_table.py.\n// clang-format off\n"
    '#include "foundation/text/fold.h"\n\n'
    "namespace {\n\nconstexpr struct { char16_t character, base; } pairs[] = {\n" + "\n".join(lines) + "\n};\n\n"
    "constexpr ZFoldTable MakeTable()\n{\n"
    "    ZFoldTable table = {};\n"
    "    int pageCount = 0;\n"
    "    for (auto pair : pairs) {\n"
    "        uint8_t& page = table.pages[pair.character >> 8];\n"
    "        if (!page)\n"
    "            page = uint8_t(++pageCount);\n"
    "        table.distances[page][pair.character & 255] = char16_t(pair.character - pair.base);\n"
    "    }\n"
    "    return table;\n}\n\n} // namespace\n\n"
    "constinit const ZFoldTable FoldTable = MakeTable();\n")
print(f"{len(codes)} pairs on {len(pages)} pages")
