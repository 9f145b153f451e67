#include "shared/ZTSessionFolder.h"

#include "platform/ZTFolders.h"

juce::File GetSessionsFolder()
{
    const auto folder = juce::File (ZTFolders::documents()).getChildFile ("Sessions");
    if (ZTFolders::answer())
        folder.createDirectory();
    return folder;
}
