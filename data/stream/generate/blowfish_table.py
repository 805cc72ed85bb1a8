#!/usr/bin/env python3
"""Writes data/stream/blowfish_table.cpp: Blowfish's start values, the fraction of pi."""
from pathlib import Path

COUNT = 18 + 4 * 256


def arctan_inverse(x, one):
    """arctan(1/x), scaled by one."""
    power = total = one // x
    divisor = 1
    while power:
        power //= -x * x
        divisor += 2
        total += power // divisor
    return total


guard = 64
one = 1 << (32 * COUNT + guard)
pi = 4 * (4 * arctan_inverse(5, one) - arctan_inverse(239, one))
fraction = (pi - 3 * one) >> guard
words = [fraction >> (32 * (COUNT - 1 - i)) & 0xFFFFFFFF for i in range(COUNT)]

with open(Path(__file__).parent.parent / "blowfish_table.cpp", "w") as out:
    out.write("// Made by generate/blowfish_table.py.\n// clang-format off\n#include \"data/stream/cipher_stream.h\"\n\n")
    out.write("const uint32_t BlowfishStart[%d] = {\n" % COUNT)
    for i in range(0, COUNT, 9):
        out.write("    " + " ".join("0x%08X," % word for word in words[i:i + 9]) + "\n")
    out.write("};\n")
