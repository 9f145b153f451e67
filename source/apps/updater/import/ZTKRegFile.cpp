#include "import/ZTKRegFile.h"

#include "import/HReg.h"
#include "library/ZTSettingsStore.h"

bool ZTKRegFile::LoadRegFile (const juce::String& path) { return loadRegFile (path); }

bool ZTKRegFile::loadRegFile (const juce::String& path)
{
    return juce::File::isAbsolutePath (path) && juce::File (path).existsAsFile()
           && ImportRegFile (path.toRawUTF8()) == 0;
}

int ImportRegFile (const char* path)
{
    auto* tree = new CRegTree;
    const bool isLoaded = tree->Init (path, true, tree) == 0;
    tree->SetReadOnly (true);
    SetHRegTree (tree);
    const bool isImported = isLoaded && ImportRegHToX (0, "Software\\Zentara Audio\\Brannic Plugins") == 0;
    SetHRegTree (nullptr);
    tree->Release();
    return isImported ? 0 : 1;
}

long ImportRegHToX (int root, const char* path)
{
    long long from = 0, to = 0;
    if (const auto result = HRegOpenKeyEx (0, path, 0, 0, &from); result != 0)
        return result;

    auto result = XRegCreateKeyEx (root, path, 0, nullptr, 0, 2, nullptr, &to, nullptr);
    char name[CRegTree::maxName + 1];
    char data[CRegTree::maxValue];

    for (unsigned int i = 0; result == 0; ++i)
    {
        unsigned int type = 0, length = sizeof (data);
        const auto found = HRegEnumValue (from, i, name, sizeof (name), nullptr, &type, data, &length);
        if (found == CRegTree::noMoreItems)
            break;
        result = found != 0 ? found : XRegSetValueEx (to, name, 0, type, data, length);
    }

    for (unsigned int i = 0; result == 0; ++i)
    {
        const auto found =
            HRegEnumKeyEx (from, i, name, sizeof (name), nullptr, nullptr, nullptr, nullptr, nullptr);
        if (found == CRegTree::noMoreItems)
            break;
        result = found != 0 ? found : ImportRegHToX (root, (std::string (path) + "\\" + name).c_str());
    }

    HRegCloseKey (from);
    if (to != 0)
        XRegCloseKey (to);
    return result;
}
