/*
 * Keeps the sessions in "Sessions" inside the user's documents folder.
 */
#include "shared/ZTSessionFolder.h"

#include "platform/ZTFolders.h"

juce::File GetSessionsFolder()
{
    return juce::File (juce::String (ZTFolders::made (ZTFolders::documents() + "/Sessions")));
}
