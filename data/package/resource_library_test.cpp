#include "data/package/resource_library.h"
#include "foundation/text/exception.h"
#include <gtest/gtest.h>

namespace {

std::string ReadAll(const ZResourceLibrary& library, const ZString& id)
{
    ZMemoryStream bytes;
    library.Open(id)->CopyTo(bytes);
    return std::string(bytes.GetBytes());
}

}

TEST(ResourceLibrary, RoundTrip)
{
    const std::string text(5000, 'x');
    ZResourceLibrary library;
    library.SetName("styles");
    library.AddSubItem("style").SetAttribute("zoom", 2);
    library.Add("Logo", text);
    library.Add("font1", "abc");
    EXPECT_THROW(library.Add("LOGO", "abc"), ZException);
    ZMemoryStream stored;
    library.SaveToStream(stored);

    ZResourceLibrary fromStream, fromMemory;
    stored.Seek(0);
    fromStream.LoadFromStream(stored);
    fromMemory.LoadFromMemory(stored.GetBytes());
    for (ZResourceLibrary* loaded : {&library, &fromStream, &fromMemory}) {
        EXPECT_EQ(ReadAll(*loaded, "LOGO"), text);
        EXPECT_EQ(loaded->GetBytes("font1"), "abc");
        EXPECT_EQ(loaded->GetSubItem("style").GetAttributeInt("zoom"), 2);
        EXPECT_FALSE(loaded->Contains("font"));
        EXPECT_THROW(loaded->Open("font"), ZException);
        // Compressed.
        EXPECT_THROW(loaded->GetBytes("logo"), ZException);
    }

    const std::string whole(stored.GetBytes());
    for (size_t length = 0; length < whole.size(); ++length) {
        ZMemoryStream cut(whole.data(), length);
        EXPECT_THROW(fromStream.LoadFromStream(cut), ZException) << length;
        EXPECT_THROW(fromMemory.LoadFromMemory(whole.substr(0, length)), ZException) << length;
    }
}

TEST(ResourceLibrary, ForgedEntries)
{
    const std::pair<int64_t, int64_t> entries[] = {{-1, 1}, {0, -1}, {1, 3}, {INT32_MAX, INT32_MAX}, {0, 4}};
    for (auto [offset, size] : entries) {
        ZResourceLibrary library;
        library.Add("a", "abc");
        ZXmlItem& item = library.GetSubItem("resources").GetSubItem("resource");
        item.SetAttribute("offset", offset);
        item.SetAttribute("size", size);
        ZMemoryStream stored;
        library.SaveToStream(stored);
        EXPECT_THROW(library.LoadFromMemory(stored.GetBytes()), ZException) << offset << " " << size;
    }
}
