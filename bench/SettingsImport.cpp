// How long a settings file takes to import, beside one with a tenth of its keys.

#include "Figures.h"
#include "import/ZTKRegFile.h"
#include "platform/ZTFolders.h"
#include "support/PrivateHome.h"

namespace
{
// Writes a file with a section for each key and returns the median time of nine imports. Each
// section holds a number and a text: for i = 7 it is "Plug-in 7", with Mode 1 and Name "7".
double import (int numKeys)
{
    juce::String text = "REGEDIT4\r\n";
    for (int i = 0; i < numKeys; ++i)
        text << "[HKEY_LOCAL_MACHINE\\Software\\Zentara Audio\\Brannic Plugins\\Plug-in " << i
             << "]\r\n\"Mode\"=dword:1\r\n\"Name\"=\"" << i << "\"\r\n";
    const auto file = juce::File (juce::String (ZTFolders::home())).getChildFile ("settings.reg");
    // Replaces the file of an earlier call, and stays outside the timed work.
    file.replaceWithText (text);

    juce::StringArray passedOver;
    return medianOf (9,
                     [&]
                     {
                         if (const auto result = ZTKRegFile::LoadRegFile (file.getFullPathName(), passedOver);
                             result.failed())
                             std::printf ("%s\n", result.getErrorMessage().toRawUTF8());
                     });
}
} // namespace

int main()
{
    // Has to exist before import() asks for the home folder, where it writes its file.
    const PrivateHome home;
    const auto few = import (200), many = import (2000);
    report ("importing 2,000 keys", many, "ms", "200 keys", few, "aim: 15 at most");
    return 0;
}
