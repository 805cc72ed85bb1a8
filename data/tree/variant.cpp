/*
 * Implements a value that is a number, a text or a buffer of bytes, with its conversions, its
 * comparison and its ZBX form. Conversions accept each of these kinds: texts are parsed, and
 * buffers give 0 or false as numbers. A buffer remembers whether its bytes are compressed, and
 * WriteToStream goes by that to hand out the plain ones. WriteZbxValue puts a tag of one byte
 * before the data and ReadZbxValue picks the type by it, so a new tag needs a change in both.
 */
#include "data/tree/variant.h"
#include "data/stream/compressed_stream.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/fold.h"
#include "foundation/text/number.h"
#include <algorithm>
#include <bit>

static_assert(std::endian::native == std::endian::little, "Numbers are stored as they lie in memory.");

namespace {

// Floating-point values that differ by no more than this compare as equal.
constexpr double Tolerance = 1e-10;

template <class Value> constexpr bool IsInteger = std::integral<std::remove_cvref_t<Value>>;
template <class Value> constexpr bool IsFloat = std::floating_point<std::remove_cvref_t<Value>>;
template <class Value> constexpr bool IsText = std::same_as<std::remove_cvref_t<Value>, ZString>;

// Appends the tag and then the value's own bytes: the int16_t 300 with tag '2' becomes 32 2C 01 in
// hexadecimal.
template <class Value> void AppendRaw(std::string& out, char tag, Value value)
{
    out += tag;
    out.append(reinterpret_cast<const char*>(&value), sizeof value);
}

std::string_view Take(std::string_view& data, int64_t count)
{
    // A damaged length may be negative or reach beyond the data. Both are refused before data is
    // moved on.
    if (count < 0 || uint64_t(count) > data.size())
        throw ZException("Data range not available.");
    const std::string_view taken = data.substr(0, count);
    data.remove_prefix(count);
    return taken;
}

template <class Value> Value TakeRaw(std::string_view& data)
{
    Value value;
    // Copied because the bytes may lie at an address that isn't aligned for Value.
    std::memcpy(&value, Take(data, sizeof value).data(), sizeof value);
    return value;
}

} // namespace

bool ZVariant::IsEmpty() const
{
    if (auto* text = std::get_if<ZString>(&m_value))
        return text->IsEmpty();
    // ReadZbxValue can make a buffer without bytes, while SetBuffer makes an empty text instead.
    // Numbers don't count as empty, not even 0.
    auto* bytes = std::get_if<Bytes>(&m_value);
    return bytes && bytes->data.empty();
}

bool ZVariant::ToBool() const
{
    // A floating-point value such as 1e-11 is false, being within Tolerance of zero. NaN is true,
    // because the comparison is negated.
    return std::visit(
        [](const auto& value) {
            if constexpr (IsInteger<decltype(value)>)
                return value != 0;
            else if constexpr (IsFloat<decltype(value)>)
                return !(std::abs(value) < Tolerance);
            else if constexpr (IsText<decltype(value)>)
                return ParseInt(value) != 0;
            else
                return false;
        },
        m_value);
}

int8_t ZVariant::ToInt8() const
{
    if (auto* value = std::get_if<int8_t>(&m_value))
        return *value;
    if (auto* text = std::get_if<ZString>(&m_value))
        return int8_t(ParseInt(*text));
    // Numbers of other types become 0 or 1 here: an int32_t 5 gives 1.
    return ToBool();
}

int32_t ZVariant::ToInt() const
{
    return int32_t(ToInt64());
}

int64_t ZVariant::ToInt64() const
{
    return std::visit(
        [](const auto& value) -> int64_t {
            if constexpr (IsInteger<decltype(value)>)
                return value;
            else if constexpr (IsFloat<decltype(value)>)
                return RoundToInt(value);
            else if constexpr (IsText<decltype(value)>)
                return ParseInt(value);
            else
                return 0;
        },
        m_value);
}

double ZVariant::ToDouble() const
{
    return std::visit(
        [](const auto& value) -> double {
            if constexpr (IsInteger<decltype(value)> || IsFloat<decltype(value)>)
                return value;
            else if constexpr (IsText<decltype(value)>)
                return ParseDouble(value);
            else
                return 0;
        },
        m_value);
}

ZString ZVariant::ToText() const
{
    // A buffer is encoded as it is stored: compressed bytes stay compressed, but the text no
    // longer says so. WriteToStream has inflateText for such texts.
    return std::visit(
        [](const auto& value) {
            if constexpr (IsInteger<decltype(value)>)
                return ZString::FromInt(value);
            else if constexpr (IsFloat<decltype(value)>)
                return ZString::FromDouble(value, sizeof value == sizeof(float) ? 6 : 12);
            else if constexpr (IsText<decltype(value)>)
                return value;
            else
                return ZMemoryStream(value.data.data(), value.data.size()).ToBase64Text(true);
        },
        m_value);
}

// A value that isn't a text is replaced, not converted: appending "a" to the number 5 gives "a".
void ZVariant::AppendText(std::u16string_view text)
{
    if (auto* own = std::get_if<ZString>(&m_value))
        own->Append(text);
    else
        m_value = ZString(text);
}

void ZVariant::SetBuffer(const void* bytes, int64_t length, bool compress)
{
    if (length <= 0) {
        m_value = ZString();
        return;
    }
    auto* begin = static_cast<const uint8_t*>(bytes);
    Bytes value{{}, compress};
    if (compress) {
        ZMemoryStream compressed;
        ZZlibStream zlib(compressed, ZCompression::Compress);
        zlib.Write(bytes, length);
        // Must come before the bytes are fetched, as a compressor may hold back data until it is
        // finished.
        zlib.Finish();
        value.data.assign(compressed.GetData(), compressed.GetData() + compressed.GetSize());
    } else {
        value.data.assign(begin, begin + length);
    }
    // Assigned last, so that an exception leaves the old value as it was, and bytes may point into
    // that value.
    m_value = std::move(value);
}

int64_t ZVariant::WriteToStream(ZStream& stream, bool inflateText, bool allowHexadecimal, int64_t maximum) const
{
    if (auto* bytes = std::get_if<Bytes>(&m_value)) {
        ZMemoryStream stored(bytes->data.data(), bytes->data.size());
        if (!bytes->compressed)
            return stored.CopyTo(stream, maximum);
        ZZlibStream inflated(stored, ZCompression::Decompress);
        return inflated.CopyTo(stream, maximum);
    }
    auto* text = std::get_if<ZString>(&m_value);
    if (!text)
        throw ZException("Not a buffer variant.");

    ZMemoryStream decoded;
    decoded.WriteDecodedText(*text, allowHexadecimal);
    decoded.Seek(0);
    if (inflateText) {
        // Apart from the stream, so that it stays clean when the bytes turn out not to be compressed.
        ZMemoryStream plain;
        bool inflated = false;
        try {
            ZZlibStream zlib(decoded, ZCompression::Decompress);
            zlib.CopyTo(plain, maximum);
            inflated = true;
        } catch (const ZException&) {
            // The attempt has moved the position; go back so that the decoded bytes are copied
            // from their beginning.
            decoded.Seek(0);
        }
        if (inflated) {
            plain.Seek(0);
            return plain.CopyTo(stream);
        }
    }
    return decoded.CopyTo(stream, maximum);
}

int32_t ZVariant::Compare(const ZVariant& other) const
{
    if (m_value.index() == other.m_value.index()) {
        if (auto* bytes = std::get_if<Bytes>(&m_value)) {
            auto& otherBytes = std::get<Bytes>(other.m_value);
            // Size decides before content, so FF FF comes before 00 00 00.
            if (bytes->data.size() != otherBytes.data.size())
                return bytes->data.size() < otherBytes.data.size() ? -1 : 1;
            // An empty vector may give a null pointer, which memcmp must not get even for a length
            // of 0.
            return bytes->data.empty() ? 0
                                       : std::memcmp(bytes->data.data(), otherBytes.data.data(), bytes->data.size());
        }
        if (GetType() <= Type::Int8) {
            // As doubles, integers beyond 2^53 could lose their last digit: 9007199254740993 would
            // turn into 9007199254740992.
            const int64_t a = ToInt64(), b = other.ToInt64();
            return (a > b) - (a < b);
        }
    }
    // One text or buffer is enough to compare both sides as text, so the number 5 equals the text
    // "5".
    if (GetType() >= Type::Text || other.GetType() >= Type::Text)
        return CompareAccentInsensitive(ToText(), other.ToText());
    const double difference = ToDouble() - other.ToDouble();
    // Gives 1, 0 or -1. The doubles 0.1 + 0.2 and 0.3 are not identical, but they count as equal
    // here.
    return (difference > Tolerance) - (difference < -Tolerance);
}

void ZVariant::WriteZbxValue(std::string& out) const
{
    std::visit(
        [&](const auto& value) {
            if constexpr (IsInteger<decltype(value)>) {
                // Takes the smallest type that gives the value back: int8_t(200) is -56, so 200
                // gets the tag '2'. The former width is lost, and an int64_t 5 is read again as an
                // int8_t.
                if (value == int8_t(value))
                    AppendRaw(out, '1', int8_t(value));
                else if (value == int16_t(value))
                    AppendRaw(out, '2', int16_t(value));
                else if (value == int32_t(value))
                    AppendRaw(out, '4', int32_t(value));
                else
                    AppendRaw(out, '8', int64_t(value));
            } else if constexpr (IsFloat<decltype(value)>) {
                AppendRaw(out, sizeof value == sizeof(float) ? 'f' : 'd', value);
            } else if constexpr (IsText<decltype(value)>) {
                // Gathers the bits of all characters, so that one comparison tells whether they
                // all fit into a byte: E9 does, the euro sign 20AC doesn't.
                char16_t all = 0;
                for (char16_t c : value)
                    all |= c;
                if (all < 0x100) {
                    out += 's';
                    // A zero ends the text for the reader, so what follows it would be taken for commands.
                    for (char16_t c : value) {
                        if (!c)
                            break;
                        out += char(c);
                    }
                    out += '\0';
                } else {
                    const std::string utf8 = value.ToStoredUtf8();
                    // The size counts UTF-8 bytes and not characters: a single euro sign has the
                    // size 3.
                    AppendRaw(out, 'u', int32_t(utf8.size()));
                    out += utf8;
                }
            } else {
                const int64_t size = value.data.size();
                if (size > INT32_MAX)
                    AppendRaw(out, value.compressed ? 'Z' : 'B', size);
                else
                    AppendRaw(out, value.compressed ? 'z' : 'b', int32_t(size));
                out.append(reinterpret_cast<const char*>(value.data.data()), size);
            }
        },
        m_value);
}

// Moves data past the value it has read, so that the caller can go on with what follows.
ZVariant ZVariant::ReadZbxValue(std::string_view& data)
{
    const char tag = TakeRaw<char>(data);
    switch (tag) {
    case '1': return TakeRaw<int8_t>(data);
    case '2': return TakeRaw<int16_t>(data);
    case '4': return TakeRaw<int32_t>(data);
    case '8': return TakeRaw<int64_t>(data);
    case 'f': return TakeRaw<float>(data);
    case 'd': return TakeRaw<double>(data);
    case 's': {
        const size_t length = data.find('\0');
        if (length == data.npos)
            throw ZException("Data range not available.");
        const std::string_view text = Take(data, length);
        // Skips the zero, which ends the text but isn't part of it.
        data.remove_prefix(1);
        return ZString(text);
    }
    // Take gets data by reference and the length is read before its body runs, so it starts behind
    // the length.
    case 'u': return ZString::FromUtf8(Take(data, TakeRaw<int32_t>(data)));
    case 'b':
    case 'z':
    case 'B':
    case 'Z': {
        // Small letters follow the capitals in ASCII: 'b' and 'z' have a size of four bytes, 'B'
        // and 'Z' one of eight.
        const std::string_view bytes = Take(data, tag >= 'a' ? TakeRaw<int32_t>(data) : TakeRaw<int64_t>(data));
        ZVariant value;
        // Set directly, as SetBuffer would compress the bytes again and turn an empty buffer into
        // a text.
        value.m_value = Bytes{{bytes.begin(), bytes.end()}, tag == 'z' || tag == 'Z'};
        return value;
    }
    default: throw ZException("Unknown variant type.");
    }
}
