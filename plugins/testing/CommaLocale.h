#pragma once

#include <locale>

/** While it lives, C++ streams write 4.5 as "4,5". Some hosts and other plug-ins set such a locale. */
struct CommaLocale
{
    struct Comma : std::numpunct<char>
    {
        char do_decimal_point() const override      { return ','; }
    };

    ~CommaLocale()                                  { std::locale::global (before); }

    const std::locale before = std::locale::global (std::locale (std::locale::classic(), new Comma));
};
