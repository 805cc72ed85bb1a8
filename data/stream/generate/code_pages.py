#!/usr/bin/env python3
"""Writes data/stream/code_pages.cpp: the characters of bytes 80 to FF in each code page, and its names."""
from pathlib import Path

# Python's codec, the names, and where the encodings that these names mean differ from it.
PAGES = [
    ("koi8_r", ["KOI8-R"]),
    ("koi8_u", ["KOI8-U", "KOI8-RU"]),
    ("iso8859_2", ["ISO-8859-2", "latin2", "iso-ir-101"]),
    ("iso8859_3", ["ISO-8859-3", "latin3", "iso-ir-109"]),
    ("iso8859_4", ["ISO-8859-4", "latin4", "iso-ir-110"]),
    ("iso8859_5", ["ISO-8859-5", "cyrillic", "iso-ir-144"]),
    ("iso8859_6", ["ISO-8859-6", "ISO-8859-6-I", "ECMA-114", "ASMO-708", "arabic", "iso-ir-127"]),
    ("iso8859_7", ["ISO-8859-7", "ECMA-118", "greek", "iso-ir-126"], {0xA4: 0xFFFD, 0xA5: 0xFFFD, 0xAA: 0xFFFD}),
    ("iso8859_8", ["ISO-8859-8", "ISO 8859-8-I", "iso-ir-138", "hebrew"], {0xAF: 0x203E, 0xFD: 0xFFFD, 0xFE: 0xFFFD}),
    ("iso8859_9", ["ISO-8859-9", "iso-ir-148", "latin5"]),
    ("iso8859_10", ["ISO-8859-10", "iso-ir-157", "latin6", "ISO-8859-10:1992"]),
    ("iso8859_13", ["ISO-8859-13"]),
    ("iso8859_14", ["ISO-8859-14", "iso-ir-199", "latin8", "iso-celtic"]),
    ("iso8859_16", ["ISO-8859-16", "iso-ir-226", "latin10"]),
    ("cp850", ["IBM850", "CP850"]),
    ("cp874", ["IBM874", "CP874"]),
    ("cp866", ["IBM866", "CP866"]),
    ("cp1250", ["windows-1250", "CP1250"]),
    ("cp1251", ["windows-1251", "CP1251"]),
    ("cp1252", ["windows-1252", "CP1252", "ISO-8859-1"]),
    ("cp1253", ["windows-1253", "CP1253"]),
    ("cp1254", ["windows-1254", "CP1254"]),
    ("cp1255", ["windows-1255", "CP1255"]),
    ("cp1256", ["windows-1256", "CP1256"]),
    ("cp1257", ["windows-1257", "CP1257"]),
    ("cp1258", ["windows-1258", "CP1258"]),
    ("mac_roman", ["Apple Roman"]),
    ("hp_roman8", ["roman8", "hp-roman8"], {byte: 0xFFFD for byte in range(0x80, 0xA0)}),
]

out = ["// Written by data/stream/generate/code_pages.py.", "// clang-format off", '#include "data/stream/text_encoding.h"', "",
       "constinit const ZCodePage CodePages[CodePageCount] = {"]
for codec, names, *changes in PAGES:
    characters = [ord(bytes([byte]).decode(codec, "replace")) for byte in range(128, 256)]
    for byte, character in (changes[0] if changes else {}).items():
        characters[byte - 128] = character
    out.append("    {{" + ", ".join(f'"{name}"' for name in names) + "}, {")
    for i in range(0, 128, 16):
        out.append("        " + " ".join(f"0x{c:04X}," for c in characters[i:i + 16]))
    out.append("    }},")
out.append("};")
(Path(__file__).resolve().parents[1] / "code_pages.cpp").write_text("\n".join(out) + "\n")
