/*
 * Holds, edits, searches and converts UTF-16 text that is stored either inside the value or in a
 * reference-counted block. Edits in place get their writable characters from MutableData or
 * Extend; both go through Reserve, which replaces a block that is too small or has other owners. A
 * pointer or view taken before such a call may be stale after it. So Append and Replace first copy
 * a view of their own text, while ReplaceAll and the ReplaceChar that takes a text build a
 * separate result.
 */
#include "foundation/text/string.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/number.h"
#include "foundation/text/surrogates.h"
#include <algorithm>
#include <atomic>
#include <charconv>
#include <new>
#include <ostream>

namespace {

// Stands before the characters of a shared block.
struct BlockHeader {
    int32_t capacity; // in characters, without the final 0
    std::atomic<int32_t> references;
};

// The characters must come from NewBlock, which puts the header directly before them; inline
// characters have none.
BlockHeader& HeaderOf(char16_t* characters)
{
    return reinterpret_cast<BlockHeader*>(characters)[-1];
}

// The new block has one reference, which belongs to the caller. The extra unit is for the final 0,
// which the caller must write.
char16_t* NewBlock(int32_t capacity)
{
    void* memory = ::operator new(sizeof(BlockHeader) + (size_t(capacity) + 1) * sizeof(char16_t));
    auto* header = new (memory) BlockHeader{capacity, 1};
    return reinterpret_cast<char16_t*>(header + 1);
}

void DropReference(char16_t* characters)
{
    BlockHeader& header = HeaderOf(characters);
    // A count of 1 means that this is the sole owner. Nobody else can copy from the block then, so
    // the costlier atomic decrement can be left out. Acquire makes the other owners' earlier
    // accesses complete before the memory is freed.
    if (header.references.load(std::memory_order_acquire) == 1
        || header.references.fetch_sub(1, std::memory_order_acq_rel) == 1)
        ::operator delete(&header);
}

void CopyUnits(char16_t* to, const char16_t* from, size_t count)
{
    // An empty view may have a null pointer, which memcpy must not be given even for 0 bytes.
    if (count)
        std::memcpy(to, from, count * sizeof(char16_t));
}

void Widen(char16_t* to, std::string_view bytes)
{
    for (size_t i = 0; i < bytes.size(); ++i)
        to[i] = uint8_t(bytes[i]);
}

int32_t CheckedLength(size_t length)
{
    // Checked before narrowing, as a greater size could turn into a negative or small int32_t.
    if (length > size_t(ZString::MaxLength))
        throw ZException("The text is too long.");
    return int32_t(length);
}

int32_t Position(size_t found)
{
    return found == std::u16string_view::npos ? -1 : int32_t(found);
}

// Reads needle.size() units of the text without a check; the caller makes sure that they exist.
bool MatchesNoCase(const char16_t* text, std::u16string_view needle)
{
    for (size_t i = 0; i < needle.size(); ++i)
        if (FoldAscii(text[i]) != FoldAscii(needle[i]))
            return false;
    return true;
}

} // namespace

// Storage

ZString::ZString(std::string_view latin1)
{
    // The append needs a complete empty text to start from: when it moves to a block, Reserve
    // copies the old final 0 too.
    m_inline[0] = 0;
    AppendLatin1(latin1);
}

ZString::ZString(std::u16string_view text)
{
    const int32_t length = CheckedLength(text.size());
    char16_t* to = m_inline;
    if (length > InlineCapacity) {
        to = m_heap = NewBlock(length);
        m_shared = true;
    }
    CopyUnits(to, text.data(), text.size());
    to[length] = 0;
    m_length = length;
}

// Overwrites the storage without releasing it, so this value must not own a block when it is
// called. The final 0 is copied along in both inline cases.
void ZString::CopyFrom(const ZString& other)
{
    m_length = other.m_length;
    if (!other.m_shared) {
        std::memcpy(m_inline, other.m_inline, sizeof m_inline);
    } else if (m_length <= InlineCapacity) {
        // A text that was cut short stays in its block. Its copy goes back inline and leaves the
        // reference count alone.
        m_shared = false;
        CopyUnits(m_inline, other.m_heap, size_t(m_length) + 1);
    } else {
        m_shared = true;
        m_heap = other.m_heap;
        // Relaxed is enough: the other value holds a reference during the copy, so the count can't
        // reach 0 meanwhile.
        HeaderOf(m_heap).references.fetch_add(1, std::memory_order_relaxed);
    }
}

void ZString::Release()
{
    DropReference(m_heap);
    m_shared = false;
}

ZString& ZString::operator=(const ZString& other)
{
    // Assigning a value to itself would release the block and then read from it. Two values that
    // share a block are no problem, since the other one keeps its reference.
    if (this != &other) {
        if (m_shared)
            Release();
        CopyFrom(other);
    }
    return *this;
}

// Afterwards the storage has room for count characters and no other owner. It is called for either
// purpose, so it may allocate even when the capacity suffices.
void ZString::Reserve(int32_t count)
{
    const int32_t capacity = m_shared ? HeaderOf(m_heap).capacity : InlineCapacity;
    if (count <= capacity && (!m_shared || HeaderOf(m_heap).references.load(std::memory_order_acquire) == 1))
        return;
    // A call that only makes the block private may ask for less than the text needs, so the whole
    // length counts too. If this throws, the text is still unchanged.
    char16_t* block = NewBlock(CheckedLength(size_t(std::max(count, m_length))));
    // The copy comes before Release, which may free the source, and before m_heap is set, which
    // overlies the inline characters.
    CopyUnits(block, Data(), size_t(m_length) + 1);
    if (m_shared)
        Release();
    m_heap = block;
    m_shared = true;
}

char16_t* ZString::MutableData()
{
    Reserve(m_length);
    return m_shared ? m_heap : m_inline;
}

// The final 0 is already in place on return, but the added units are not initialised: the caller
// must write them all before anyone reads the text.
char16_t* ZString::Extend(size_t count)
{
    const int32_t length = CheckedLength(size_t(m_length) + count);
    const int32_t capacity = m_shared ? HeaderOf(m_heap).capacity : InlineCapacity;
    // Doubling keeps repeated appends cheap: the 24th character moves the text from 23 inline
    // places to a block of 46, the 47th to one of 92. Twice the greatest capacity still fits in an
    // int32_t.
    Reserve(length <= capacity ? length : std::min(std::max(length, 2 * capacity), MaxLength));
    char16_t* data = m_shared ? m_heap : m_inline;
    char16_t* added = data + m_length;
    m_length = length;
    data[length] = 0;
    return added;
}

void ZString::Resize(int32_t count)
{
    count = std::max(count, 0);
    if (count > m_length) {
        const int32_t added = count - m_length;
        std::fill_n(Extend(size_t(added)), added, u'\0');
    } else if (count < m_length) {
        MutableData()[count] = 0;
        m_length = count;
    }
}

// Looks only at where the view begins, and counts the place of the final 0 as inside. The
// addresses are compared as integers because the order of pointers into different arrays is not
// specified.
bool ZString::Holds(std::u16string_view text) const
{
    const auto address = reinterpret_cast<uintptr_t>(text.data());
    const auto first = reinterpret_cast<uintptr_t>(Data());
    return address >= first && address <= first + size_t(m_length) * sizeof(char16_t);
}

// Contents

ZString& ZString::Append(std::u16string_view text)
{
    if (text.empty())
        return *this;
    // Extend could free or move the characters that are to be appended. The temporary lives until
    // the inner call returns, and lies outside this text, so there is just one further call.
    if (Holds(text))
        return Append(ZString(text).View());
    CopyUnits(Extend(text.size()), text.data(), text.size());
    return *this;
}

ZString& ZString::AppendLatin1(std::string_view bytes)
{
    if (!bytes.empty())
        Widen(Extend(bytes.size()), bytes);
    return *this;
}

ZString ZString::Mid(int32_t start, int32_t count) const
{
    // A negative start moves to 0 without shortening the count: Mid(-5, 3) of "abcdef" is "abc".
    start = std::max(start, 0);
    if (start >= m_length || count < 1)
        return {};
    // The whole text is returned as a copy, which can share the block instead of duplicating it.
    if (start == 0 && count >= m_length)
        return *this;
    return View().substr(size_t(start), size_t(count));
}

void ZString::Erase(int32_t start, int32_t count)
{
    // Unlike in Mid, a negative start is not moved to 0: nothing is erased.
    if (start < 0 || start >= m_length || count < 1)
        return;
    count = std::min(count, m_length - start);
    char16_t* data = MutableData();
    m_length -= count;
    // The 1 takes the final 0 along. Erase(1, 2) on "abcdef" sets the length to 4 and moves the
    // four units "def" and 0 from 3 to 1, which gives "adef".
    std::memmove(data + start, data + start + count, size_t(m_length - start + 1) * sizeof(char16_t));
}

void ZString::Replace(int32_t start, int32_t count, std::u16string_view text)
{
    // This has to come before Erase, which would already shift the characters of such a view.
    if (Holds(text))
        return Replace(start, count, ZString(text).View());
    Erase(start, count);
    if (text.empty())
        return;
    start = std::clamp(start, 0, m_length);
    const int32_t tail = m_length - start;
    // Extend returns the old end, possibly in a new block, and going back by the tail finds the
    // gap. For Replace(1, 1, u"XYZ") on "abc", Erase leaves "ac", the tail is 1, "c" moves from 1
    // to 4, and the result is "aXYZc".
    char16_t* to = Extend(text.size()) - tail;
    std::memmove(to + text.size(), to, size_t(tail) * sizeof(char16_t));
    CopyUnits(to, text.data(), text.size());
}

int32_t ZString::Find(char16_t character, int32_t start) const
{
    return Position(View().find(character, size_t(std::max(start, 0))));
}

int32_t ZString::Find(std::u16string_view needle, int32_t start) const
{
    return Position(View().find(needle, size_t(std::max(start, 0))));
}

int32_t ZString::ReverseFind(char16_t character) const
{
    return Position(View().rfind(character));
}

int32_t ZString::FindNoCase(std::u16string_view needle, int32_t start) const
{
    // Negative when the needle is longer than the text, so that the loop doesn't run and no unit
    // beyond the text is read.
    const int64_t last = m_length - int64_t(needle.size());
    for (int64_t p = std::max(start, 0); p <= last; ++p)
        if (MatchesNoCase(Data() + p, needle))
            return int32_t(p);
    return -1;
}

int32_t ZString::ReverseFindNoCase(std::u16string_view needle, int32_t start) const
{
    for (int64_t p = std::min<int64_t>(start, m_length - int64_t(needle.size())); p >= 0; --p)
        if (MatchesNoCase(Data() + p, needle))
            return int32_t(p);
    return -1;
}

void ZString::MakeLower()
{
    char16_t* data = MutableData();
    std::transform(data, data + m_length, data, FoldAscii);
}

int32_t ZString::ReplaceChar(char16_t character, std::u16string_view replacement)
{
    int32_t count = 0;
    // The replacement may be a view of this text, so the text stays as it is until the result is
    // complete. Inserted characters are not searched again.
    ZString result;
    for (char16_t c : *this) {
        const bool matches = FoldAscii(c) == FoldAscii(character);
        result.Append(matches ? replacement : std::u16string_view(&c, 1));
        count += matches;
    }
    *this = std::move(result);
    return count;
}

int32_t ZString::ReplaceChar(char16_t character, char16_t replacement)
{
    const auto count = int32_t(std::count(begin(), end(), character));
    // Without an occurrence, a shared block stays shared.
    if (count) {
        char16_t* data = MutableData();
        std::replace(data, data + m_length, character, replacement);
    }
    return count;
}

int32_t ZString::ReplaceAll(std::u16string_view text, std::u16string_view replacement)
{
    int32_t count = 0;
    // The end of the last occurrence, up to which the result is complete. With "aa" to "aaa" in
    // "aaaXaa", matches at 0 and 4 append "aaa", then "aX" and "aaa".
    int32_t kept = 0;
    ZString result;
    // An empty text would be found at the same place again and again, without the search moving
    // on.
    if (!text.empty()) {
        for (int32_t found; (found = Find(text, kept)) >= 0; kept = found + int32_t(text.size()), ++count)
            result.Append(View().substr(size_t(kept), size_t(found - kept))).Append(replacement);
    }
    if (count)
        *this = std::move(result.Append(View().substr(size_t(kept))));
    return count;
}

void ZString::TrimLeft()
{
    Erase(0, int32_t(std::find_if(begin(), end(), [](char16_t c) { return c > ' '; }) - begin()));
}

void ZString::TrimRight()
{
    int32_t length = m_length;
    while (length > 0 && Data()[length - 1] <= ' ')
        --length;
    Resize(length);
}

void ZString::RemoveWhitespace()
{
    Filter([](char16_t c) { return c > ' '; });
}

void ZString::RemoveControlChars()
{
    // A 0 unit stays too, while a carriage return goes: "\r\n" becomes "\n".
    Filter([](char16_t c) { return c >= ' ' || c == 0 || c == '\t' || c == '\n'; });
}

void ZString::KeepAlphanumeric()
{
    Filter([](char16_t c) { return (c >= '0' && c <= '9') || (FoldAscii(c) >= 'a' && FoldAscii(c) <= 'z'); });
}

// Numbers

static ZString IntegerText(uint64_t magnitude, bool negative, int radix, int width, char16_t fill)
{
    // Written from the back. The most it takes is 128 digits or fills and a sign; 64 binary digits
    // are the longest number. The radix must be from 2 to 16, as there are 16 digit characters.
    char16_t buffer[130];
    char16_t* const last = std::end(buffer);
    char16_t* first = last;
    // The test comes last so that 0 still gives one digit.
    do
        *--first = "0123456789ABCDEF"[magnitude % uint64_t(radix)];
    while (magnitude /= uint64_t(radix));
    width = std::min(width, 128);
    while (last - first < width)
        *--first = fill;
    if (negative)
        *--first = '-';
    return std::u16string_view(first, size_t(last - first));
}

ZString ZString::FromInt(int64_t value, int radix, int width, char16_t fill)
{
    // Negating as unsigned also works for the smallest int64_t, whose positive counterpart doesn't
    // fit in the signed type.
    return IntegerText(value < 0 ? 0 - uint64_t(value) : uint64_t(value), value < 0, radix, width, fill);
}

ZString ZString::FromUInt(uint64_t value, int radix, int width, char16_t fill)
{
    return IntegerText(value, false, radix, width, fill);
}

ZString ZString::FromDouble(double value, int digits)
{
    if (digits <= 0)
        return FromInt(RoundToInt(value));
    // Avoids a minus sign before nothing but zeros for tiny values: -0.0000001 with 3 digits gives
    // "0.000". Greater values keep theirs, so -0.001 with 2 digits gives "-0.00".
    if (digits < 10 && std::abs(value) < 1e-6)
        value = 0;
    char buffer[512]; // the greatest number has 309 digits before its decimals
    const auto format = digits < 10 ? std::chars_format::fixed : std::chars_format::general;
    const auto result = std::to_chars(buffer, std::end(buffer), value, format, std::min(digits, 99));
    return ZString(std::string_view(buffer, size_t(result.ptr - buffer)));
}

// UTF-8

// A byte of a file name that is no UTF-8 is kept as this code point plus its value. ASCII never is: a text from outside
// could hide "/" or a quote that way.
static constexpr char32_t RawBytes = 0x10FE00;

static bool IsRawByte(char32_t codePoint)
{
    return codePoint >= RawBytes + 0x80 && codePoint <= RawBytes + 0xFF;
}

// More lenient than DecodeStrictly: stray continuation bytes vanish, overlong forms are decoded,
// and U+FEFF is dropped wherever it stands.
ZString ZString::FromUtf8(std::string_view utf8)
{
    ZString text;
    // No input makes more units than it has bytes; four bytes give at most two. So one Extend is
    // enough, and the pointers stay valid until the Resize at the end.
    const char16_t* const first = text.Extend(utf8.size());
    char16_t* to = const_cast<char16_t*>(first);
    const auto* from = reinterpret_cast<const uint8_t*>(utf8.data());
    const auto* const last = from + utf8.size();
    while (from != last) {
        if (*from < 0x80) {
            // Runs of ASCII, several characters at a time. 0 is none of them: it ends the text.
            constexpr int Step = 32;
            while (last - from >= Step) {
                uint8_t block[Step];
                std::memcpy(block, from, Step);
                // The high bit gets set by a byte from 0x80 up, and by 0, as 0 - 1 wraps to 0xFF.
                // For 0x41 the term is 0x41 | 0x40, which leaves it clear.
                uint8_t others = 0;
                for (uint8_t byte : block)
                    others |= uint8_t(byte | (byte - 1));
                if (others >= 0x80)
                    break;
                for (int i = 0; i < Step; ++i)
                    to[i] = block[i];
                from += Step;
                to += Step;
            }
            // Also takes the start of a block that was refused above, up to the byte that caused
            // it.
            while (from != last && *from < 0x80 && *from)
                *to++ = *from++;
            if (from != last && *from == 0)
                break;
            continue;
        }
        const uint8_t lead = *from++;
        const int following = lead < 0xC0 || lead >= 0xF8 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        if (following == 0)
            continue;
        // Keeps the payload bits of the lead byte. For E2 82 AC the mask is 0x0F, and the value
        // goes from 0x2 over 0x82 to 0x20AC.
        uint32_t value = lead & (0x3F >> following);
        int read = 0;
        while (read < following && from != last && (*from & 0xC0) == 0x80) {
            value = value << 6 | (*from++ & 0x3F);
            ++read;
        }
        // A sequence that the end of the input cuts off leaves nothing: "A\xE2\x82" gives "A".
        if (read < following) {
            // The byte that breaks a sequence belongs to it.
            if (from != last) {
                *to++ = 1;
                // A 0 is not skipped, so that the next round finds it and ends the text there.
                from += *from != 0;
            }
        } else if (value >= 0x10000) {
            *to++ = GetHighSurrogate(value);
            *to++ = GetLowSurrogate(value);
        } else if (value != 0xFEFF) {
            // A 0 inside a text would end it early wherever the system reads it.
            *to++ = value ? char16_t(value) : u'\1';
        }
    }
    text.Resize(int32_t(to - first));
    return text;
}

// The length of the valid sequence that the bytes begin with, and its code point; 0 when they begin with none.
static int DecodeStrictly(std::string_view bytes, char32_t& codePoint)
{
    const auto lead = uint8_t(bytes[0]);
    codePoint = lead;
    if (lead < 0x80)
        return 1;
    // C0 and C1 could only begin overlong forms, and from F5 on the code points would lie beyond
    // U+10FFFF.
    const int length = lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
    if (!length || size_t(length) > bytes.size())
        return 0;
    codePoint = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        const auto byte = uint8_t(bytes[i]);
        if ((byte & 0xC0) != 0x80)
            return 0;
        codePoint = codePoint << 6 | (byte & 0x3F);
    }
    const char32_t smallest[] = {0x80, 0x800, 0x10000};
    // Refuses overlong forms by the smallest value that needs each length, and surrogates: the
    // mask maps D800 to DFFF onto D800.
    const bool isValid = codePoint >= smallest[length - 2] && codePoint <= 0x10FFFF && (codePoint & ~0x7FF) != 0xD800;
    return isValid ? length : 0;
}

ZString ZString::FromFileName(std::string_view bytes)
{
    ZString text;
    while (!bytes.empty()) {
        char32_t codePoint;
        int length = DecodeStrictly(bytes, codePoint);
        // A real code point from the raw range is also taken apart into bytes, because ToUtf8
        // would write it as a single one. Only one byte is used up, and decoding resumes at the
        // next. It is at least 0x80, since ASCII always decodes: 0xE9 becomes U+10FEE9.
        if (!length || IsRawByte(codePoint)) {
            length = 1;
            codePoint = RawBytes + uint8_t(bytes[0]);
        }
        if (codePoint >= 0x10000) {
            text += GetHighSurrogate(codePoint);
            codePoint = GetLowSurrogate(codePoint);
        }
        text += char16_t(codePoint);
        bytes.remove_prefix(size_t(length));
    }
    return text;
}

std::string ZString::Encode(bool restoreRawBytes) const
{
    // Three bytes a unit is the most: a surrogate pair gives four bytes for its two units.
    std::string utf8(size_t(m_length) * 3, '\0');
    char* to = utf8.data();
    const char16_t* from = begin();
    const char16_t* const last = end();
    while (from != last) {
        uint32_t c = *from++;
        if (c < 0x80) {
            *to++ = char(c);
            continue;
        }
        if (c >= 0xD800 && c < 0xE000) {
            // Half a pair names no character.
            if (c >= 0xDC00 || from == last || (*from & 0xFC00) != 0xDC00)
                continue;
            // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
            c = 0x10000 + ((c - 0xD800) << 10) + (*from++ - 0xDC00u);
        }
        // The branches write everything but the last byte, which follows after them. A raw byte is
        // complete by itself and skips that step.
        if (c < 0x800) {
            *to++ = char(0xC0 | c >> 6);
        } else if (c < 0x10000) {
            *to++ = char(0xE0 | c >> 12);
            *to++ = char(0x80 | (c >> 6 & 0x3F));
        } else if (restoreRawBytes && IsRawByte(c)) {
            *to++ = char(c);
            continue;
        } else {
            *to++ = char(0xF0 | c >> 18);
            *to++ = char(0x80 | (c >> 12 & 0x3F));
            *to++ = char(0x80 | (c >> 6 & 0x3F));
        }
        *to++ = char(0x80 | (c & 0x3F));
    }
    utf8.resize(size_t(to - utf8.data()));
    return utf8;
}

std::string ZString::ToLatin1() const
{
    std::string bytes(size_t(m_length), '\0');
    std::transform(begin(), end(), bytes.begin(), [](char16_t c) { return char(c < 0x100 ? c : FoldAccent(c)); });
    return bytes;
}

// Beside the class

bool operator==(const ZString& a, const char* latin1)
{
    const std::string_view b = latin1;
    // The sizes are compared first because std::equal reads as many characters of a as b has.
    return size_t(a.Length()) == b.size()
        && std::equal(b.begin(), b.end(), a.begin(), [](char x, char16_t y) { return uint8_t(x) == y; });
}

void Split(const ZString& text, std::u16string_view separator, ZStringArray& out, const ZString& empty)
{
    // An empty separator is everywhere, and would split for ever.
    if (separator.empty() && !text.IsEmpty())
        return out.push_back(text);
    int32_t position = 0;
    while (position < text.Length()) {
        // Only reached at the start or just behind a separator, so a separator here encloses an
        // empty field. In "a;;b", "a" ends at 1 and the search goes on at 2, where the second ";"
        // gives the empty field.
        if (text.View().substr(position).starts_with(separator)) {
            out.push_back(empty);
            position += int32_t(separator.size());
            continue;
        }
        int32_t end = text.Find(separator, position);
        if (end < 0)
            end = text.Length();
        out.push_back(text.Mid(position, end - position));
        position = end + int32_t(separator.size());
    }
}

// Not always undone by Split: "a" and "" joined with ";" give "a;", which splits into "a" alone.
ZString Join(const ZStringArray& texts, std::u16string_view separator)
{
    ZString joined;
    for (size_t i = 0; i < texts.size(); ++i) {
        if (i)
            joined += separator;
        joined += texts[i];
    }
    return joined;
}

bool EqualNoCase(std::u16string_view a, std::u16string_view b)
{
    // The sizes must be equal before MatchesNoCase may read b.size() units of a.
    return a.size() == b.size() && MatchesNoCase(a.data(), b);
}

void PrintTo(const ZString& text, std::ostream* out)
{
    *out << '"' << text.ToUtf8() << '"';
}
