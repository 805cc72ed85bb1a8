#pragma once
#include <compare>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

// The text value of the application: UTF-16 inside, always followed by a 0 unit.
//
// Up to 23 characters live inside the value. A longer text is one shared block with an atomic reference count: a copy
// costs one increment, and the first change after it makes a private block. One value belongs to one thread at a time;
// different values that share a block are independent.
//
// Letter case means the ASCII letters. Positions and counts outside the text are clamped.
class ZString {
public:
    static constexpr int32_t MaxLength = 536'870'907;

    ZString() { m_inline[0] = 0; }
    // 8-bit text is Latin-1: each byte is one character. Write anything above ASCII as a u"" literal.
    ZString(const char* latin1)
        : ZString(std::string_view(latin1))
    {
    }
    explicit ZString(std::string_view latin1);
    ZString(const char16_t* text)
        : ZString(std::u16string_view(text))
    {
    }
    ZString(std::u16string_view text);
    ZString(const ZString& other) { CopyFrom(other); }
    ZString(ZString&& other) noexcept { MoveFrom(other); }
    ~ZString()
    {
        if (m_shared)
            Release();
    }

    ZString& operator=(const ZString& other);
    ZString& operator=(ZString&& other) noexcept
    {
        if (this != &other) {
            if (m_shared)
                Release();
            MoveFrom(other);
        }
        return *this;
    }

    // Ends at a 0 byte. A broken sequence becomes U+0001, never an exception.
    static ZString FromUtf8(std::string_view utf8);
    // Bytes that are no UTF-8 come back unchanged from ToUtf8, so that every file can be named.
    static ZString FromFileName(std::string_view bytes);
    std::string ToUtf8() const { return Encode(true); }
    // Always valid UTF-8, of which FromUtf8 makes the same text again, also of such a name.
    std::string ToStoredUtf8() const { return Encode(false); }
    // One byte a character. What Latin-1 lacks loses its accent, and then its high byte.
    std::string ToLatin1() const;

    int32_t Length() const { return m_length; }
    bool IsEmpty() const { return m_length == 0; }
    const char16_t* Data() const { return m_shared ? m_heap : m_inline; }
    std::u16string_view View() const { return {Data(), size_t(m_length)}; }
    operator std::u16string_view() const { return View(); }
    char16_t operator[](int32_t index) const { return Data()[index]; }
    const char16_t* begin() const { return Data(); }
    const char16_t* end() const { return Data() + m_length; }

    // Private characters to write to: Length() of them. Valid until the next call of a member that changes the text.
    char16_t* MutableData();
    // Room for count characters without another allocation.
    void Reserve(int32_t count);
    // The first min(count, Length()) characters stay; what is new is 0 until written.
    void Resize(int32_t count);
    void Clear() { *this = ZString(); }

    // Throws when the text would grow beyond MaxLength.
    ZString& Append(std::u16string_view text);
    ZString& Append(char16_t character) { return Append(std::u16string_view(&character, 1)); }
    ZString& AppendLatin1(std::string_view bytes);
    ZString& operator+=(std::u16string_view text) { return Append(text); }
    ZString& operator+=(const ZString& text) { return Append(text.View()); }
    ZString& operator+=(const char16_t* text) { return Append(std::u16string_view(text)); }
    ZString& operator+=(const char* latin1) { return AppendLatin1(latin1); }
    ZString& operator+=(char16_t character) { return Append(character); }

    ZString Mid(int32_t start, int32_t count = MaxLength) const;
    ZString Left(int32_t count) const { return Mid(0, count); }
    void Erase(int32_t start, int32_t count);
    // The range is replaced by the text.
    void Replace(int32_t start, int32_t count, std::u16string_view text);
    void Insert(int32_t position, std::u16string_view text) { Replace(position, 0, text); }

    // Positions, or -1.
    int32_t Find(char16_t character, int32_t start = 0) const;
    int32_t Find(std::u16string_view needle, int32_t start = 0) const;
    int32_t ReverseFind(char16_t character) const;
    int32_t FindNoCase(std::u16string_view needle, int32_t start = 0) const;
    // Searches backwards from min(start, Length() - needle length).
    int32_t ReverseFindNoCase(std::u16string_view needle, int32_t start = MaxLength) const;
    bool ContainsNoCase(std::u16string_view text) const { return FindNoCase(text) >= 0; }
    bool StartsWith(std::u16string_view text) const { return View().starts_with(text); }
    bool EndsWith(std::u16string_view text) const { return View().ends_with(text); }

    void MakeLower();
    // Every occurrence of the character, in both cases, becomes the text. Gives the number of replacements.
    int32_t ReplaceChar(char16_t character, std::u16string_view replacement);
    // Exact; gives the number of replacements.
    int32_t ReplaceChar(char16_t character, char16_t replacement);
    // Every exact occurrence of the text, found from the left.
    int32_t ReplaceAll(std::u16string_view text, std::u16string_view replacement);

    // Characters with code 32 or below are white space.
    void TrimLeft();
    void TrimRight();
    void Trim()
    {
        TrimRight();
        TrimLeft();
    }
    void RemoveWhitespace();
    // Keeps tab and line feed.
    void RemoveControlChars();
    void KeepAlphanumeric();
    // Keeps the characters that the function accepts.
    template <class Accepts> void Filter(Accepts&& accepts)
    {
        char16_t* data = MutableData();
        int32_t kept = 0;
        for (int32_t i = 0; i < m_length; ++i)
            if (accepts(data[i]))
                data[kept++] = data[i];
        Erase(kept, m_length);
    }

    // Digits in upper case; the fill stands between the sign and the digits, up to width digits.
    static ZString FromInt(int64_t value, int radix = 10, int width = 0, char16_t fill = u' ');
    static ZString FromUInt(uint64_t value, int radix = 10, int width = 0, char16_t fill = u' ');
    // 0: nearest integer; 1 to 9: that many decimals; 10 to 99: that many significant digits, shortest form.
    static ZString FromDouble(double value, int digits);

    // Line breaks and tags of simple HTML as plain text, with its entities decoded.
    static ZString HtmlToText(const ZString& html);

    friend bool operator==(const ZString& a, const ZString& b) { return a.View() == b.View(); }
    friend bool operator==(const ZString& a, std::u16string_view b) { return a.View() == b; }
    friend bool operator==(const ZString& a, const char16_t* b) { return a.View() == b; }
    friend bool operator==(const ZString& a, const char* latin1);
    // By code units.
    friend std::strong_ordering operator<=>(const ZString& a, const ZString& b) { return a.View() <=> b.View(); }

    friend ZString operator+(ZString a, std::u16string_view b) { return std::move(a.Append(b)); }
    friend ZString operator+(ZString a, const ZString& b) { return std::move(a.Append(b.View())); }
    friend ZString operator+(ZString a, const char16_t* b) { return std::move(a.Append(std::u16string_view(b))); }
    friend ZString operator+(ZString a, const char* latin1) { return std::move(a.AppendLatin1(latin1)); }
    friend ZString operator+(ZString a, char16_t b) { return std::move(a.Append(b)); }
    friend ZString operator+(const char* latin1, const ZString& b) { return ZString(latin1) + b; }

private:
    static constexpr int32_t InlineCapacity = 23;

    void CopyFrom(const ZString& other);
    void MoveFrom(ZString& other) noexcept
    {
        m_length = other.m_length;
        m_shared = other.m_shared;
        std::memcpy(m_inline, other.m_inline, sizeof m_inline);
        other.m_length = 0;
        other.m_shared = false;
        other.m_inline[0] = 0;
    }
    void Release();
    std::string Encode(bool restoreRawBytes) const;
    // Makes the text longer by count characters and gives the place to write them.
    char16_t* Extend(size_t count);
    // Whether the characters lie inside this text, so that a change of it would move them.
    bool Holds(std::u16string_view text) const;

    int32_t m_length = 0;
    bool m_shared = false;
    union {
        char16_t m_inline[InlineCapacity + 1];
        // The first character of a block that begins with its capacity and reference count.
        char16_t* m_heap;
    };
};

using ZStringArray = std::vector<ZString>;

// Appends the fields of the text to out. A separator right after a field only ends it; one at the very start, and each
// further one after the one that ended a field, gives an empty field: "a;;b;" has the fields "a", "", "b". An empty
// field is given as that text. An empty separator leaves the text whole.
void Split(const ZString& text, std::u16string_view separator, ZStringArray& out, const ZString& empty = {});
inline void Split(const ZString& text, char16_t separator, ZStringArray& out, const ZString& empty = {})
{
    Split(text, std::u16string_view(&separator, 1), out, empty);
}
ZString Join(const ZStringArray& texts, std::u16string_view separator);

inline char16_t FoldAscii(char16_t c)
{
    return c >= 'A' && c <= 'Z' ? char16_t(c + 32) : c;
}

// Equal but for the case of ASCII letters.
bool EqualNoCase(std::u16string_view a, std::u16string_view b);

template <> struct std::hash<ZString> {
    size_t operator()(const ZString& text) const { return std::hash<std::u16string_view>()(text.View()); }
};

// For test failures.
void PrintTo(const ZString& text, std::ostream* out);
