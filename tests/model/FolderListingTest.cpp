/*
 * Checks the folder listing of CMxBase against real files in a temporary folder. The fixture
 * creates the files, List asks for a listing to a given depth, and Names flattens the nested
 * result into one line of text that a test can compare. The folder is deleted again after each
 * test.
 */
#include "engine/model/CMxBase.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace
{

struct FolderListing : testing::Test
{
    FolderListing()
    {
        // Creating a file also creates the missing folders above it, so a and a/deep need no step
        // of their own.
        for (const auto* path : { "b 10.ztkx", "B 9.ztkx", "notes.txt", "a/deep/x.ztkx", "a/y.ztkx" })
            folder.getChildFile (path).create();
    }

    ~FolderListing() override { folder.deleteRecursively(); }

    juce::String List (int depth)
    {
        juce::var list{ juce::Array<juce::var>() };
        hasLocked = CMxBase::GetDirectoryInfo (folder.getFullPathName(), ".ztkx", list, depth);
        return Names (list);
    }

    // Writes a locked entry with "!" and puts children in brackets, calling itself for each level,
    // as in "a!(deep(x),y!)".
    static juce::String Names (const juce::var& list)
    {
        juce::StringArray names;
        for (int i = 0; i < list.size(); ++i)
        {
            const auto children = list[i]["children"];
            names.add (list[i]["value"].toString() + (list[i]["locked"] ? "!" : "")
                       + (children.isArray() ? "(" + Names (children) + ")" : juce::String()));
        }
        return names.joinIntoString (",");
    }

    const juce::File folder = juce::File::createTempFile ("listing");
    // Holds the answer of the latest List call only.
    bool hasLocked = false;
};

} // namespace

TEST_F (FolderListing, DescendsAsFarAsAsked)
{
    // Numbers in names count as numbers: 9 comes before 10, although "1" sorts before "9" as text.
    EXPECT_EQ (List (0), "B 9,b 10");
    EXPECT_EQ (List (1), "a(y),B 9,b 10");
    EXPECT_EQ (List (-1), "a(deep(x),y),B 9,b 10");
    EXPECT_FALSE (hasLocked);
}

TEST_F (FolderListing, DoesNotFollowLinksInCircles)
{
    folder.createSymbolicLink (folder.getChildFile ("a/up"), false);
    // The link leads back to the top folder. It is listed by name but not entered, otherwise a
    // depth of -1 would not end.
    EXPECT_EQ (List (-1), "a(deep(x),up,y),B 9,b 10");
}

TEST_F (FolderListing, TellsWhatIsLocked)
{
    if (geteuid() == 0)
        GTEST_SKIP() << "the superuser may write everything";
    folder.getChildFile ("a/y.ztkx").setReadOnly (true);
    EXPECT_EQ (List (-1), "a!(deep(x),y!),B 9,b 10");
    EXPECT_TRUE (hasLocked);
}
